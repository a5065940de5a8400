/** Cards of finished images, and how the panel's list takes in what was read anew. */

import type { DesktopMaterial } from '@/desktop/shared/materials';
import { isLocalAddress, isLocalImageId } from '@/lib/materials/material-address';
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

/** With a copy on this device, that is shown: it is there at once, and without a connection. */
export function resultCardFromCloud(record: AiResultRecord, copy: DesktopMaterial | null): AiGeneratorResult {
  const { id, url, generationMeta, editSetId, iterationIdx, jobId } = record;
  const card = { id, url, remoteId: id, generationMeta, editSetId, iterationIdx, jobId };
  return copy ? overlay(resultCardFromMaterial(copy), { ...card, url: copy.assetUrl }) : card;
}

/**
 * The list after its beginning was read anew. Cards of that part which aren't there any more go, except for those that
 * only this device has or that came since it was asked for (`known` are the older ones): they keep their neighbours. All
 * behind that part stay, so that nobody loses their place.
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
  const followers = new Map<AiGeneratorResult | undefined, AiGeneratorResult[]>();
  let neighbour: AiGeneratorResult | undefined;
  for (const [index, card] of existing.entries()) {
    if (found.has(card)) neighbour = card;
    else if (!isImageCard(card)) continue;
    else if (index > end && (end >= 0 || known.has(card))) rest.push(card);
    else if (!known.has(card) || !getCloudId(card))
      followers.set(neighbour, [...(followers.get(neighbour) ?? []), card]);
  }
  return [
    ...(followers.get(undefined) ?? []),
    ...merged.flatMap(({ match, card }) => [card, ...((match && followers.get(match)) ?? [])]),
    ...rest,
  ];
}

/** The images of one job are finished in any order. They stay where they were shown: somebody may just click one. */
function keepJobsInOrder(cards: Cards, findPlace: (card: AiGeneratorResult) => number): Cards {
  const ofJobs = new Map<string, AiGeneratorResult[]>();
  for (const card of cards) if (card.jobId) ofJobs.set(card.jobId, [...(ofJobs.get(card.jobId) ?? []), card]);
  for (const images of ofJobs.values()) images.sort((one, other) => findPlace(one) - findPlace(other));
  return cards.map((card) => (card.jobId && ofJobs.get(card.jobId)?.shift()) || card);
}

export function selectNewCards(existing: Cards, incoming: Cards): Cards {
  const find = createFinder(existing);
  return incoming.filter((card) => !find(card));
}

export function hasId({ id, desktopMaterialId, remoteId }: AiGeneratorResult, wanted: string): boolean {
  return id === wanted || desktopMaterialId === wanted || remoteId === wanted;
}

/** Gives the way to the card of the same image. */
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

/** Two images of the cloud with equal bytes share their copy on this device. */
function isSameImage(one: AiGeneratorResult, other: AiGeneratorResult): boolean {
  const [cloudId, otherCloudId] = [getCloudId(one), getCloudId(other)];
  return !cloudId || !otherCloudId || cloudId === otherCloudId;
}

/** The picture that is shown stays, and so does what the newer card doesn't know. */
function mergeCard(existing: AiGeneratorResult, incoming: AiGeneratorResult): AiGeneratorResult {
  const isLocal = isLocalAddress(existing.url) || isLocalAddress(incoming.url);
  return {
    ...overlay(existing, incoming),
    id: existing.id,
    url: isLocal ? existing.url : incoming.url,
    desktopMaterialId: existing.desktopMaterialId ?? incoming.desktopMaterialId,
    remoteId: getCloudId(existing) ?? getCloudId(incoming),
  };
}

export function overlay(card: AiGeneratorResult, fields: Partial<AiGeneratorResult>): AiGeneratorResult {
  return { ...card, ...Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) };
}
