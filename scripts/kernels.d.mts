export const kernelsFile: string;

/** The module's bytes. */
export function compileKernels(): Promise<Uint8Array>;
