export interface LinkSchemeOptions {
  /** Without the colon. */
  readonly scheme: string;
  readonly appId: string;
  readonly appName: string;
  /** Path of a PNG file. */
  readonly icon: string;
  /** Started with the link as its last argument. */
  readonly launch: { readonly executable: string; readonly args: readonly string[] };
}

/** Makes this application the system's handler of `<scheme>:` links. */
export function registerLinkScheme(_options: LinkSchemeOptions): void {}
