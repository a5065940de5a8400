/** Loads the bot check's script, once per page. */
import { BOT_CHECK_SCRIPT_URL } from '@/config/bot-check';

const SCRIPT_ID = 'cf-turnstile-script';
const CALLBACK = 'onloadTurnstileCallback';
const POLL_INTERVAL_MS = 50;
const TIMEOUT_MS = 10_000;

export interface TurnstileOptions {
  readonly sitekey: string;
  readonly callback: (token: string) => void;
  readonly 'error-callback': () => void;
  readonly 'expired-callback': () => void;
  readonly theme: 'auto' | 'light' | 'dark';
  readonly size: 'normal' | 'compact' | 'flexible';
  readonly retry: 'auto' | 'never';
  readonly 'retry-interval': number;
  readonly 'refresh-expired': 'auto' | 'manual' | 'never';
}

export interface TurnstileApi {
  readonly render: (container: HTMLElement, options: TurnstileOptions) => string;
  readonly reset: (widgetId: string) => void;
  readonly remove: (widgetId: string) => void;
  readonly getResponse: (widgetId: string) => string | undefined;
  readonly isExpired: (widgetId: string) => boolean;
}

declare global {
  interface Window {
    turnstile?: TurnstileApi;
    [CALLBACK]?: () => void;
  }
}

/** Rejects with an error for the log. Once the signal is aborted, the promise may never settle. */
export function loadTurnstile(signal: AbortSignal): Promise<TurnstileApi> {
  if (window.turnstile) return Promise.resolve(window.turnstile);
  return document.getElementById(SCRIPT_ID) ? waitForTurnstile(signal) : addScript(signal);
}

function waitForTurnstile(signal: AbortSignal): Promise<TurnstileApi> {
  return new Promise((resolve, reject) => {
    const end = Date.now() + TIMEOUT_MS;
    const timer = setInterval(() => {
      if (window.turnstile) resolve(window.turnstile);
      else if (Date.now() > end) reject(new Error('Turnstile script timeout'));
      else return;
      clearInterval(timer);
    }, POLL_INTERVAL_MS);
    signal.addEventListener('abort', () => clearInterval(timer));
  });
}

function addScript(signal: AbortSignal): Promise<TurnstileApi> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    const fail = () => {
      script.remove(); // so that the next widget tries again
      reject(new Error('Failed to load Turnstile script'));
    };
    window[CALLBACK] = () => {
      if (window.turnstile) resolve(window.turnstile);
      else fail();
    };
    signal.addEventListener('abort', () => delete window[CALLBACK]);
    script.id = SCRIPT_ID;
    script.async = true;
    script.src = `${BOT_CHECK_SCRIPT_URL}?render=explicit&onload=${CALLBACK}`;
    script.addEventListener('error', fail);
    document.head.append(script);
  });
}
