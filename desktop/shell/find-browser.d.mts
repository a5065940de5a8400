export interface BrowserSearch {
  readonly platform?: string;
  readonly env?: Readonly<Record<string, string | undefined>>;
  readonly exists?: (file: string) => boolean;
}

/** Their paths, the best first. `GLIMBRA_DESKTOP_BROWSER` allows no other. */
export function findBrowsers(search?: BrowserSearch): string[];

/** The path of the best browser, or undefined when none is installed. */
export function findBrowser(search?: BrowserSearch): string | undefined;
