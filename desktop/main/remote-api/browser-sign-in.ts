// Users sign in with the system's browser. The application only polls the service for the outcome.
import { setTimeout as wait } from 'node:timers/promises';
import { describeError } from '@/lib/utils/describe-error';
import { shouldCancelDesktopBrowserSignInCompletion } from '../browser-sign-in-state';
import type { DesktopStore } from '../store/desktop-store';
import {
  cancelDesktopLoginIntent,
  createDesktopLoginIntent,
  getBrowserLoginUrl,
  getDesktopLoginIntentStatus,
  isFresh,
  type LoginIntent,
  PREWARM_INTENT_EXPIRY_SAFETY_MS,
  registerDeviceFromCompletedIntent,
  type SignInCancelReason,
} from './login-intent';
import type { RemoteTasks } from './remote-tasks';
import type { SessionRenewal } from './session-renewal';

/** How long an intent without an expiry time is used. */
const FALLBACK_PREWARM_TTL_MS = 540_000;
/** Prewarmed intents are dropped early because they could otherwise expire while the user is still signing in. */
const PREWARM_HOLD_MS = 120_000;
const POLL_INTERVAL_MS = 1500;
/** If prewarming takes longer, the service was probably down, and a new request may succeed. */
const PREWARM_WAIT_MS = 2000;

export interface BrowserSignInOptions {
  readonly initialMode?: 'signin' | 'signup';
  readonly onComplete?: () => void;
  readonly onError?: (error: unknown) => void;
}

interface ActiveBrowserSignIn {
  /** Aborted when the sign-in is cancelled in the application. */
  readonly cancellation: AbortController;
  /** From the latest request because the page that made the first one may be closed. */
  options: BrowserSignInOptions;
  /** Null until the service has created it. */
  intent: LoginIntent | null;
  /** Settles when the browser is open, or couldn't be opened. */
  opening: Promise<void>;
}

export interface BrowserSignInParts {
  readonly store: DesktopStore;
  readonly sessionRenewal: SessionRenewal;
  readonly tasks: RemoteTasks;
  readonly openExternal: (url: string) => Promise<void>;
}

export class BrowserSignIn {
  readonly #parts: BrowserSignInParts;
  #prewarmedLoginIntent: LoginIntent | null = null;
  #prewarmTimer: NodeJS.Timeout | null = null;
  #prewarmLoginIntentPromise: Promise<void> | null = null;
  #activeBrowserSignIn: ActiveBrowserSignIn | null = null;

  constructor(parts: BrowserSignInParts) {
    this.#parts = parts;
  }

  /** Resolves once the browser is open; the callbacks report the outcome. */
  async signInWithBrowser(options: BrowserSignInOptions): Promise<void> {
    if (this.hasUsableSignedInState()) return this.#clearPrewarmedLoginIntent();
    const running = this.#activeBrowserSignIn;
    if (running && (!running.intent || isFresh(running.intent))) {
      running.options = options;
      return running.intent ? this.#openExternalBrowserLogin(running.intent, options) : running.opening;
    }
    const signIn = { cancellation: new AbortController(), options, intent: null, opening: Promise.resolve() };
    this.#activeBrowserSignIn = signIn;
    signIn.opening = this.#open(signIn);
    return signIn.opening;
  }

