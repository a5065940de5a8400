export interface BrowserSearch {
  readonly platform?: string;
  readonly env?: Readonly<Record<string, string | undefined>>;
  readonly exists?: (file: string) => boolean;
}

/** The path of the browser to use, or undefined when none is installed. `GLIMBRA_DESKTOP_BROWSER` comes first. */
export function findBrowser(search?: BrowserSearch): string | undefined;
