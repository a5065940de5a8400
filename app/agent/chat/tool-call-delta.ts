// Assembles the arguments of a tool call while they stream in, so that the page can show a question early.
import type { ToolArguments } from '@/lib/agent/records';
import { isRecord } from '@/lib/utils/records';

/** Limits array positions because a wrong one from the model could fill the memory with empty items. */
const MAX_POSITION = 1000;
const FORBIDDEN_KEYS: readonly unknown[] = ['__proto__', 'prototype', 'constructor'];

/** Returns the arguments with the value set at the path. An invalid path changes nothing. */
export function applyToolCallDelta(args: ToolArguments, path: unknown, value: unknown): ToolArguments {
  if (!Array.isArray(path) || path.length === 0 || path.some((key) => FORBIDDEN_KEYS.includes(key))) return args;
  const changed = setAtPath(args, path, value);
  return isRecord(changed) ? changed : args;
}

function setAtPath(node: unknown, [key, ...rest]: readonly unknown[], value: unknown): unknown {
  const fill = (place: unknown) => {
    if (rest.length === 0) return value;
    return setAtPath(place ?? (typeof rest[0] === 'number' ? [] : {}), rest, value);
  };
  if (Array.isArray(node)) {
    const position = typeof key === 'number' ? key : Number.parseInt(String(key), 10);
    if (!Number.isInteger(position) || position < 0 || position > MAX_POSITION) return node;
    const items: unknown[] = Array.from({ length: Math.max(node.length, position + 1) }, (_, index) => node[index]);
    items[position] = fill(items[position]);
    return items;
  }
  if (!isRecord(node)) return node;
  const name = String(key);
  return { ...node, [name]: fill(Object.hasOwn(node, name) ? node[name] : undefined) };
}
