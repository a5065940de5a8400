import { mergeContentsLists } from '../preset-support/resources';

export async function mergeContentsJson(first: Blob, second: Blob): Promise<Blob> {
  return new Blob([mergeContentsLists(await first.text(), await second.text())], { type: first.type });
}
