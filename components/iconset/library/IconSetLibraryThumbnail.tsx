import type { IconSetCollection, IconSetSheet } from '@/client/iconset/sheets';
import { isBaseSheet, isCellDeleted } from '@/client/iconset/sheets';
import { mustFetchImage } from '@/client/images/desktop-images';
import { toThumbnailUrl, useDesktopDisplayImage } from '@/components/materials';
import { getIconSetGridSize } from '@/lib/icon-set/icon-set-spec';
import { pickSampleCells } from './library-layout';

/** The sheet that contains an icon, and the icon's place in it. */
interface Cell {
  readonly sheet: IconSetSheet;
  readonly index: number;
}

function listCells({ sheets }: IconSetCollection): Cell[] {
  const replacements = new Map(
    sheets.flatMap((sheet) => {
      const { replacement } = sheet.generationMeta.iconSet;
      return replacement ? [[`${replacement.sourceId}:${replacement.index}`, sheet] as const] : [];
    }),
  );
  return sheets.filter(isBaseSheet).flatMap((sheet) =>
    sheet.generationMeta.iconSet.icons.flatMap((_, index) => {
      if (isCellDeleted(sheet, index)) return [];
      const replacement = replacements.get(`${sheet.id}:${index}`);
      return replacement ? { sheet: replacement, index: 0 } : { sheet, index };
    }),
  );
}

/** A few icons of the set, in a square. */
export function IconSetLibraryThumbnail({ set }: { readonly set: IconSetCollection }) {
  const cells = listCells(set);
  const shown = pickSampleCells(cells.length).flatMap((index) => cells[index] ?? []);
  const side = Math.max(1, Math.ceil(Math.sqrt(shown.length)));
  const sheets = new Set(shown.map(({ sheet }) => sheet));
  return (
    <span
      aria-hidden="true"
      className="grid aspect-square h-full gap-0.5"
      style={{ gridTemplate: `repeat(${side}, minmax(0, 1fr)) / repeat(${side}, minmax(0, 1fr))` }}
    >
      {[...sheets].map((sheet) => (
        <SheetTiles
          key={sheet.id}
          sheet={sheet}
          tiles={shown.flatMap((cell, place) => (cell.sheet === sheet ? { place, index: cell.index } : []))}
          side={side}
        />
      ))}
    </span>
  );
}

/** The size at which SVGs are rendered, in pixels. */
const SIDE = 256;

interface SheetTilesProps {
  readonly sheet: IconSetSheet;
  readonly tiles: readonly { readonly place: number; readonly index: number }[];
  readonly side: number;
}

/** All tiles with icons from one sheet, so that its image is only loaded once. */
function SheetTiles({ sheet, tiles, side }: SheetTilesProps) {
  const thumbnailUrl = toThumbnailUrl(sheet.url);
  const url = useDesktopDisplayImage(thumbnailUrl, SIDE);
  const isLoading = url === thumbnailUrl && mustFetchImage(thumbnailUrl);
  const grid = getIconSetGridSize(sheet.generationMeta.iconSet.icons.length);
  return tiles.map(({ place, index }) => (
    <span
      key={place}
      className="relative overflow-hidden"
      style={{ gridArea: `${Math.floor(place / side) + 1} / ${(place % side) + 1}` }}
    >
      {!isLoading && (
        <img
          src={url}
          alt=""
          decoding="async"
          className="absolute max-w-none"
          style={{
            width: `${grid * 100}%`,
            height: `${grid * 100}%`,
            left: `${(index % grid) * -100}%`,
            top: `${Math.floor(index / grid) * -100}%`,
          }}
        />
      )}
    </span>
  ));
}
