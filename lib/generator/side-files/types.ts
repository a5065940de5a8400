import type { FileContent } from '../finishing';
import type { ExportPathOptions } from '../preset-support/export-metadata';
import type { ExportScale, IconFormat, ProcessingOptions } from '../processing-options';

/** A rendered icon of the pack, as far as side files depend on it. */
export interface PackIcon {
  /** The path that the preset gives it, before the export fills in names. */
  readonly name: string;
  readonly preset: string;
  readonly scale: ExportScale;
  readonly format: IconFormat;
  readonly content: FileContent;
}

interface Request<Icon> {
  readonly presetName: string;
  /** The icons of all presets of the pack. */
  readonly icons: readonly Icon[];
  readonly sourceImageDataUrl: string;
  /** The user's own style, not the one made fit for the preset. */
  readonly processingOptions: ProcessingOptions;
  readonly pathOptions?: ExportPathOptions;
}

export type SideFilesRequest = Request<PackIcon>;

export interface SideFile {
  readonly name: string;
  readonly content: FileContent;
}

/** A rendered icon of the pack as a file. */
export interface IconPackEntry extends Omit<PackIcon, 'content'> {
  /** Width and height in pixels at scale 1, as in "48x48". */
  readonly size: string;
  readonly blob: Blob;
  readonly bundleOnly: boolean;
}

export type PresetExtraFilesRequest = Request<IconPackEntry>;

export interface PresetExtraFile {
  readonly name: string;
  readonly blob: Blob;
}
