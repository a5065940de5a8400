import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { clearLocalMcpState, getLocalMcpStatePath } from './local-mcp-state';

it('removes the file, and never minds when there is none', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'glimbra-mcp-'));
  const path = getLocalMcpStatePath(folder);
  expect(path).toBe(join(folder, 'local-mcp-state.json'));
  writeFileSync(path, '{}');
  await clearLocalMcpState(folder);
  expect(existsSync(path)).toBe(false);
  await clearLocalMcpState(folder);
  await clearLocalMcpState(null);
  rmSync(folder, { recursive: true });
});
