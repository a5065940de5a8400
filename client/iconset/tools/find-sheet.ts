import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { readIconSetAnswer } from '../icon-set-response';
import { importIconSetResults, listLocalIconSetSheets } from '../load-sheets';
import { type IconSetSheet, parseServiceSheet } from '../sheets';

/** Finds a sheet by the service's id, or by that of the material on this device. */
export async function findIconSetSheet(
  materialId: unknown,
  userId: string | null,
  signal: AbortSignal,
): Promise<IconSetSheet> {
  if (typeof materialId !== 'string' || !materialId) throw new Error('materialId is required');
  const local = await listLocalIconSetSheets(userId, signal);
  const existing = local.find(({ id, localId }) => id === materialId || localId === materialId);
  if (existing) return existing;
  if (!userId) throw new Error('Iconset not found');
  const response = await universalFetch(`/api/iconset/items?materialId=${encodeURIComponent(materialId)}`, {
    cache: 'no-store',
    signal,
    expectedNamespace: toUserNamespace(userId),
  });
  const sheet = parseServiceSheet((await readIconSetAnswer(response)).material);
  if (!sheet) throw new Error('Iconset not found');
  const [imported] = await importIconSetResults([sheet], userId, signal);
  if (!imported) throw new Error('Iconset was deleted');
  return imported;
}
