import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { findCircularImports, findForbiddenImports } from './import-rules';

const root = resolve(import.meta.dirname, '..');

const sources = execFileSync('git', ['ls-files', '--cached', '--others', '--exclude-standard'], { cwd: root })
  .toString()
  .split('\n')
  .filter((file) => /\.(ts|tsx|mts)$/.test(file));

test('each folder imports only from those that it may import', () => {
  expect(sources.length).toBeGreaterThan(500);
  expect(sources.flatMap((file) => findForbiddenImports(root, file))).toEqual([]);
});

test('there are no circular imports, not even of types', () => {
  expect(findCircularImports(root, sources)).toEqual([]);

  const folder = mkdtempSync(join(tmpdir(), 'glimbra-circle-'));
  writeFileSync(join(folder, 'frame.ts'), "import type { Picture } from './picture';");
  writeFileSync(join(folder, 'picture.ts'), "export { hang } from './nail';");
  writeFileSync(join(folder, 'nail.ts'), "const frame = await import('./frame');");
  const found = findCircularImports(folder, ['nail.ts', 'frame.ts', 'picture.ts']);
  rmSync(folder, { recursive: true });
  expect(found).toEqual(['nail.ts → frame.ts → picture.ts → nail.ts']);
});

test.each<[string, string, boolean]>([
  ['components/ui/Button.tsx', "import { UserMenu } from '../account/UserMenu';", false],
  ['components/editor/screen/Welcome.tsx', "export { UserMenu } from '../../account/UserMenu';", false],
  ['components/editor/screen/Welcome.tsx', "import { UserMenu } from '@/components/account';", true],
  ['desktop/shell/engine/engine.ts', "import { settings } from '../../main/settings';", false],
  ['lib/utils/cn.ts', "import { useUIStore } from '@/stores/ui';", false],
  ['lib/utils/cn.ts', "const { useUIStore } = await import('../../stores/ui');", false],
  ['lib/utils/cn.ts', "import type { DesktopMaterial } from '@/desktop/shared/materials';", true],
  ['lib/utils/cn.ts', "import { DESKTOP_CHANNELS } from '@/desktop/shared/channels';", false],
  ['stores/ui.ts', "import { isCloudSyncAllowed } from '@/lib/preferences/privacy-flags';", false],
  ['client/sync/option-versions.ts', "import { isCloudSyncAllowed } from '@/lib/preferences/privacy-flags';", true],
  ['widgets/clock.ts', "import { cn } from '../lib/utils/cn';", false],
  ['widgets/clock.ts', "import { useState } from 'react';", true],
])('whether %s may contain "%s": %s', (file, text, isAllowed) => {
  expect(findForbiddenImports(root, file, text)).toHaveLength(isAllowed ? 0 : 1);
});
