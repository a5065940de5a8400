import { isRecord } from '@/lib/utils/records';

/** Why the service didn't give an image or an export its new name, for the user to read. */
export async function readRenameError(response: Response): Promise<string> {
  const answer: unknown = await response.json().catch(() => null);
  return isRecord(answer) && typeof answer.error === 'string' && answer.error ? answer.error : 'Failed to rename';
}
