// Detects browsers that are too old for the application.

export type BrowserName = 'edge' | 'chrome' | 'firefox' | 'safari' | 'other';

export interface BrowserVersion {
  readonly name: BrowserName;
  readonly version: number;
}

export const BROWSER_MINIMUM_VERSIONS: Readonly<Record<Exclude<BrowserName, 'other'>, number>> = {
  chrome: 99,
  firefox: 96,
  safari: 16,
  edge: 99,
};

/** The first match counts because most browsers also name others. */
const USER_AGENT_PATTERNS: readonly (readonly [Exclude<BrowserName, 'other'>, RegExp])[] = [
  ['edge', /Edg\/(\d+)/],
  ['chrome', /(?:Chrome|Chromium)\/(\d+)/],
  ['firefox', /Firefox\/(\d+)/],
  ['safari', /^(?!.*Chrome).*Version\/(\d+).*Safari/],
];

export function readBrowserVersion(userAgent: string): BrowserVersion {
  for (const [name, pattern] of USER_AGENT_PATTERNS) {
    const [, version] = pattern.exec(userAgent) ?? [];
    if (version) return { name, version: Number(version) };
  }
  return { name: 'other', version: 0 };
}

export function isOutdated({ name, version }: BrowserVersion): boolean {
  return name !== 'other' && version < BROWSER_MINIMUM_VERSIONS[name];
}

let detected: BrowserVersion | null = null;

/** Cached because the browser can't change while the page is open. */
export function detectBrowser(): BrowserVersion {
  detected ??= readBrowserVersion(typeof navigator === 'undefined' ? '' : navigator.userAgent);
  return detected;
}
