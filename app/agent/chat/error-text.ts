import { isConnectionLoss } from '@/lib/utils/describe-error';
import { isNonBlankText, isRecord, textOrUndefined } from '@/lib/utils/records';
import { readFields, readRefusal } from '@/lib/utils/refusal';

export const GENERAL_ERROR = 'An error occurred';

/** Makes an error from the agent's side readable for the user. */
export function toErrorText(error: string): string {
  const text = error.trim();
  if (!text) return GENERAL_ERROR;
  const detail = /^OpenRouter API error: \d+ - (.*)$/s.exec(text)?.[1] ?? text;
  return extractErrorMessage(detail) ?? text;
}

/** Finds the message in an error, which may hold another service's response as JSON. */
function extractErrorMessage(value: unknown): string | null {
  if (typeof value === 'string') {
    const text = value.trim();
    try {
      return extractErrorMessage(JSON.parse(text));
    } catch {
      return text || null;
    }
  }
  if (!isRecord(value)) return null;
  const { message, error } = value;
  if (isNonBlankText(message)) return message;
  return isNonBlankText(error) ? error : isRecord(error) ? extractErrorMessage(error) : null;
}

/** Describes why a tool failed. Both the agent and the user read this text. */
export function describeToolError(error: unknown, fallback: string): string {
  if (isConnectionLoss(error)) return 'The service could not be reached.';
  return (error instanceof Error && error.message) || fallback;
}

/** Reads the body, error text and error code of a response that isn't OK. */
export async function readErrorResponse(response: Response) {
  const body = await readFields(response);
  return { body, text: readRefusal(body) ?? `HTTP ${response.status}`, code: textOrUndefined(body.code) };
}
