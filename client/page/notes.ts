// Notes that must survive a crash. If there is a host, it stores them because browser storage may take a minute to
// reach the disk.
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { type StorageNamespace, toUserNamespace } from '@/desktop/shared/status';

const toKey = (owner: StorageNamespace, name: string) => `glimbra:${name}:${owner}`;

export async function readNote(owner: StorageNamespace, name: string): Promise<string | null> {
  const bridge = getDesktopBridge();
  return bridge ? bridge.notes.read(owner, name) : localStorage.getItem(toKey(owner, name));
}

/** Resolves once the note is stored. Null deletes the note. */
export async function writeNote(owner: StorageNamespace, name: string, text: string | null): Promise<void> {
  const bridge = getDesktopBridge();
  if (bridge) await bridge.notes.write(owner, name, text);
  else if (text === null) localStorage.removeItem(toKey(owner, name));
  else localStorage.setItem(toKey(owner, name), text);
}

/** Deletes the notes of a deleted account, and everything else stored under its id: both hold the user's input. */
export async function deleteNotes(userId: string): Promise<void> {
  for (const key of Object.keys(localStorage)) {
    if (key.split(':').includes(userId)) localStorage.removeItem(key);
  }
  await getDesktopBridge()?.notes.forget(toUserNamespace(userId));
}
