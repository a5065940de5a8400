import { inspect } from 'node:util';
import { redactSensitiveText } from './redaction';

/** Formats one value of a log call, with secrets redacted. */
export function formatLogValue(value: unknown): string {
  if (typeof value === 'string') return redactSensitiveText(value);
  if (value instanceof Error) return redactSensitiveText(value.stack || `${value.name}: ${value.message}`);
  return redactSensitiveText(
    inspect(value, { depth: 5, maxArrayLength: 50, maxStringLength: 8000, breakLength: Infinity, compact: true }),
  );
}
