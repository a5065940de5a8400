import type { FileContent } from '../finishing';
import type { ExportPathOptions } from '../preset-support/export-metadata';
import type { ExportScale, IconFormat, ProcessingOptions } from '../processing-options';

/** A rendered icon of the pack, with the properties that side files depend on. */
export interface PackIcon {
  /** The path from the preset, before the export fills in the app's name. */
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
  /** The user's own style, not the one adapted to the preset. */
  readonly processingOptions: ProcessingOptions;
  readonly pathOptions?: ExportPathOptions;
}

export type SideFilesRequest = Request<PackIcon>;

export interface SideFile {
  readonly name: string;
  readonly content: FileContent;
}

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
