/** The records that describe what an export writes for one target platform. */

import type { IconFormat } from '../processing-options';

/** One output image. Custom sizes of the user have the same shape. */
export interface PresetSize {
  readonly width: number;
  readonly height: number;
  /** Output path below the preset's root, with forward slashes and an extension. */
  readonly name: string;
  /** Feeds the ICO and ICNS files only; never written as a file of its own. */
  readonly bundleOnly?: boolean;
  /** Written in this format, whatever the export chose. */
  readonly preferredFormat?: IconFormat;
}

/** One ICO or ICNS file made from the preset's PNG images. */
export interface BundledOutput {
  readonly format: 'ico' | 'icns';
  readonly filename: string;
  /** Only square images of these widths feed the bundle; absent or empty: all of them may. */
  readonly includeSizes?: readonly number[];
}

export interface PlatformPreset {
  readonly name: string;
  readonly description: string;
  readonly sizes: readonly PresetSize[];
  readonly bundledOutputs?: readonly BundledOutput[];
}
