// Does the expensive work on the icons of a set, so that the page stays responsive.
import type { WorkerResponse } from '@/lib/utils/worker-pool';
import type { AnimationFrame } from '../crops';
import type { StillFormat } from '../export/formats';
import type { IconSetSpec } from '../icon-set-spec';
import { cutSheet } from './cut-sheet';
import { type AnimatedFormat, encodeAnimation, encodeStill, flattenToBlack } from './encode';
import { drawSpritePage, type SpriteGrid } from './sprite-page';
import type { Glyph } from './write-font';
import { type ExportFile, writeZip } from './write-zip';

export type IconTask =
  | { readonly task: 'cut'; readonly sheet: Blob; readonly spec: IconSetSpec }
  | {
      readonly task: 'encode';
      readonly image: Blob | ImageBitmap;
      readonly side: number;
      readonly format: StillFormat;
    }
  | {
      readonly task: 'animate';
      readonly frames: readonly AnimationFrame[];
      readonly side: number;
      readonly format: AnimatedFormat;
    }
  | { readonly task: 'flatten'; readonly image: Blob; readonly side: number }
  | { readonly task: 'sprite'; readonly icons: readonly Blob[]; readonly grid: SpriteGrid }
  | { readonly task: 'font'; readonly glyphs: readonly Glyph[] }
  | { readonly task: 'zip'; readonly files: readonly ExportFile[] };

self.onmessage = async ({ data }: MessageEvent<IconTask>) => {
  const response: WorkerResponse = await run(data).then(
    (result) => ({ result }),
    (error) => ({ error }),
  );
  self.postMessage(response);
};

async function run(request: IconTask): Promise<unknown> {
  switch (request.task) {
    case 'cut':
      return cutSheet(request.sheet, request.spec);
    case 'encode':
      return encodeStill(request.image, request.side, request.format);
    case 'animate':
      return encodeAnimation(request.frames, request.side, request.format);
    case 'flatten':
      return flattenToBlack(request.image, request.side);
    case 'sprite':
      return drawSpritePage(request.icons, request.grid);
    case 'font':
      return (await import('./write-font')).writeIconFont(request.glyphs);
    case 'zip':
      return writeZip(request.files);
  }
}
