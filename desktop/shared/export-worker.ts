/** The host's requests to the hidden page that renders icons, and the results. */
import type { DesktopExportFilterContext, DesktopExportFilteringSummary } from '@/lib/desktop/export';
import type { ExportPathOptions } from '@/lib/generator/preset-support/export-metadata';
import type { PlatformPreset, PresetSize } from '@/lib/generator/presets/types';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { type Bytes, errorMessage } from './data';

export interface ExportWorkerImageRequest {
  readonly kind: 'preview' | 'png';
  readonly sourceImageDataUrl: string;
  /** Defaults to 1024 pixels. */
  readonly size?: number;
  readonly processingOptions: ProcessingOptions;
}

export interface ExportWorkerIconPackRequest {
  readonly kind: 'icon-pack';
  readonly sourceImageDataUrl: string;
  readonly processingOptions: ProcessingOptions;
  /** The catalogue in which the selected presets are looked up. */
  readonly presets: readonly PlatformPreset[];
  readonly selectedPresets: readonly string[];
  readonly selectedSizes: Readonly<Record<string, readonly string[]>>;
  readonly customSizes: Readonly<Record<string, readonly PresetSize[]>>;
  readonly pathOptions?: ExportPathOptions;
  readonly filterContext?: DesktopExportFilterContext | null;
}

/** Draws one of the user's files. Fails with the message of an `ImageRefusal` when that isn't possible. */
export interface ExportWorkerFileRequest {
  readonly kind: 'drawing';
  readonly file: Uint8Array;
  readonly mimeType: string;
  readonly fileName: string;
  /** The longer side, in pixels. */
  readonly side: number;
}

export type ExportWorkerRequest = ExportWorkerImageRequest | ExportWorkerIconPackRequest | ExportWorkerFileRequest;

export interface ExportWorkerResult {
  readonly data: Bytes;
  /** "image/png", "application/zip", or the type of the image from a `drawing` request. */
  readonly mimeType: string;
  /** Set only for icon packs. */
  readonly filtering?: DesktopExportFilteringSummary | null;
  /** Set only for `drawing` requests: the original size of the image. */
  readonly size?: { readonly width: number; readonly height: number };
  /** A note for agents about the icons in a pack. */
  readonly message?: string | undefined;
}

export interface ExportWorkerRenderMessage {
  readonly id: string;
  readonly request: ExportWorkerRequest;
}

/** A page's response to a render message. */
export type ExportWorkerRenderResponse =
  { readonly id: string; readonly result: ExportWorkerResult } | { readonly id: string; readonly error: string };

export function failedRender(id: string, error: unknown): ExportWorkerRenderResponse {
  return { id, error: errorMessage(error, 'Desktop export worker failed') };
}
