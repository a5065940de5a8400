import { afterEach, expect, it, vi } from 'vitest';
import type { MenuItem } from '@/desktop/shell/types';
import { createTestHost, endTestHosts, startTestHost } from '../../testing/test-host';
import { startServices } from '../start';
import { ensureDesktopTray } from './ensure-tray';

afterEach(async () => {
  vi.unstubAllEnvs();
  await endTestHosts();
});

const describe = (menu: readonly MenuItem[] = []) =>
  menu.map((item) => {
    if (!('label' in item) || 'submenu' in item) return '-';
    return item.enabled === false ? `(${item.label})` : item.label;
  });

const click = (menu: readonly MenuItem[] = [], label: string) => {
  const item = menu.find((entry) => 'label' in entry && entry.label === label);
  if (item && 'click' in item) item.click?.();
};

it('offers the actions that are possible', async () => {
  const { host, shell, window } = await createTestHost();
  const [tray] = shell.trays;
  expect(describe(tray?.menu).join(', ')).toBe(
    '(Glimbra), -, Open Glimbra, (Hide Window), -, ' +
      '(Local MCP: Starting), (Copy MCP Endpoint), (Copy MCP Token), -, Exit Glimbra',
  );

  await startServices(host);
  host.localMcpEndpoint = 'http://127.0.0.1:1/mcp';
  tray?.emit('click');
  expect(tray?.menuPopUps).toBe(1);
  expect(describe(tray?.menu).join(', ')).toBe(
    '(Glimbra), -, Focus Glimbra, Hide Window, -, ' +
      '(Local MCP: Running), Copy MCP Endpoint, Copy MCP Token, -, Exit Glimbra',
  );
  click(tray?.menu, 'Copy MCP Endpoint');
  expect(shell.clipboardText).toBe('http://127.0.0.1:1/mcp');
  click(tray?.menu, 'Copy MCP Token');
  expect(host.store?.validateLocalMcpToken(shell.clipboardText)).toBe(true);
  click(tray?.menu, 'Hide Window');
  expect(window().isVisible).toBe(false);
  click(tray?.menu, 'Exit Glimbra');
  await vi.waitFor(() => expect(shell.exitCodes).toEqual([0]));
  expect(tray?.isDestroyed).toBe(true);
});

it('opens the window when clicked on Windows, and its menu elsewhere', async () => {
  const { shell, window } = await startTestHost({ platform: 'win32' });
  window().close();
  shell.trays[0]?.emit('click');
  expect(shell.trays[0]?.menuPopUps).toBe(0);
  await vi.waitFor(() => expect(window().isVisible).toBe(true));
  shell.trays[0]?.emit('right-click');
  expect(shell.trays[0]?.menuPopUps).toBe(1);
});

it.each([
  ['darwin', 18, true],
  ['linux', 16, false],
] as const)('has an icon for %s', async (platform, side, isTemplate) => {
  const { shell } = await createTestHost({ platform });
  const image = shell.trays[0]?.options.image;
  expect(image?.size).toEqual({ width: side, height: side });
  expect(image?.isTemplate).toBe(isTemplate);
});

it("isn't created where it is switched off", async () => {
  vi.stubEnv('GLIMBRA_DESKTOP_DISABLE_TRAY', '1');
  const { host, shell } = await startTestHost();
  expect(await ensureDesktopTray(host)).toBeNull();
  expect(shell.trays).toHaveLength(0);
});

it('is created only once, even by simultaneous calls', async () => {
  const { host, shell } = await createTestHost({ hasTray: false });
  shell.hasTray = true;
  await Promise.all([ensureDesktopTray(host), ensureDesktopTray(host)]);
  expect(shell.trays).toHaveLength(1);
});

it("doesn't keep the host running once its panel is gone", async () => {
  const { host, shell, window } = await startTestHost();
  shell.trays[0]?.emit('gone');
  expect([host.desktopTray, shell.trays[0]?.isDestroyed]).toEqual([null, true]);
  window().close();
  await vi.waitFor(() => expect(shell.exitCodes).toEqual([0]));
});
