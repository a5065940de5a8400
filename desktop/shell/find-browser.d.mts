export interface BrowserSearch {
  readonly platform?: string;
  readonly env?: Readonly<Record<string, string | undefined>>;
  readonly exists?: (file: string) => boolean;
}

/** Returns the paths of installed browsers, the best first. `GLIMBRA_DESKTOP_BROWSER` overrides the search. */
export function findBrowsers(search?: BrowserSearch): string[];

/** Returns the path of the best browser, or undefined when none is installed. */
export function findBrowser(search?: BrowserSearch): string | undefined;
