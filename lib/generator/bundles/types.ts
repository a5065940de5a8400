/** A rendered icon, with its size in pixels. */
export interface BundleIcon {
  readonly name: string;
  readonly width: number;
  readonly height: number;
}

/** A finished ICO or ICNS file. */
export interface BundleBlob {
  readonly blob: Blob;
  readonly filename: string;
}
