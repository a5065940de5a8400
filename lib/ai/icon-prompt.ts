/*
 * Turns a subject and the ids of a style, usage and sub-usage into one prompt of sentences joined
 * by ". ". Ids that aren't found drop their sentence without an error, while the canvas rules are
 * part of each prompt. The subject also decides the background, because its wording is searched
 * for a request for a rounded tile.
 */
import type { IconStyle } from '@/config/ai/icon-styles';
import { getIconStyle } from './icon-styles';
import { requestsRoundedTile } from './rounded-tile';
import { usageById } from './usages';

/**
 * The parts carry no final full stop, since the join adds the separators. One at the end of a part
 * would be doubled.
 */
export const BASE_ICON_CANVAS_REQUIREMENTS =
  'Create production-ready raw icon artwork on a square 1:1 canvas. Keep one dominant centered motif with a bold simple silhouette, clear hierarchy, controlled detail, and generous negative space for small-size readability';

const ROUNDED_TILE_SURFACE =
  'Use the explicitly requested rounded rectangle or squircle as the background surface, while keeping the outer canvas square and the motif centered';
const FULL_BLEED_SURFACE =
  'Default to raw artwork on a plain full-bleed square canvas with straight corners; do not render a rounded-square app-icon background, built-in launcher tile, badge, plate, frame, or device mockup; add a rounded rectangle or squircle background only when the user explicitly requests it';

const ONE_CHARACTER =
  'If typography is used, keep it to a single stylized character or glyph only, with no extra words, captions, or brand names';
const NO_TEXT = 'Do not include any text, letters, numbers, captions, or watermarks';

/** Builds the prompt for the image model from the user's description and choices. */
export function buildIconPrompt(
  subject: string,
  styleId: string | null | undefined,
  usageId?: string | null,
  subUsageId?: string | null,
): string {
  // Line breaks and repeated spaces become single spaces, so "  a red\n\n  fox" gives "a red fox".
  // A subject of white space alone becomes the generic motif.
  const motif = subject.trim().replace(/\s+/g, ' ') || 'a clear symbolic motif';
  const style = getIconStyle(styleId);
  const context = getContext(usageId, subUsageId);
  return [
    `Create a production-ready icon of ${motif}`,
    ...(style ? [`Style: ${style.promptTemplate}`] : []),
    ...(context ? [`Context: ${context}`] : []),
    buildIconCanvasClause(style, requestsRoundedTile(motif)),
  ].join('. ');
}

/**
 * Looks for the sub-usage only inside the chosen usage. One from another usage is ignored, and the
 * text of the usage itself is taken.
 */
function getContext(usageId: string | null | undefined, subUsageId: string | null | undefined): string | undefined {
  const usage = usageById.get(usageId ?? '');
  const subUsage = usage?.subCategories.find(({ id }) => id === subUsageId);
  return (subUsage ?? usage)?.promptSuffix;
}

export function buildIconCanvasClause(style: IconStyle | null | undefined, isRoundedTile: boolean): string {
  const surface = isRoundedTile ? ROUNDED_TILE_SURFACE : FULL_BLEED_SURFACE;
  // The text rule comes last. Exactly one of the two is used, because they contradict each other.
  return [BASE_ICON_CANVAS_REQUIREMENTS, surface, style?.allowsTypography ? ONE_CHARACTER : NO_TEXT].join('. ');
}
