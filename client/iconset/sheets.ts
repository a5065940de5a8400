/**
 * Pages see an icon set as sheets: AI images with up to 16 icons, and their description. A cell is an icon of a base
 * sheet; its place in the set never changes. A replacement sheet has one icon, which is shown in place of a cell.
 */
import type { DesktopMaterial, GenerationMeta } from '@/desktop/shared/materials';
import { normalizeGenerationMeta } from '@/lib/ai/stored-generation-meta';
import {
  getIconAnimation,
  type IconSetAnimation,
  type IconSetOutputFormat,
  type IconSetRevision,
  type IconSetSpec,
  mergeIconSetAnimations,
} from '@/lib/icon-set/icon-set-spec';
import { isRecord, toText } from '@/lib/utils/records';

export interface IconSetSheet {
  /** The service's id or, without one, that of the material on this device. */
  readonly id: string;
  readonly localId?: string;
  readonly url: string;
  /** The set's name, as stored with this sheet. */
  readonly displayName?: string;
  /** An ISO time: sheets are compared by its text. */
  readonly createdAt: string;
  readonly jobId?: string;
  readonly generationMeta: GenerationMeta & { readonly iconSet: IconSetSpec };
}

export interface IconSetCollection extends IconSetSheet {
  /** Base sheets in the set's order, then replacements. */
  readonly sheets: readonly IconSetSheet[];
}

export interface IconSetCellMedia {
  readonly outputFormat?: IconSetOutputFormat;
  readonly animation?: IconSetAnimation;
}

export const getIconSetCollectionId = ({ id, generationMeta }: IconSetSheet): string =>
  generationMeta.iconSet.batch?.id ?? id;

export const getSheetOffset = ({ generationMeta }: IconSetSheet): number => generationMeta.iconSet.batch?.offset ?? 0;

export const isBaseSheet = ({ generationMeta }: IconSetSheet): boolean => !generationMeta.iconSet.replacement;

/** The set's version: the highest among its sheets, because sheets copied from an earlier version keep their own. */
export function getIconSetRevision(sheets: readonly IconSetSheet[]): IconSetRevision | undefined {
  const revisions = sheets.filter(isBaseSheet).flatMap(({ generationMeta }) => generationMeta.iconSet.revision ?? []);
  const highest = Math.max(...revisions.map(getRevisionNumber));
  return revisions.find((revision) => getRevisionNumber(revision) === highest);
}

const getRevisionNumber = ({ number = 1 }: IconSetRevision): number => number;

export function toIconSetSheet(material: DesktopMaterial): IconSetSheet | undefined {
  const generationMeta = readSheetMeta(material.generationMeta);
  if (!generationMeta) return undefined;
  const jobId = readJobId(material.details.metadata);
  return {
    id: material.remoteId ?? material.id,
    localId: material.id,
    url: material.assetUrl,
    ...(material.displayName && { displayName: material.displayName }),
    createdAt: new Date(material.createdAt).toISOString(),
    ...(jobId && { jobId }),
    generationMeta,
  };
}

/** Parses a sheet from the service's list. Returns undefined for other records. */
export function parseServiceSheet(value: unknown): IconSetSheet | undefined {
  if (!isRecord(value)) return undefined;
  const { id, url, displayName, createdAt, jobId } = value;
  const generationMeta = readSheetMeta(value.generationMeta);
  if (typeof id !== 'string' || typeof url !== 'string' || !generationMeta) return undefined;
  return {
    id,
    url,
    ...(typeof displayName === 'string' && displayName && { displayName }),
    createdAt: toText(createdAt),
    ...(typeof jobId === 'string' && jobId && { jobId }),
    generationMeta,
  };
}

function readSheetMeta(value: unknown): IconSetSheet['generationMeta'] | undefined {
  const meta = normalizeGenerationMeta(value);
  return meta?.iconSet && { ...meta, iconSet: meta.iconSet };
}

function readJobId(metadata: unknown): string | undefined {
  try {
    const parsed: unknown = JSON.parse(String(metadata));
    return isRecord(parsed) && typeof parsed.jobId === 'string' ? parsed.jobId : undefined;
  } catch {
    return undefined;
  }
}

