export function nativePackageFits(node?: string): boolean;
