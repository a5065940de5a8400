/** Cards of finished images, and how reloaded ones are merged into the panel's list. */

import type { DesktopMaterial } from '@/desktop/shared/materials';
import { isLocalImageId, isLocalUrl } from '@/lib/materials/material-url';
import { numberOrUndefined, textOrUndefined } from '@/lib/utils/records';
import type { AiGeneratorResult } from '@/stores/generator';
import type { AiResultRecord } from './prediction-records';

type Cards = readonly AiGeneratorResult[];

export const isImageCard = ({ isPlaceholder, isFailed, isCensored }: AiGeneratorResult): boolean =>
  !isPlaceholder && !isFailed && !isCensored;

/** Undefined for an image that only this device has. */
export const getCloudId = ({ id, remoteId }: AiGeneratorResult): string | undefined =>
  remoteId ?? (isLocalImageId(id) ? undefined : id);

export function resultCardFromMaterial(material: DesktopMaterial): AiGeneratorResult {
  const { id, remoteId, assetUrl, generationMeta, mimeType, details } = material;
  return {
    id: remoteId ?? id,
    url: assetUrl,
    desktopMaterialId: id,
    remoteId: remoteId ?? undefined,
    generationMeta: generationMeta ?? undefined,
    editSetId: textOrUndefined(details.editSetId),
    iterationIdx: numberOrUndefined(details.iterationIdx),
    isVector: mimeType === 'image/svg+xml' || undefined,
  };
}

/** Shows the copy on this device if there is one, because it loads at once and without a connection. */
export function resultCardFromCloud(record: AiResultRecord, copy: DesktopMaterial | null): AiGeneratorResult {
  const { id, url, generationMeta, editSetId, iterationIdx, jobId } = record;
  const card = { id, url, remoteId: id, generationMeta, editSetId, iterationIdx, jobId };
  return copy ? mergeCardFields(resultCardFromMaterial(copy), { ...card, url: copy.assetUrl }) : card;
}

/**
 * Merges the reloaded first page (`incoming`) into the list. In that part of the list, cards missing from the page are
 * removed, unless they exist only on this device or were added after the page was requested (`known` holds the earlier
 * ones): those stay beside their neighbours. Cards after that part stay, so that users keep their place.
 */
export function mergeResultCards(existing: Cards, incoming: Cards, known: ReadonlySet<AiGeneratorResult>): Cards {
  const find = createFinder(existing);
  const found = new Set<AiGeneratorResult>();
  const places = new Map(existing.map((card, place) => [card, place]));
  const findPlace = (card: AiGeneratorResult) => {
    const match = find(card);
    return (match && places.get(match)) ?? existing.length;
  };
  const merged = keepJobsInOrder(incoming, findPlace).map((card) => {
    const match = find(card);
    if (!match || found.has(match)) return { match: undefined, card };
    found.add(match);
    return { match, card: mergeCard(match, card) };
  });
  const end = existing.findLastIndex((card) => found.has(card));
  const rest: AiGeneratorResult[] = [];
  const cardsAfter = new Map<AiGeneratorResult | undefined, AiGeneratorResult[]>();
  let neighbour: AiGeneratorResult | undefined;
  for (const [index, card] of existing.entries()) {
    if (found.has(card)) neighbour = card;
    else if (!isImageCard(card)) continue;
    else if (index > end && (end >= 0 || known.has(card))) rest.push(card);
    else if (!known.has(card) || !getCloudId(card))
      cardsAfter.set(neighbour, [...(cardsAfter.get(neighbour) ?? []), card]);
  }
  return [
    ...(cardsAfter.get(undefined) ?? []),
    ...merged.flatMap(({ match, card }) => [card, ...((match && cardsAfter.get(match)) ?? [])]),
    ...rest,
  ];
}

/**
 * The images of a job finish in any order. They keep their displayed places because the user may be about to click one.
 */
function keepJobsInOrder(cards: Cards, findPlace: (card: AiGeneratorResult) => number): Cards {
  const cardsByJob = new Map<string, AiGeneratorResult[]>();
  for (const card of cards) if (card.jobId) cardsByJob.set(card.jobId, [...(cardsByJob.get(card.jobId) ?? []), card]);
  for (const images of cardsByJob.values()) images.sort((a, b) => findPlace(a) - findPlace(b));
  return cards.map((card) => (card.jobId && cardsByJob.get(card.jobId)?.shift()) || card);
}

export function selectNewCards(existing: Cards, incoming: Cards): Cards {
  const find = createFinder(existing);
  return incoming.filter((card) => !find(card));
}

export function hasId({ id, desktopMaterialId, remoteId }: AiGeneratorResult, wanted: string): boolean {
  return id === wanted || desktopMaterialId === wanted || remoteId === wanted;
}

/** Returns a function that finds the card of the same image. */
function createFinder(cards: Cards): (card: AiGeneratorResult) => AiGeneratorResult | undefined {
  const byId = new Map<string, AiGeneratorResult>();
  for (const card of cards) {
    for (const id of getIds(card)) if (!byId.has(id)) byId.set(id, card);
  }
  return (card) => {
    for (const id of getIds(card)) {
      const match = byId.get(id);
      if (match && isSameImage(match, card)) return match;
    }
    return undefined;
  };
}

const getIds = ({ id, remoteId, desktopMaterialId }: AiGeneratorResult) =>
  [remoteId, id, desktopMaterialId].filter((known) => known !== undefined);

/** Compares cloud ids because two cloud images with equal bytes share one copy on this device. */
function isSameImage(a: AiGeneratorResult, b: AiGeneratorResult): boolean {
  const [cloudId, otherCloudId] = [getCloudId(a), getCloudId(b)];
  return !cloudId || !otherCloudId || cloudId === otherCloudId;
}

/** Keeps values that the newer card lacks and, if there is a local copy, the displayed image. */
function mergeCard(existing: AiGeneratorResult, incoming: AiGeneratorResult): AiGeneratorResult {
  const isLocal = isLocalUrl(existing.url) || isLocalUrl(incoming.url);
  return {
    ...mergeCardFields(existing, incoming),
    id: existing.id,
    url: isLocal ? existing.url : incoming.url,
    desktopMaterialId: existing.desktopMaterialId ?? incoming.desktopMaterialId,
    remoteId: getCloudId(existing) ?? getCloudId(incoming),
  };
}

export function mergeCardFields(card: AiGeneratorResult, fields: Partial<AiGeneratorResult>): AiGeneratorResult {
  return { ...card, ...Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) };
}
