/** Lets the page answer its user in the middle of long work. */
export async function makeRoom(): Promise<void> {
  await globalThis.scheduler?.yield?.();
}
