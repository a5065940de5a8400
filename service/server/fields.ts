// Reads the fields of a request in the expected types, or refuses the request with an error that names the field.
import { isRecord } from '@/lib/utils/records';
import { badRequest } from './refusal';

/**
 * Values may come from JSON, a query or a form. The latter two deliver only strings, so the number
 * and flag readers also accept text.
 */
export class Fields {
  constructor(private readonly values: Readonly<Record<string, unknown>>) {}

  static fromQuery(query: URLSearchParams): Fields {
    // When a parameter is repeated, the last one wins: a=1&a=2 gives "2".
    return new Fields(Object.fromEntries(query));
  }

  get all(): Readonly<Record<string, unknown>> {
    return this.values;
  }

  /**
   * False, 0 and an empty string count as present, unlike in optionalText, which treats an empty
   * string as absent.
   */
  has(name: string): boolean {
    return this.values[name] !== undefined && this.values[name] !== null;
  }

  raw(name: string): unknown {
    return this.values[name];
  }

  /** Returns a string that isn't blank. */
  text(name: string): string {
    const value = this.values[name];
    // Trimming serves only the test; the text is returned with its outer spaces.
    if (typeof value !== 'string' || value.trim() === '') throw badRequest(`"${name}" is missing.`);
    return value;
  }

  optionalText(name: string): string | undefined {
    const value = this.values[name];
    if (value === undefined || value === null || value === '') return undefined;
    if (typeof value !== 'string') throw badRequest(`"${name}" must be a string.`);
    return value;
  }

  oneOf<Choice extends string>(name: string, choices: readonly Choice[]): Choice {
    const value = this.values[name];
    // Compares without conversion, so the number 1 doesn't match the choice "1".
    const choice = choices.find((candidate) => candidate === value);
    if (choice === undefined) throw badRequest(`"${name}" must be one of: ${choices.join(', ')}.`);
    return choice;
  }

  optionalNumber(name: string): number | undefined {
    const value = this.values[name];
    if (value === undefined || value === null || value === '') return undefined;
    const number = typeof value === 'string' ? Number(value) : value;
    // Refuses text such as "12px", which converts to NaN, and "1e999", which converts to Infinity.
    if (typeof number !== 'number' || !Number.isFinite(number)) throw badRequest(`"${name}" must be a number.`);
    return number;
  }

  /** Returns an integer, clamped to the limits. */
  clamped(name: string, fallback: number, min: number, max = Number.MAX_SAFE_INTEGER): number {
    const value = this.optionalNumber(name) ?? fallback;
    // The fraction is cut off before clamping, so with limits 1 and 4, 0.5 becomes 0 and then 1,
    // and 4.9 becomes 4. The fallback is clamped too.
    return Math.min(Math.max(Math.trunc(value), min), max);
  }

  /**
   * Never refuses: an absent field or a 1 is simply false. Callers that must tell absent from
   * false ask has() first, as changeLayers does.
   */
  flag(name: string): boolean {
    return this.values[name] === true || this.values[name] === 'true';
  }

  /** Returns a list of strings, sent as a JSON array or separated by commas. */
  texts(name: string): string[] {
    const value = this.values[name];
    if (value === undefined || value === null || value === '') return [];
    // Empty parts are dropped, so "a,,b" gives two items. Spaces around the commas stay.
    if (typeof value === 'string') return value.split(',').filter(Boolean);
    if (!Array.isArray(value) || !value.every((item) => typeof item === 'string')) {
      throw badRequest(`"${name}" must be a list of strings.`);
    }
    return value;
  }

  record(name: string): Record<string, unknown> {
    const value = this.values[name];
    if (!isRecord(value)) throw badRequest(`"${name}" must be an object.`);
    return value;
  }

  records(name: string): Fields[] {
    const value = this.values[name];
    // An empty list passes. Each item gets its own Fields, so later errors name the field inside
    // the item.
    if (!Array.isArray(value) || !value.every(isRecord)) throw badRequest(`"${name}" must be a list of objects.`);
    return value.map((item) => new Fields(item));
  }
}
