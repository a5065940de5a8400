// Chooses the best of the installed browsers that can show the windows.
import type { AppProcess } from './app';
import { findBrowsers } from './find-browser.mjs';
import { findEngineFolder } from './folders';

export class BrowserChoice {
  readonly #excluded = new Set<string>();

  constructor(
    private readonly host: Pick<AppProcess, 'env'>,
    private readonly userData: string,
  ) {}

  /** Undefined when no browser is installed. */
  get executable(): string | undefined {
    const installed = findBrowsers(this.host);
    return installed.find((browser) => !this.#excluded.has(browser)) ?? installed[0];
  }

  /** The folder for the browser's data. */
  get folder(): string {
    return findEngineFolder(this.userData, this.executable);
  }

  /** Excludes a browser that doesn't start or is too old. Returns whether another one replaces it. */
  exclude(executable: string): boolean {
    this.#excluded.add(executable);
    return findBrowsers(this.host).some((browser) => !this.#excluded.has(browser));
  }
}
