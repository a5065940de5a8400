import type { ExportPathOptions } from '../preset-support/export-metadata';
import type { PlatformPreset, PresetSize } from '../presets';
import type { ProcessingOptions } from '../processing-options';
import type { RenderedRaster } from '../raster';

/** The contents of an icon pack. Records are keyed by preset name. */
export interface IconPackRequest {
  /** The catalogue in which the selected names are looked up. */
  readonly presets: readonly PlatformPreset[];
  readonly sourceImageDataUrl: string;
  readonly selectedPresets: readonly string[];
  /** Names of sizes. A preset without any includes all its sizes. */
  readonly selectedSizes: Readonly<Record<string, ReadonlySet<string>>>;
  readonly customSizes: Readonly<Record<string, readonly PresetSize[]>>;
  readonly processingOptions: ProcessingOptions;
  readonly pathOptions?: ExportPathOptions;
}

/** A rendered icon. Bundle-only icons are used in ICO and ICNS files, and never written themselves. */
export interface PackImage extends RenderedRaster {
  readonly preset: string;
  readonly bundleOnly: boolean;
}

export interface RenderedIconPack {
  readonly request: IconPackRequest;
  /** All presets' icons, in the order of the selected presets. */
  readonly images: readonly PackImage[];
}

export interface IconPackFile {
  readonly preset: string;
  /** The path in the pack, before it is adapted to a project's layout. */
  readonly path: string;
  readonly blob: Blob;
  /** True for files that accompany the icons, false for icons and bundles. */
  readonly isSideFile: boolean;
}
