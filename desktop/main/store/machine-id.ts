// The id that the operating system gave this machine.
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';

const TOOL_OPTIONS = { encoding: 'utf8', timeout: 3000, windowsHide: true, stdio: 'pipe' } as const;
const MACHINE_ID_FILES = ['/etc/machine-id', '/var/lib/dbus/machine-id'];

let cachedId: string | null | undefined;

/** Reads the id only once per run, even when that fails. */
export function getStableMachineId(): string | null {
  if (cachedId === undefined) cachedId = readMachineId(process.platform);
  return cachedId;
}

export function readMachineId(platform: NodeJS.Platform): string | null {
  try {
    if (platform === 'win32') return readWindowsMachineGuid();
    if (platform === 'darwin') return readMacPlatformUuid();
  } catch {
    return null;
  }
  for (const file of MACHINE_ID_FILES) {
    const id = readIfPossible(file).trim();
    if (id) return id;
  }
  return null;
}

function readWindowsMachineGuid(): string | null {
  const query = ['query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid'];
  const output = execFileSync('reg', query, TOOL_OPTIONS);
  return /MachineGuid\s+REG_SZ\s+([0-9a-f-]+)/i.exec(output)?.[1] ?? null;
}

function readMacPlatformUuid(): string | null {
  const output = execFileSync('ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'], TOOL_OPTIONS);
  return /"IOPlatformUUID"\s*=\s*"([^"]+)"/.exec(output)?.[1] ?? null;
}

function readIfPossible(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
