import type { ExportPathOptions } from '../preset-support/export-metadata';
import type { PlatformPreset, PresetSize } from '../presets';
import type { ProcessingOptions } from '../processing-options';
import type { RenderedRaster } from '../raster';

/** What goes into an icon pack. Records are keyed by preset name. */
export interface IconPackRequest {
  /** The catalogue in which the selected names are looked up. */
  readonly presets: readonly PlatformPreset[];
  readonly sourceImageDataUrl: string;
  readonly selectedPresets: readonly string[];
  /** Names of sizes; a preset without any takes all of them. */
  readonly selectedSizes: Readonly<Record<string, ReadonlySet<string>>>;
  readonly customSizes: Readonly<Record<string, readonly PresetSize[]>>;
  readonly processingOptions: ProcessingOptions;
  readonly pathOptions?: ExportPathOptions;
}

/** A rendered icon. Bundle-only ones feed ICO and ICNS files and are never written themselves. */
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
  /** Where it lies in the pack, before a project's own layout is considered. */
  readonly path: string;
  readonly blob: Blob;
  /** A file that comes with the icons; false for icons and the bundles made of them. */
  readonly isSideFile: boolean;
}
