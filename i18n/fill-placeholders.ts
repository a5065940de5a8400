/** Puts values into a text: `{name}` gives way to `values.name`. A placeholder without a value stays. */
export function fillPlaceholders(text: string, values: Readonly<Record<string, unknown>>): string {
  return Object.entries(values).reduce(
    (filled, [key, value]) => filled.replaceAll(`{${key}}`, () => String(value)),
    text,
  );
}
