import { readFields, readRefusal } from '@/lib/utils/refusal';

/** Reads why the service refused to rename an image or an export, as a message for the user. */
export async function readRenameError(response: Response): Promise<string> {
  return readRefusal(await readFields(response)) ?? 'Failed to rename';
}
