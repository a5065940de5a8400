// Tells which requests to the remote service start new work that costs credits or money. Paths have no query.

const PAID_JOB_PATHS = [
  '/api/ai/queue',
  '/api/ai/edit-queue',
  '/api/ai/upscale-queue',
  '/api/ai/vectorize-queue',
  '/api/ai/segment-queue',
] as const;

export type PaidJobPath = (typeof PAID_JOB_PATHS)[number];

const PAID_POST_PATHS: ReadonlySet<string> = new Set([
  ...PAID_JOB_PATHS,
  '/api/ai/rewrite',
  '/api/credits/checkout-handoff',
  '/api/agent/chat',
  '/api/subscription/upgrade',
  '/api/subscription/checkout-handoff',
  '/api/x402/ai/v1/generations',
  '/api/x402/ai/v1/topups/intents',
]);
const TOP_UP_PAYMENT = /^\/api\/x402\/ai\/v1\/topups\/intents\/[^/]+\/pay$/;

export function isNewWorkRequest(path: string, method: string): boolean {
  const trimmed = path.replace(/\/+$/, '') || '/';
  if (trimmed === '/checkout') return method === 'GET' || method === 'POST';
  return method === 'POST' && (PAID_POST_PATHS.has(trimmed) || TOP_UP_PAYMENT.test(trimmed));
}

/** Also covers paid requests that only the desktop host sends. */
export const isDesktopPaidRequest = (pathname: string, method: string): boolean =>
  isNewWorkRequest(pathname, method) ||
  (method === 'POST' &&
    (pathname === '/api/mcp' || pathname === '/api/agent/tools/execute' || pathname.startsWith('/api/credits/topup')));
