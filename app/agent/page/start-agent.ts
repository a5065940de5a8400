// Reads the signed-in user from the host, and requests the token that the agent's requests need.
import { desktopStatusToSession } from '@/components/account';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { type DesktopStatus, toUserNamespace } from '@/desktop/shared/status';
import { describeError, isConnectionLoss } from '@/lib/utils/describe-error';
import { isRecord } from '@/lib/utils/records';
import { type PageSession, useSessionStore } from '@/stores/session';

export type AgentStart =
  | { readonly phase: 'loading' }
  | { readonly phase: 'ready'; readonly session: PageSession; readonly agentAuthToken: string }
  | { readonly phase: 'error'; readonly message: string };

const FAILURE = 'Unable to start Desktop Agent.';
/** Differs from every user id, and from the null of a guest. */
const NOT_STARTED = Symbol('not started');

export class AgentStarter {
  readonly #show: (start: AgentStart) => void;
  readonly #leave: () => void;
  #startedFor: string | null | typeof NOT_STARTED = NOT_STARTED;
  #run = new AbortController();
  #stopListening: (() => void) | undefined;

  /** `leave` opens the editor, where guests can sign in. */
  constructor(show: (start: AgentStart) => void, leave: () => void) {
    this.#show = show;
    this.#leave = leave;
  }

  open(): void {
    this.#stopListening = getDesktopBridge()?.app.onStatusUpdated((status) => {
      const userId = desktopStatusToSession(status)?.user.id ?? null;
      if (userId !== this.#startedFor) void this.start(status);
    });
    void this.start();
  }

  close(): void {
    this.#run.abort();
    this.#stopListening?.();
  }

  async start(knownStatus?: DesktopStatus): Promise<void> {
    this.#run.abort();
    this.#run = new AbortController();
    const { signal } = this.#run;
    this.#show({ phase: 'loading' });
    try {
      const status = knownStatus ?? (await getDesktopBridge()?.app.getStatus());
      if (signal.aborted) return;
      const session = status ? desktopStatusToSession(status) : null;
      this.#startedFor = session?.user.id ?? null;
      if (!session) {
        useSessionStore.getState().setSession(null);
        return this.#leave();
      }
      const agentAuthToken = await requestToken(session.user.id, signal);
      if (signal.aborted) return;
      const { setSession, setPending, setInitialized } = useSessionStore.getState();
      setSession(session);
      setPending(false);
      setInitialized();
      this.#show({ phase: 'ready', session, agentAuthToken });
    } catch (error) {
      if (signal.aborted) return;
      this.#startedFor = NOT_STARTED;
      this.#show({ phase: 'error', message: (!isConnectionLoss(error) && describeError(error)) || FAILURE });
    }
  }
}

async function requestToken(userId: string, signal: AbortSignal): Promise<string> {
  const response = await universalFetch('/api/agent/auth-token', {
    cache: 'no-store',
    headers: { 'Cache-Control': 'no-store' },
    expectedNamespace: toUserNamespace(userId),
    signal,
  });
  if (!response.ok) throw new Error(FAILURE);
  const body: unknown = await response.json();
  const token = isRecord(body) ? body.token : null;
  if (typeof token !== 'string' || !token) throw new Error('Desktop Agent token is missing.');
  return token;
}
