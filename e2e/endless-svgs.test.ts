// An account may contain images from anywhere. SVGs that never finish rendering must not block the start, a list, the
// user or an agent.
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { OPTION_VERSIONS } from '@/client/sync/option-versions';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { type Service, startService } from '@/service';
import { TestClient } from '@/service/testing/client';
import { connectAgent } from './agent';
import { endApps, eventually, startApp } from './app';
import { startSignedIn } from './signed-in';

/**
 * The account is filled through the service's API with one good drawing and three endless ones,
 * the latter as uploads, history entries and AI icon sets, so that they turn up in several views.
 * The application syncs them once and is then restarted, so that they are already on the disk when
 * the window opens. After each step, the page has to draw a frame within six seconds, and the good
 * drawing has to appear in spite of its neighbours. Finally, an agent passes an endless drawing to
 * the tools directly and must get an error.
 */
const EMAIL = 'empty@glimbra.example';
const SVG = 'xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 20"';
const GOOD = `<svg ${SVG}><rect width="20" height="20" fill="#0a0"/></svg>`;

/** Ten masks, each of which draws the next one ten times. `write` hides the styles from a simple text search. */
function drawEndlessly(write: (name: string, mask: string) => string): string {
  const rect = (mask: number) => `<rect width="20" height="20" fill="#fff" class="m${mask}"/>`.repeat(10);
  // Mask `a9` holds ten rectangles of class `m8`, each masked by `a8`, and so on down to `a0`,
  // whose rectangles have the class `m-1`. No style exists for that class, so the chain ends
  // there. With the ten visible rectangles of class `m9`, this makes 10 * 10^10 = 10^11 rectangles
  // to draw, from a few kilobytes of text.
  const masks = Array.from({ length: 10 }, (_, id) => `<mask id="a${id}">${rect(id - 1)}</mask>`);
  const styles = Array.from({ length: 10 }, (_, id) => write(`.m${id}`, `{mask:url(#a${id})}`));
  return `<svg ${SVG}><style>@media all{${styles.join('')}}</style>${masks.join('')}${rect(9)}</svg>`;
}
/**
 * Three spellings that match the same elements: a comment between the class and the brace, a
 * `:not` that excludes classes nobody has, and a `:where` around the class.
 */
const ENDLESS = {
  'comment.svg': drawEndlessly((name, mask) => `${name}/**/${mask}`),
  'not.svg': drawEndlessly((name, mask) => `${name}:not(.x,.y)${mask}`),
  'where.svg': drawEndlessly((name, mask) => `:where(${name})${mask}`),
};
/**
 * Media types ignore case, so this is still an SVG, though a plain comparison with "image/svg+xml"
 * would miss it.
 */
const toDataUrl = (svg: string) => `data:image/SVG+xml;charset=utf-8,${encodeURIComponent(svg)}`;

let service: Service;
beforeAll(async () => {
  service = await startService();
  const client = new TestClient(service.origin);
  await client.signIn(EMAIL);
  const upload = async (name: string, svg: string, more: Readonly<Record<string, string>> = {}) => {
    const form = new FormData();
    form.append('file', new File([svg], name, { type: 'image/svg+xml' }));
    for (const [key, value] of Object.entries({ displayName: name, ...more })) form.append(key, value);
    const { status, body } = await client.post('/api/upload', form);
    // The name is part of the comparison so that a failure tells which drawing it concerns.
    expect([name, status]).toEqual([name, 200]);
    return (body.image as { readonly id: string }).id;
  };
  await upload('good.svg', GOOD);
  for (const [name, svg] of Object.entries(ENDLESS)) {
    const sourceImageId = await upload(name, svg);
    // The history entry carries the drawing twice: as the id of an uploaded image and inline as
    // its preview.
    const entry = { exportId: name, displayName: name, sourceImageId, previewImage: toDataUrl(svg), presets: ['ios'] };
    const processingOptions = createDefaultProcessingOptions();
    const options = { selectedSizes: {}, customSizes: {}, processingOptions, iconCount: 1, ...OPTION_VERSIONS };
    expect((await client.post('/api/history', { ...entry, ...options })).status).toBe(200);
    const iconSet = { version: 1, name: 'Masks', icons: ['Mask'], appearance: 'color', outputFormat: 'svg' };
    const generationMeta = JSON.stringify({ userDescription: 'Masks', iconSet });
    // Uploads the drawing again, now as the sheet of a generated icon set, so that it is also
    // offered under "Iconset".
    await upload(name, svg, { materialKind: 'ai', prompt: 'Masks', model: 'm', provider: 'p', generationMeta });
  }
});
afterAll(async () => {
  await endApps();
  await service.close();
});

/** Allows six seconds: far more than a busy machine needs, and far less than an endless SVG takes. */
async function expectResponsive(page: Page): Promise<void> {
  // The callback runs only when the page gets to its next frame, so a blocked page never answers.
  // The race turns that into a failed comparison instead of a wait until the whole test times out.
  const response = page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => resolve('here'))));
  const timeout = new Promise((resolve) => setTimeout(resolve, 6000, 'silent'));
  expect(await Promise.race([response, timeout])).toBe('here');
}

test("endless SVGs don't block the window at the start or wherever images are shown, and agents get an error", async () => {
  const { app: first, page: firstPage } = await startSignedIn(service, EMAIL);
  // Waits for the sync so that the restart below begins with the account's drawings already
  // stored.
  await eventually('the account is here', () =>
    firstPage.evaluate(async () => (await window.glimbra?.sync.getState())?.phase === 'complete'),
  );
  await expectResponsive(firstPage);
  await first.end();
  const app = startApp({ folder: first.folder, env: { GLIMBRA_API_BASE_URL: service.origin } });
  const page = await app.page();
  await expectResponsive(page);

  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
  const waitForGoodImage = (container: Locator) =>
    eventually('the good drawing is shown', () =>
      container
        .getByRole('button', { name: 'good.svg' })
        .locator('img')
        .evaluate((image: HTMLImageElement) => image.naturalWidth > 0, null, { timeout: 500 }),
    );
  const strip = page.getByRole('region', { name: 'Recent Materials' });
  await waitForGoodImage(strip);
  await press('Full Library');
  await waitForGoodImage(page.getByRole('dialog'));
  await expectResponsive(page);
  await page.keyboard.press('Escape');
  await press('Export History');
  const entry = page
    .getByRole('dialog')
    .getByRole('button', { name: /^comment.svg/ })
    .first();
  await entry.waitFor();
  await expectResponsive(page);
  // Opening the entry restores it into the editor, which puts the endless drawing to use as the
  // source image.
  await entry.click();
  await expectResponsive(page);
  await press('Iconset');
  await page
    .getByRole('button', { name: /comment.svg/ })
    .first()
    .click();
  await page.getByRole('tab', { name: /comment.svg/ }).waitFor();
  await expectResponsive(page);

  const agent = await connectAgent(app);
  const [endless = ''] = Object.values(ENDLESS);
  const source = { sourceImageUrl: toDataUrl(endless) };
  for (const tool of ['export_png', 'preview_render', 'vectorize_local']) {
    const { isError, content } = await agent.call(tool, source);
    // Each tool must end with this particular error, so neither a success nor some other failure
    // passes.
    expect([tool, isError, JSON.stringify(content)]).toEqual([tool, true, expect.stringContaining('too long to draw')]);
  }
  // The same tool must still draw a good image afterwards, so an abandoned drawing mustn't keep
  // the renderer busy.
  await agent.use('export_png', { sourceImageUrl: toDataUrl(GOOD), size: 32 });
  await expectResponsive(page);
}, 180_000);
