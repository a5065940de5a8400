import { formatContentsJson } from '../preset-support/resources';

/** One descriptor for the images of two: those of the first, then what only the second one has. */
export async function mergeContentsJson(first: Blob, second: Blob): Promise<Blob> {
  const images = [...(await readImages(first)), ...(await readImages(second))];
  const distinct = new Map(images.map((image) => [JSON.stringify(image), image]));
  return new Blob([formatContentsJson([...distinct.values()])], { type: first.type });
}

async function readImages(contents: Blob): Promise<unknown[]> {
  const { images }: { images: unknown[] } = JSON.parse(await contents.text());
  return images;
}
