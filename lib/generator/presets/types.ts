/** The records that describe what an export writes for one target platform. */

import type { IconFormat } from '../processing-options';

/** One output image. Custom sizes of the user have the same shape. */
export interface PresetSize {
  readonly width: number;
  readonly height: number;
  /** Output path below the preset's root, with forward slashes and an extension. */
  readonly name: string;
  /** Used only in ICO and ICNS files, never written as a file of its own. */
  readonly bundleOnly?: boolean;
  /** Always written in this format, regardless of the export's formats. */
  readonly preferredFormat?: IconFormat;
}

/** One ICO or ICNS file made from the preset's PNG images. */
export interface BundledOutput {
  readonly format: 'ico' | 'icns';
  readonly filename: string;
  /** Only square images of these widths are included. When absent or empty, all can be. */
  readonly includeSizes?: readonly number[];
}

export interface PlatformPreset {
  readonly name: string;
  readonly description: string;
  readonly sizes: readonly PresetSize[];
  readonly bundledOutputs?: readonly BundledOutput[];
}
