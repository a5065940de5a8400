// In a separate file, so that workers that paint don't load the other colour functions.

/** Returns "rgba(r, g, b, a)" for a colour with six or eight hex digits. */
export function hexaToRgba(hexa: string): string {
  const digits = hexa.replace(/^#/, '');
  if (digits.length !== 6 && digits.length !== 8) {
    console.warn(`Invalid HEXA format: ${hexa}`);
    return 'rgba(0, 0, 0, 1)';
  }
  const [red, green, blue, alpha = 255] = (digits.match(/../g) ?? []).map((pair) => Number.parseInt(pair, 16));
  return `rgba(${red}, ${green}, ${blue}, ${alpha / 255})`;
}
