import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import {
  clearLocalMcpState,
  clearLocalMcpStateSync,
  getLocalMcpStatePath,
  writeLocalMcpState,
} from './local-mcp-state';

let folder = '';

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'glimbra-mcp-'));
});

afterEach(() => rmSync(folder, { recursive: true }));

it('is readable only by its owner, even if the file that it replaces was not', async () => {
  const path = getLocalMcpStatePath(folder);
  writeFileSync(path, 'old', { mode: 0o644 });
  const state = {
    endpoint: 'http://127.0.0.1:1/mcp',
    token: 'secret',
    appVersion: '1.0.0',
    appBuildNumber: null,
    pid: 1,
    platform: 'linux' as const,
  };
  await writeLocalMcpState(folder, state);
  expect(statSync(path).mode & 0o777).toBe(0o600);
  const text = readFileSync(path, 'utf8');
  expect(text).toMatch(/^\{\n {2}"endpoint": .*"updatedAt": "\d{4}-\d\d-\d\dT[\d:.]+Z"\n\}\n$/s);
  expect(JSON.parse(text)).toMatchObject(state);
});

it.each([clearLocalMcpState, clearLocalMcpStateSync])(
  'removes the file, and does nothing when there is none',
  async (clear) => {
    const path = getLocalMcpStatePath(folder);
    expect(path).toBe(join(folder, 'local-mcp-state.json'));
    writeFileSync(path, '{}');
    await clear(folder);
    expect(existsSync(path)).toBe(false);
    await clear(folder);
    await clear(null);
  },
);
