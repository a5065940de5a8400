/** Between two pieces of long work: lets the page answer its user. */
export async function makeRoom(): Promise<void> {
  await globalThis.scheduler?.yield?.();
}
