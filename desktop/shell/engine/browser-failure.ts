/** The browser is to blame, and another one might do. */
export class BrowserFailure extends Error {}

export class NoBrowser extends BrowserFailure {
  constructor() {
    super('No Chromium, Chrome or Edge found. Install one, or set GLIMBRA_DESKTOP_BROWSER.');
  }
}

export class OutdatedBrowser extends BrowserFailure {
  constructor(executable: string) {
    super(`The browser is too old (${executable}).`);
  }
}
