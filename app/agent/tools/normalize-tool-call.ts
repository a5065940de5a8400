// Turns a tool call of the service into one that can be run, or one that holds the reason why it can't.
import type { AgentToolCall, ToolArguments } from '@/lib/agent/records';
import { createUniqueId } from '@/lib/utils/random-token';
import { isNonBlankText, isRecord } from '@/lib/utils/records';
import { coerceToolArguments, normalizeToolName } from './coerce-arguments';
import { parseJsonObject, repairToolArguments } from './repair-json';

const PARSE_ERROR = '__toolCallParseError';
const RAW_ARGUMENTS = '__rawToolCallArguments';

export function normalizeToolCall(call: unknown): AgentToolCall {
  const { id, name: given, arguments: args } = isRecord(call) ? call : {};
  const name = normalizeToolName(isNonBlankText(given) ? given : 'unknown_tool');
  return { id: isNonBlankText(id) ? id : createUniqueId(), name, arguments: readArguments(args, name) };
}

function readArguments(args: unknown, toolName: string): ToolArguments {
  if (typeof args === 'string') {
    const fields = parseJsonObject(args) ?? parseJsonObject(repairToolArguments(args) ?? '');
    return fields
      ? readArguments(fields, toolName)
      : { [PARSE_ERROR]: 'Invalid JSON arguments.', [RAW_ARGUMENTS]: args };
  }
  if (!isRecord(args)) return {};
  // Models sometimes repeat the whole call in its arguments.
  return args.arguments ? readArguments(args.arguments, toolName) : coerceToolArguments(args, toolName);
}

/** Returns null for calls whose arguments could be parsed. */
export function toolArgumentParseError({ name, arguments: args }: AgentToolCall): string | null {
  const reason = args[PARSE_ERROR];
  return isNonBlankText(reason) ? `Tool arguments for "${name}" could not be parsed: ${reason}` : null;
}
