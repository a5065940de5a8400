// Measures reference images because some models charge for their size.
import { getImageSize } from '@/lib/utils/image/prepare-image';
import { useGeneratorStore } from '@/stores/generator';
import { loadImageBlob } from '../images/desktop-images';

interface Measurement {
  readonly references: readonly string[];
  readonly megapixels: Promise<number>;
}

let newest: Measurement | null = null;

/** Callers with the same list share one measurement. Never rejects. */
export function measureReferenceMegapixels(references: readonly string[]): Promise<number> {
  if (newest?.references !== references) newest = { references, megapixels: measureAll(references) };
  return newest.megapixels;
}

/** Measures the store's references and stores the result, unless they have changed in the meantime. */
export async function updateReferenceMegapixels(references: readonly string[]): Promise<void> {
  const megapixels = await measureReferenceMegapixels(references);
  const { selectedReferences, setReferenceImageMegapixels } = useGeneratorStore.getState();
  if (selectedReferences === references) setReferenceImageMegapixels(megapixels);
}

async function measureAll(references: readonly string[]): Promise<number> {
  let megapixels = 0;
  for (const url of references) megapixels += await measureReference(url);
  return megapixels;
}

/** An image that can't be loaded counts as one megapixel. */
async function measureReference(url: string): Promise<number> {
  try {
    const { width, height } = await getImageSize(await loadImageBlob(url), 'Failed to load reference image');
    return (width * height) / 1_000_000;
  } catch {
    return 1;
  }
}
