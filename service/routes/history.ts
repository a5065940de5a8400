import { OK, readFields, type SignedInCall } from '../server/call';
import { notFound } from '../server/refusal';
import { type Route, signedIn } from '../server/routes';
import type { Account } from '../state/accounts';
import { toIsoTime } from '../state/clock';
import type { HistoryEntry } from '../state/history';
import { getImageUrl } from '../state/images';

export const historyRoutes: readonly Route[] = [
  signedIn('GET', '/api/history', ({ account, query }) => {
    const entries = account.history.list();
    const offset = query.clamped('offset', 0, 0);
    const page = entries.slice(offset, offset + query.clamped('limit', 50, 1, 100));
    return { generations: page.map((entry) => describeEntry(account, entry)), total: entries.length };
  }),
  signedIn('POST', '/api/history', addEntry),
  signedIn('POST', '/api/history/rename', renameEntry),
  signedIn('DELETE', '/api/history', ({ account, query }) => {
    if (!account.history.remove(query.text('id'))) throw notFound('There is no such entry.');
    return OK;
  }),
  signedIn('GET', '/api/subscription/grace-period', () => ({ isActive: false })),
];

function addEntry(call: SignedInCall) {
  const fields = readFields(call);
  const { id, createdAt } = call.account.history.add({
    exportId: fields.text('exportId'),
    displayName: fields.text('displayName'),
    sourceImageId: fields.optionalText('sourceImageId') ?? null,
    aiGeneratedImageId: fields.optionalText('aiGeneratedImageId') ?? null,
    content: {
      previewImage: fields.optionalText('previewImage') ?? null,
      presets: fields.texts('presets'),
      selectedSizes: fields.record('selectedSizes'),
      customSizes: fields.record('customSizes'),
      processingOptions: fields.record('processingOptions'),
      iconCount: fields.clamped('iconCount', 0, 0),
      processingOptionsVersion: fields.text('processingOptionsVersion'),
      exportOptionsVersion: fields.text('exportOptionsVersion'),
    },
  });
  return { generation: { id, createdAt: toIsoTime(createdAt) } };
}

function renameEntry(call: SignedInCall) {
  const fields = readFields(call);
  const entry = call.account.history.find(fields.text('historyId'));
  if (!entry) throw notFound('There is no such entry.');
  entry.displayName = fields.text('displayName').trim();
  return { displayName: entry.displayName };
}

function describeEntry({ images }: Account, { content, createdAt, ...entry }: HistoryEntry) {
  const source = images.get(entry.sourceImageId ?? '');
  const ai = images.get(entry.aiGeneratedImageId ?? '');
  return {
    ...entry,
    createdAt: toIsoTime(createdAt),
    ...content,
    ...(source && source.kind !== 'ai' && { sourceImage: pick(source, { filename: source.filename }) }),
    ...(ai?.kind === 'ai' && { aiImage: pick(ai, { prompt: ai.prompt }) }),
  };
}

const pick = <Own>(image: Parameters<typeof getImageUrl>[0] & { displayName: string | null }, own: Own) => ({
  id: image.id,
  imageUrl: getImageUrl(image),
  displayName: image.displayName,
  ...own,
});