/** The key by which a newer sheet supersedes an older one: its place in the set or, for a replacement, its cell. */
function getSheetPlace(sheet: IconSetSheet): string {
  const { replacement } = sheet.generationMeta.iconSet;
  return replacement ? `replacement:${replacement.sourceId}:${replacement.index}` : `sheet:${getSheetOffset(sheet)}`;
}

/** Returns the newest sheet for each place, in the set's order. */
export function selectCurrentSheets(sheets: readonly IconSetSheet[]): IconSetSheet[] {
  const current = new Map<string, IconSetSheet>();
  for (const sheet of sheets.toSorted((a, b) => (a.createdAt < b.createdAt ? 1 : a.createdAt > b.createdAt ? -1 : 0))) {
    const place = getSheetPlace(sheet);
    if (!current.has(place)) current.set(place, sheet);
  }
  return [...current.values()].sort((a, b) => getSheetOffset(a) - getSheetOffset(b));
}

/** Groups sheets into sets, in the order of their first base sheets. Replacements without a set are dropped. */
export function groupIconSetSheets(sheets: readonly IconSetSheet[]): IconSetCollection[] {
  const representatives = new Map<string, IconSetSheet>();
  const places = new Map<string, Map<string, IconSetSheet>>();
  for (const sheet of sheets) {
    const id = getIconSetCollectionId(sheet);
    if (isBaseSheet(sheet) && !representatives.has(id)) representatives.set(id, sheet);
    const known = places.get(id) ?? new Map<string, IconSetSheet>();
    places.set(id, known);
    const former = known.get(getSheetPlace(sheet));
    if (!former || sheet.createdAt > former.createdAt) known.set(getSheetPlace(sheet), sheet);
  }
  return [...representatives].map(([id, representative]) => {
    const current = [...(places.get(id)?.values() ?? [])];
    const bases = current.filter(isBaseSheet).sort((a, b) => getSheetOffset(a) - getSheetOffset(b));
    return { ...representative, sheets: [...bases, ...current.filter((sheet) => !isBaseSheet(sheet))] };
  });
}

/** The icon's name, including the user's edits. */
export function getCellName({ generationMeta: { iconSet } }: IconSetSheet, index: number): string {
  return iconSet.edits?.[index]?.name ?? iconSet.icons[index] ?? '';
}

export const isCellDeleted = ({ generationMeta: { iconSet } }: IconSetSheet, index: number): boolean =>
  iconSet.edits?.[index]?.deleted === true;

/** The icons' original names at their places in the set. Empty where a sheet is missing. */
export function listOriginalNames(sheets: readonly IconSetSheet[]): string[] {
  const names: string[] = [];
  for (const { generationMeta } of sheets.filter(isBaseSheet)) {
    const { icons, batch } = generationMeta.iconSet;
    const offset = batch?.offset ?? names.length;
    for (const [index, name] of icons.entries()) names[offset + index] = name;
  }
  return Array.from(names, (name) => name ?? '');
}

/** The format and animation of the icon that a cell shows: its own or its newest replacement's. */
export function getIconSetCellMedia(
  sheets: readonly IconSetSheet[],
  base: IconSetSheet,
  index: number,
): IconSetCellMedia {
  const [replacement] = selectCurrentSheets(
    sheets.filter(({ generationMeta: { iconSet } }) => {
      return iconSet.replacement?.sourceId === base.id && iconSet.replacement.index === index;
    }),
  );
  const media = (replacement ?? base).generationMeta.iconSet;
  const icon = (replacement ? media.icons[0] : media.icons[index]) ?? '';
  const { animation, outputFormat } = media;
  const settings = animation && getIconAnimation(animation, icon);
  return {
    ...(outputFormat && { outputFormat }),
    ...(settings && { animation: { icons: [getCellName(base, index)], ...settings } }),
  };
}

/** Merges the animations of all icons of a set into one description. */
export function getIconSetAnimation(sheets: readonly IconSetSheet[]): IconSetAnimation | undefined {
  const icons = sheets.filter(isBaseSheet).flatMap((sheet) => {
    const { edits: _, animation: __, outputFormat: ___, ...spec } = sheet.generationMeta.iconSet;
    return spec.icons.flatMap((_icon, index): IconSetSpec[] => {
      if (isCellDeleted(sheet, index)) return [];
      return [{ ...spec, icons: [getCellName(sheet, index)], ...getIconSetCellMedia(sheets, sheet, index) }];
    });
  });
  return mergeIconSetAnimations(icons);
}
