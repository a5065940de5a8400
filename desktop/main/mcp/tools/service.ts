// Sends the tools' requests to the remote service, through the host's proxy and with the user's session.
import { type McpToolResult, ORDER_LOST, ORDER_UNCONFIRMED, SERVICE_UNREACHABLE } from '@/desktop/shared/mcp';
import type { RemoteApiRequest, RemoteApiResponse } from '@/desktop/shared/remote-api';
import type { PaidJobPath } from '@/lib/operations/admission';
import { isConnectionLoss } from '@/lib/utils/describe-error';
import { isRecord, toText } from '@/lib/utils/records';
import { createAIQueuedEvent, withDesktopPaywallGuidance } from '../queued-jobs';
import { type ToolArguments, textToolResult, toolError } from '../results';
import { guardAccount, responseArrayBufferToJson, type ToolContext, ToolFailure } from './context';

export interface ServiceResult {
  readonly isOk: boolean;
  readonly data: unknown;
}

/** Rejects with a message for agents when there is no connection. */
export async function sendToService({ remoteApi }: ToolContext, request: RemoteApiRequest): Promise<RemoteApiResponse> {
  try {
    return await remoteApi.request(request);
  } catch (error) {
    throw isConnectionLoss(error) ? new Error(SERVICE_UNREACHABLE, { cause: error }) : error;
  }
}

export async function requestService(
  context: ToolContext,
  method: string,
  url: string,
  body?: object,
): Promise<ServiceResult & { readonly response: RemoteApiResponse }> {
  const response = await sendToService(context, {
    url,
    method,
    headers: body ? { 'content-type': 'application/json' } : {},
    body: body ? { kind: 'text', text: JSON.stringify(body) } : { kind: 'empty' },
  });
  const data = responseArrayBufferToJson(response);
  const isDown = isGatewayPage(response.status, data);
  return { isOk: response.ok, data: isDown ? { message: SERVICE_UNREACHABLE, ...data } : data, response };
}

/** Whether a gateway responded with a web page because the service is down. */
const isGatewayPage = (status: number | null, data: unknown): data is object =>
  status !== null && status > 500 && isRecord(data) && 'raw' in data;

export async function forwardToService(
  context: ToolContext,
  method: string,
  url: string,
  body?: object,
): Promise<McpToolResult> {
  const { isOk, data } = await requestService(context, method, url, body);
  return textToolResult(data, !isOk);
}

/** Resolves to the response's data, or throws the service's error. */
export async function requireData(context: ToolContext, url: string): Promise<unknown> {
  const { isOk, data } = await requestService(context, 'GET', url);
  if (!isOk) throw new ServiceRefusal(textToolResult(data, true));
  return data;
}

/** Passes the service's own error message on to the agent. */
class ServiceRefusal extends ToolFailure {
  override readonly result: McpToolResult;

  constructor(result: McpToolResult) {
    super('service_refused', 'The service refused the request.');
    this.result = result;
  }
}

const OTHER_ACCOUNT =
  'The user signed out of Glimbra or switched to another account before the service responded. The job may have been started and charged to the previous account. Ask the user before calling the tool again.';

/** Limited in length: an agent may put a whole image into one, and pages refuse account lists with such long texts. */
const TEXTS = ['prompt', 'negativePrompt', 'userDescription', 'displayName'];
const MAX_TEXT_LENGTH = 100_000;

function refuseLongTexts(body: ToolArguments): void {
  const long = TEXTS.find((name) => toText(body[name]).length > MAX_TEXT_LENGTH);
  if (long) throw new ToolFailure('invalid_request', `${long} can have at most ${MAX_TEXT_LENGTH} characters`);
}

/** Orders a paid job. All of the host's tools that cost credits use it; the page orders icon sets. */
export async function remoteAiQueueTool(
  context: ToolContext,
  tool: string,
  path: PaidJobPath,
  body: ToolArguments,
): Promise<McpToolResult> {
  refuseLongTexts(body);
  const { namespace } = guardAccount(context);
  const { orders, signal, store, notifyAIQueued } = context;
  const outcome = await orders.place({ path, account: namespace, choice: body, body }, signal);
  const { data } = outcome;
  if (outcome.kind === 'refused') return textToolResult(withDesktopPaywallGuidance(data, outcome.status), true);
  const isSameAccount = store.getActiveNamespace() === namespace;
  if (outcome.kind === 'lost') {
    const isGuest = namespace === 'guest'; // the service never starts jobs for guests
    if (!isGuest && !isSameAccount) return toolError('account_changed', OTHER_ACCOUNT);
    const isUnreachable = isConnectionLoss(outcome.cause) || isGatewayPage(outcome.status, data);
    const message = isUnreachable ? ORDER_LOST : ORDER_UNCONFIRMED;
    return toolError('no_answer', isGuest ? SERVICE_UNREACHABLE : message, { serviceAnswer: data });
  }
  const event = createAIQueuedEvent(
    tool,
    outcome.mayBeRepeated ? { ...data, creditsRemaining: undefined } : data,
    body,
  );
  // The editor tracks only jobs of the account that is signed in.
  if (event && isSameAccount) notifyAIQueued(event);
  return textToolResult(data);
}
