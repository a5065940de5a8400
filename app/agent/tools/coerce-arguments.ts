// Corrects tool calls to match the schemas of their tools. Calls may contain misspelt names, for example, or numbers
// written as strings.
import type { ToolArguments } from '@/lib/agent/records';
import type { ToolSchema } from '@/lib/icon-set/tool-definitions';
import { isRecord } from '@/lib/utils/records';
import { AGENT_TOOL_CATALOGUE } from './catalogue';
import { findClosestName, normalizeNameKey } from './closest-name';
import { parseJsonObject, repairToolArguments } from './repair-json';

const TOOL_NAMES: ReadonlyMap<string, string> = new Map(
  AGENT_TOOL_CATALOGUE.map(({ name }) => [normalizeNameKey(name), name]),
);

/** Returns the name of the tool that is meant, or the given name when no tool has a similar one. */
export function normalizeToolName(name: string): string {
  const trimmed = name.trim();
  if (!trimmed) return name;
  const key = normalizeNameKey(trimmed);
  return TOOL_NAMES.get(key) ?? findClosestName(key, TOOL_NAMES, key.length >= 10 ? 2 : 1) ?? trimmed;
}

export function coerceToolArguments(args: ToolArguments, toolName: string): ToolArguments {
  const tool = AGENT_TOOL_CATALOGUE.find(({ name }) => name === toolName);
  return tool ? coerceRecord(args, tool.parameters) : args;
}

function coerceRecord(fields: ToolArguments, schema: ToolSchema): ToolArguments {
  const properties = new Map(isRecord(schema.properties) ? Object.entries(schema.properties) : []);
  const names = new Map([...properties.keys()].map((name) => [normalizeNameKey(name), name]));
  // Object.fromEntries() makes even a key such as "__proto__" an ordinary property.
  return Object.fromEntries(
    Object.entries(fields).map(([given, value]) => {
      const key = normalizeNameKey(given);
      const name = names.get(key) ?? findClosestName(key, names, key.length >= 8 ? 2 : 1);
      return name === null ? [given, value] : [name, coerceValue(value, properties.get(name))];
    }),
  );
}

function coerceValue(value: unknown, schema: unknown): unknown {
  if (!isRecord(schema)) return value;
  switch (schema.type) {
    case 'number':
      return readNumber(value) ?? value;
    case 'integer': {
      const number = readNumber(value);
      return number === null ? value : Math.trunc(number);
    }
    case 'boolean':
      return readFlag(value) ?? value;
    case 'array':
      return coerceList(readNested(value), schema.items);
    case 'object': {
      const record = readNested(value);
      return isRecord(record) ? coerceRecord(record, schema) : value;
    }
    default:
      return value;
  }
}

/** Models also write lists and records as JSON texts. */
function readNested(value: unknown): unknown {
  if (typeof value !== 'string' || !/^\s*[[{]/.test(value)) return value;
  return parseJsonObject(repairToolArguments(`{"nested":${value}}`) ?? '')?.nested ?? value;
}

const readNumber = (value: unknown): number | null =>
  typeof value === 'string' && /^-?\d+(\.\d+)?$/.test(value.trim()) ? Number(value) : null;

const FLAGS: ReadonlyMap<string, boolean> = new Map([
  ['true', true],
  ['yes', true],
  ['1', true],
  ['false', false],
  ['no', false],
  ['0', false],
]);
const readFlag = (value: unknown): boolean | undefined =>
  typeof value === 'string' ? FLAGS.get(value.trim().toLowerCase()) : undefined;

function coerceList(value: unknown, items: unknown): unknown {
  if (Array.isArray(value)) return items === undefined ? value : value.map((item) => coerceValue(item, items));
  const isTextList = isRecord(items) && items.type === 'string';
  if (typeof value !== 'string' || !isTextList || !value.includes(',')) return value;
  return value
    .split(',')
    .map((item) => item.replace(/^[\s["']+|[\s\]"']+$/g, '')) // as in [home, "user"], which isn't JSON
    .filter(Boolean);
}