  /** Creates an intent before the user asks to sign in, to save time. Never rejects. */
  async prewarmSignIn(): Promise<void> {
    if (this.hasUsableSignedInState()) return this.#clearPrewarmedLoginIntent();
    if (this.#prewarmedLoginIntent && isFresh(this.#prewarmedLoginIntent)) return;
    this.#clearPrewarmedLoginIntent();
    this.#prewarmLoginIntentPromise ??= this.#prewarm().finally(() => {
      this.#prewarmLoginIntentPromise = null;
    });
    return this.#prewarmLoginIntentPromise;
  }

  cancelBrowserSignIn(reason: SignInCancelReason): void {
    this.#clearPrewarmedLoginIntent();
    const active = this.#activeBrowserSignIn;
    if (!active) return;
    this.#activeBrowserSignIn = null;
    active.cancellation.abort();
    if (active.intent) this.#parts.tasks.trackRemoteTask(cancelDesktopLoginIntent(active.intent, reason));
  }

  hasUsableSignedInState(): boolean {
    const { store } = this.#parts;
    return store.getAuthState().mode === 'signed-in' && (store.hasRemoteSession() || !!store.getDeviceCredential());
  }

  async #open(signIn: ActiveBrowserSignIn): Promise<void> {
    const canceled = whenCanceled(signIn);
    try {
      const intent = await Promise.race([this.#takeLoginIntent(), canceled]);
      signIn.intent = intent;
      await Promise.race([this.#openExternalBrowserLogin(intent, signIn.options), canceled]);
      this.#parts.tasks.trackRemoteTask(this.#finish(signIn, intent));
    } catch (error) {
      this.#forget(signIn);
      throw error;
    }
  }

  #openExternalBrowserLogin(intent: LoginIntent, { initialMode = 'signin' }: BrowserSignInOptions): Promise<void> {
    return this.#parts.openExternal(getBrowserLoginUrl(intent, initialMode));
  }

  async #finish(signIn: ActiveBrowserSignIn, intent: LoginIntent): Promise<void> {
    try {
      await this.#completeBrowserSignIn(signIn, intent);
    } catch (error) {
      this.#forget(signIn);
      this.#parts.tasks.trackRemoteTask(cancelDesktopLoginIntent(intent, 'desktop-sign-in-failed'));
      // After a cancellation, the service's own error is irrelevant.
      const reason = signIn.cancellation.signal.aborted ? new SignInCanceled() : error;
      signIn.options.onError?.(reason);
      throw reason;
    }
    this.#forget(signIn);
    signIn.options.onComplete?.();
  }

  async #completeBrowserSignIn(signIn: ActiveBrowserSignIn, intent: LoginIntent): Promise<void> {
    const { store, sessionRenewal } = this.#parts;
    const authStateVersionAtStart = sessionRenewal.authStateVersion;
    const authModeAtStart = store.getAuthState().mode;
    await waitForDesktopLoginIntent(intent, whenCanceled(signIn));
    const fingerprint = store.ensureInstallationFingerprint();
    const remoteSignIn = await registerDeviceFromCompletedIntent(intent, fingerprint, signIn.cancellation.signal);
    const isUnwanted = shouldCancelDesktopBrowserSignInCompletion({
      authModeAtStart,
      currentAuthMode: store.getAuthState().mode,
      authStateVersionAtStart,
      currentAuthStateVersion: sessionRenewal.authStateVersion,
      intentCanceled: signIn.cancellation.signal.aborted,
    });
    if (isUnwanted) throw new SignInCanceled();
    sessionRenewal.acceptSignIn(remoteSignIn);
  }

  #forget(signIn: ActiveBrowserSignIn): void {
    if (this.#activeBrowserSignIn === signIn) this.#activeBrowserSignIn = null;
  }

  async #takeLoginIntent(): Promise<LoginIntent> {
    const prewarming = this.#prewarmLoginIntentPromise;
    if (prewarming) await Promise.race([prewarming, wait(PREWARM_WAIT_MS)]);
    const prewarmed = this.#prewarmedLoginIntent;
    this.#clearPrewarmedLoginIntent();
    return prewarmed && isFresh(prewarmed) ? prewarmed : createDesktopLoginIntent();
  }

  async #prewarm(): Promise<void> {
    try {
      const intent = await createDesktopLoginIntent();
      if (this.hasUsableSignedInState()) return;
      this.#prewarmedLoginIntent = intent;
      this.#prewarmTimer = setTimeout(() => this.#clearPrewarmedLoginIntent(), PREWARM_HOLD_MS).unref();
    } catch (error) {
      console.warn('Failed to prewarm Desktop sign in:', describeError(error)); // expected without a network
    }
  }

  #clearPrewarmedLoginIntent(): void {
    this.#prewarmedLoginIntent = null;
    if (this.#prewarmTimer) clearTimeout(this.#prewarmTimer);
    this.#prewarmTimer = null;
  }
}

class SignInCanceled extends Error {
  override readonly message = 'Desktop browser sign in was canceled'; // pages recognise it by its last word
}

/** Rejects when the sign-in is cancelled. */
function whenCanceled({ cancellation: { signal } }: ActiveBrowserSignIn): Promise<never> {
  const canceled = new Promise<never>((_, reject) => {
    const fail = () => reject(new SignInCanceled());
    if (signal.aborted) fail();
    else signal.addEventListener('abort', fail, { once: true });
  });
  canceled.catch(() => {}); // it may reject when nothing awaits it any more
  return canceled;
}

/** How long an intent may still be used. */
const getRemainingMs = ({ expiresAt }: LoginIntent): number =>
  expiresAt === null ? FALLBACK_PREWARM_TTL_MS : Math.max(0, expiresAt - Date.now() - PREWARM_INTENT_EXPIRY_SAFETY_MS);

/** Resolves when the user has signed in. */
async function waitForDesktopLoginIntent(intent: LoginIntent, canceled: Promise<never>): Promise<void> {
  const deadline = Date.now() + getRemainingMs(intent);
  while (Date.now() < deadline) {
    const status = await Promise.race([getDesktopLoginIntentStatus(intent), canceled]);
    if (status === 'completed') return;
    if (status === 'canceled') throw new SignInCanceled();
    await Promise.race([wait(POLL_INTERVAL_MS), canceled]);
  }
  throw new Error('Desktop browser sign in expired');
}
