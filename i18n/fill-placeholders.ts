/** Replaces each `{name}` in a text with `values.name`. Placeholders without a value are kept. */
export function fillPlaceholders(text: string, values: Readonly<Record<string, unknown>>): string {
  return Object.entries(values).reduce(
    (filled, [key, value]) => filled.replaceAll(`{${key}}`, () => String(value)),
    text,
  );
}
