import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { getStableMachineId, readMachineId } from './machine-id';

afterEach(() => vi.unstubAllEnvs());

const ID = '0f1e2d3c-4b5a-6978-8796-a5b4c3d2e1f0';

/** Replaces the system's tool with a script that prints `output` only when called with `expectedArgs`. */
function withTool(name: string, expectedArgs: string, output: string, read: () => string | null): string | null {
  const folder = mkdtempSync(join(tmpdir(), 'glimbra-tool-'));
  writeFileSync(join(folder, name), `#!/bin/sh\n[ "$*" = '${expectedArgs}' ] && printf '%s\\n' '${output}'\n`, {
    mode: 0o700,
  });
  vi.stubEnv('PATH', folder);
  try {
    return read();
  } finally {
    rmSync(folder, { recursive: true });
  }
}

const REG = 'query HKLM\\SOFTWARE\\Microsoft\\Cryptography /v MachineGuid';
const IOREG = '-rd1 -c IOPlatformExpertDevice';

it.each([
  ['win32', 'reg', REG, `HKEY_LOCAL_MACHINE\\...\n    MachineGuid    REG_SZ    ${ID}`, ID],
  ['win32', 'reg', REG, 'ERROR: not found', null],
  ['darwin', 'ioreg', IOREG, `{\n  "IOPlatformUUID" = "${ID}"\n}`, ID],
  ['darwin', 'ioreg', 'another question', ID, null],
] as const)('reads the machine id on %s with the tool %s: $4', (platform, tool, expectedArgs, output, id) => {
  expect(withTool(tool, expectedArgs, output, () => readMachineId(platform))).toBe(id);
});

it.runIf(process.platform === 'linux')('reads the id file of the system, or else that of D-Bus', () => {
  const read = (file: string) => {
    try {
      return readFileSync(file, 'utf8').trim();
    } catch {
      return '';
    }
  };
  expect(getStableMachineId()).toBe(read('/etc/machine-id') || read('/var/lib/dbus/machine-id') || null);
});
