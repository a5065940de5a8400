import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { IconSetSheet } from '@/client/iconset/sheets';
import { executeIconSetTool } from '@/client/iconset/tools/execute-icon-set-tool';
import type { IconSetGeneration } from '@/client/iconset/use-icon-set-generation-runner';
import type { SetPreviewProps } from '@/components/iconset/preview/SetPreview';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import type { IconSetCell } from '@/lib/icon-set/crops';
import { AgentIconSetPanel } from './AgentIconSetPanel';

const sheet = vi.hoisted(() => ({ id: 's', url: '', generationMeta: { iconSet: { icons: ['star'] } } }));
vi.mock('./use-agent-icon-sets', () => ({
  useAgentIconSets: () => ({
    tabs: [],
    selected: sheet,
    sheets: [sheet as unknown as IconSetSheet],
    spec: sheet.generationMeta.iconSet,
    error: null,
    setActionError: () => {},
  }),
}));
vi.mock('@/components/iconset/preview/SetPreview', () => ({
  SetPreview: ({ onRegenerate }: SetPreviewProps) => (
    <button
      type="button"
      onClick={() => onRegenerate?.({ name: 'star', sourceId: 's', sourceIndex: 0 } as IconSetCell)}
    >
      New star
    </button>
  ),
}));
vi.mock('@/client/iconset/tools/execute-icon-set-tool', () => ({ executeIconSetTool: vi.fn() }));

test('an icon is ordered with the same id until the order succeeds, even if the panel is closed between attempts', async () => {
  const outcomes = [new Error('No connection'), null, null];
  const ids: unknown[] = [];
  vi.mocked(executeIconSetTool).mockImplementation(async (_, args) => {
    if (args.action !== 'generate') return { totalCredits: 225 };
    ids.push(args.requestId);
    const failure = outcomes.shift();
    if (failure) throw failure;
    return {};
  });
  const generation = { plan: null, running: false, error: null } as IconSetGeneration;
  for (const count of [1, 2, 3]) {
    const panel = await render(<AgentIconSetPanel userId="ann" generation={generation} active />, {
      wrapper: TestLanguage,
    });
    await panel.getByRole('button', { name: 'New star' }).click();
    await page.getByRole('alertdialog').getByRole('button').last().click();
    await expect.poll(() => ids.length).toBe(count);
    if (count > 1) await expect.poll(() => page.getByRole('alertdialog').query()).toBeNull();
    await panel.unmount();
  }
  expect(ids[1]).toBe(ids[0]);
  expect(ids[2]).not.toBe(ids[0]);
});

test('screen readers hear when a set is complete, even if the panel is hidden, but not after a pause or failure', async () => {
  const plan = { spec: { name: 'Weather', icons: ['sun'] }, offset: 0 };
  const show = (generation: object) => (
    <div hidden>
      <AgentIconSetPanel
        userId="ann"
        generation={{ error: null, ...generation } as IconSetGeneration}
        active={false}
        stripTarget={document.body}
      />
    </div>
  );
  const view = await render(show({ plan, running: false }), { wrapper: TestLanguage });
  const status = page.getByRole('status');
  await view.rerender(show({ plan, running: true }));
  await expect.element(status).toHaveTextContent('Generating...');
  await view.rerender(show({ plan, running: false }));
  await expect.element(status).toHaveTextContent(/^$/);
  await view.rerender(show({ plan, running: true }));
  await view.rerender(show({ plan: null, running: false }));
  await expect.element(status).toHaveTextContent('Generation complete');
  await view.rerender(show({ plan: null, running: true }));
  await view.rerender(show({ plan: null, running: false, error: 'Unreadable reference' }));
  await expect.element(status).toHaveTextContent(/^$/);
});
