/*
 * Renders the panel in a browser and checks the formats it offers, the conditions that disable the
 * export and the choice of densities. The callbacks are spies that feed nothing back, so the props
 * keep their values after a click.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { IconSetExportPanel, type IconSetExportPanelProps } from './IconSetExportPanel';

/**
 * Merges the given props over a valid default of four still icons, and returns them so that a test
 * can inspect the spies.
 */
async function open(given: Partial<IconSetExportPanelProps>) {
  const props = {
    monochrome: true,
    count: 4,
    format: 'png',
    size: '24',
    scales: [1, 2, 3],
    busy: null,
    progress: 0,
    progressTotal: 0,
    onFormatChange: vi.fn(),
    onAnimatedFormatChange: vi.fn(),
    onSizeChange: vi.fn(),
    onScalesChange: vi.fn(),
    onExport: vi.fn(),
    ...given,
  } satisfies IconSetExportPanelProps;
  await render(<IconSetExportPanel {...props} />, { wrapper: TestLanguage });
  return props;
}

async function listFormats(): Promise<string[]> {
  await page.getByRole('combobox', { name: 'Export format' }).click();
  // elements() reads the page at once without retrying, so the list has to be open first.
  await expect.element(page.getByRole('listbox')).toBeVisible();
  return page
    .getByRole('option')
    .elements()
    .map((option) => `${option.textContent}${option.hasAttribute('data-disabled') ? ' (off)' : ''}`);
}

const always = ['PNG + APNG', 'WebP', 'AVIF'];
const still = ['SVG + PNG + sprite', 'PNG sprite', 'SVG sprite'];
/**
 * One animated icon leaves the sprites listed but disabled, while the icon font disappears from
 * the list.
 */
const moving = ['SVG + PNG + sprite', 'PNG sprite (off)', 'SVG sprite (off)'];

// The default count is 4, so animatedCount 4 means that all icons are animated, and only then is
// APNG offered. With 1 of 4 it is missing.
test.each<[string, Partial<IconSetExportPanelProps>, string[]]>([
  ['icons in a single colour', {}, [...always, ...still, 'Iconfont + SVG + PNG']],
  ['icons in many colours', { monochrome: false }, [...always, ...still]],
  ['a selection with some animated icons', { animatedCount: 1 }, [...always, ...moving]],
  ['a selection of animated icons only', { animatedCount: 4 }, [...always, 'APNG (animated icons only)', ...moving]],
])('offers the formats that suit %s', async (_, given, formats) => {
  await open(given);
  expect(await listFormats()).toEqual(formats);
});

test('an invalid size shows the valid range and disables the export', async () => {
  // 12 is below the minimum of 16. The list of pixel sizes disappears too, as it is shown only for
  // choices that can be exported.
  await open({ size: '12' });
  const size = page.getByRole('spinbutton', { name: 'Base size' });
  await expect.element(size).toHaveAccessibleDescription('Enter a whole number from 16 to 1024 px.');
  await expect.element(page.getByRole('button', { name: 'Download ZIP' })).toBeDisabled();
  await expect.element(page.getByText('PNG variants')).not.toBeInTheDocument();
});

test('at least one density stays selected', async () => {
  // Clicking 2x would empty the selection, so the panel does not report the change.
  const { onScalesChange } = await open({ scales: [2] });
  await page.getByRole('button', { name: '2x' }).click();
  expect(onScalesChange).not.toHaveBeenCalled();
  // The selection is still [2] here, so adding 1x must report both densities in ascending order.
  await page.getByRole('button', { name: '1x' }).click();
  expect(onScalesChange).toHaveBeenCalledWith([1, 2]);
});

test('a format that the selected icons rule out stays displayed until another is chosen', async () => {
  // The font is no longer among the options, so its name is displayed as the placeholder of a
  // select without a value.
  await open({ format: 'font', animatedCount: 1 });
  await expect.element(page.getByRole('combobox', { name: 'Export format' })).toHaveTextContent('Iconfont + SVG + PNG');
  await expect.element(page.getByRole('button', { name: 'Download ZIP' })).toBeDisabled();
});
