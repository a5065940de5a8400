import { readFields, readRefusal } from '@/lib/utils/refusal';

/** Why the service didn't give an image or an export its new name, for the user to read. */
export async function readRenameError(response: Response): Promise<string> {
  return readRefusal(await readFields(response)) ?? 'Failed to rename';
}
