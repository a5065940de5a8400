import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { groupIconSetSheets, type IconSetSheet } from '@/client/iconset/sheets';
import { paintImage } from '@/lib/testing/test-images';
import { IconSetLibraryThumbnail } from './IconSetLibraryThumbnail';

const photo = paintImage(40, 40, (context) => context.fillRect(0, 0, 40, 40));
const svgUrl = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><circle r="4"/></svg>')}`;

test.each([
  ['image elements can load directly', photo],
  ['page code has to load', svgUrl],
])('shows icons from a sheet that %s', async (_, url) => {
  const iconSet = { version: 1, name: 'Kit', icons: ['Tent'], appearance: 'color' } as const;
  const generationMeta = { userDescription: '', usage: null, subUsage: null, styles: [], iconSet };
  const sheet: IconSetSheet = { id: 'sheet', url, createdAt: '2026-01-01T00:00:00.000Z', generationMeta };
  const sets = groupIconSetSheets([sheet]);
  await render(sets.map((set) => <IconSetLibraryThumbnail key={set.id} set={set} />));
  const images = () => [...page.getByRole('presentation', { includeHidden: true }).elements()];
  await vi.waitFor(() =>
    expect(images().map((image) => image instanceof HTMLImageElement && image.naturalWidth > 0)).toEqual([true]),
  );
});
