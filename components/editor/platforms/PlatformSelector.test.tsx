import { useState } from 'react';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { getAllPresets } from '@/lib/generator/presets';
import {
  getPlatformDisplayName,
  PLATFORM_DISPLAY_NAMES,
  PLATFORM_ICON_NAMES,
  PLATFORM_ORDER,
} from '@/lib/generator/presets/platform-names';
import { PlatformSelector } from './PlatformSelector';

const presets = getAllPresets();

/** A sidebar just tall enough for the header and two rows of cards. */
function Sidebar({ chosen }: { chosen: readonly string[] }) {
  const [selected, setSelected] = useState(chosen);
  const toggle = (name: string) =>
    setSelected((names) => (names.includes(name) ? names.filter((item) => item !== name) : [...names, name]));
  return (
    <div data-testid="sidebar" style={{ width: 320, height: 180, overflowY: 'auto' }}>
      <PlatformSelector presets={presets} selectedPresets={selected} onTogglePreset={toggle} />
      <button type="button" onClick={() => setSelected((names) => [...names, 'taro', 'web'])}>
        Restore
      </button>
    </div>
  );
}

const showSidebar = async (chosen: readonly string[]) => {
  const screen = await render(<Sidebar chosen={chosen} />, { wrapper: TestLanguage });
  const sidebar = screen.getByTestId('sidebar').element();
  const find = (name: string) => sidebar.querySelector<HTMLElement>(`[data-preset="${name}"]`);
  const isShown = (name: string) => {
    const [card, area] = [find(name)?.getBoundingClientRect(), sidebar.getBoundingClientRect()];
    return card !== undefined && card.top >= area.top + 47.5 && card.bottom <= area.bottom + 0.5;
  };
  return { screen, sidebar, find, isShown };
};

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

test('has a name and an icon for every platform of the catalogue', () => {
  const names = presets.map(({ name }) => name).sort();
  for (const known of [PLATFORM_ORDER, Object.keys(PLATFORM_DISPLAY_NAMES), Object.keys(PLATFORM_ICON_NAMES)]) {
    expect([...known].sort()).toEqual(names);
  }
});

test.each([
  ['java', undefined, 'Java Packaging'],
  ['chrome-extension', { chromeExtension: 'Chrome拡張' }, 'Chrome拡張'],
  ['chrome-extension', { chromeExtension: '' }, 'Chrome Extension'],
  ['toString', undefined, 'toString'],
])('names the platform %s, given the texts %j, “%s”', (id, texts, name) => {
  expect(getPlatformDisplayName(id, texts)).toBe(name);
});

test('shows every platform with its sizes, and toggles by a click anywhere on the card', async () => {
  const { screen, find } = await showSidebar(['ios']);
  expect([find('ios')?.textContent, find('expo')?.textContent]).toEqual(['iOS15 sizes', 'Expo4 assets']);
  expect(find('ios')?.ariaPressed).toBe('true');
  await expect.element(screen.getByText('1', { exact: true })).toBeVisible();
  find('ios')?.click();
  await expect.element(screen.getByText('1', { exact: true })).not.toBeInTheDocument();
  expect(find('ios')?.ariaPressed).toBe('false');
  await screen.getByText('iOS').dblClick();
  expect(find('ios')?.ariaPressed).toBe('true');
});

test('scrolls a newly chosen platform into view below the header, unless it is already visible', async () => {
  const { screen, sidebar, find, isShown } = await showSidebar(['godot', 'web']);
  expect(isShown('godot')).toBe(false);
  await expect.poll(() => isShown('godot')).toBe(true);

  // Half of the first row is hidden under the header.
  sidebar.scrollTo(0, 24);
  find('pwa')?.click();
  await expect.poll(() => isShown('pwa')).toBe(true);

  sidebar.scrollTo(0, 0);
  find('godot')?.click();
  await wait(400);
  expect(sidebar.scrollTop).toBe(0);

  await screen.getByText('Restore').click();
  sidebar.scrollTo(0, 0);
  find('miniprogram')?.click();
  await expect.poll(() => isShown('miniprogram')).toBe(true);
});
