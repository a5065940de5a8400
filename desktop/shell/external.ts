/** Opens an address in the system's browser. Resolves once it was handed over, rejects when that failed. */
export async function openExternal(_url: string): Promise<void> {
  throw new Error('No program opens addresses on this system.');
}
