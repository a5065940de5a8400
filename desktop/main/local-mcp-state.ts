// The file in which agents on this machine find the local MCP server, and the token that lets them in.
import { rmSync } from 'node:fs';
import { rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

export interface LocalMcpState {
  readonly endpoint: string;
  readonly token: string;
  readonly appVersion: string;
  readonly appBuildNumber: string | null;
  readonly pid: number;
  readonly platform: NodeJS.Platform;
}

export const LOCAL_MCP_STATE_FILE = 'local-mcp-state.json';

const OWNER_ONLY = 0o600;

export const getLocalMcpStatePath = (userDataPath: string): string => join(userDataPath, LOCAL_MCP_STATE_FILE);

export async function writeLocalMcpState(userDataPath: string, state: LocalMcpState): Promise<void> {
  const path = getLocalMcpStatePath(userDataPath);
  const record = { ...state, updatedAt: new Date().toISOString() };
  // A new file in the place of the old one: that one may be readable by others.
  const draft = `${path}.${process.pid}.tmp`;
  await rm(draft, { force: true });
  await writeFile(draft, `${JSON.stringify(record, null, 2)}\n`, { mode: OWNER_ONLY, flag: 'wx' });
  await rename(draft, path);
}

/** Never fails: a stale file only leads agents to a port where nobody answers. */
export async function clearLocalMcpState(userDataPath: string | null | undefined): Promise<void> {
  if (!userDataPath) return;
  await rm(getLocalMcpStatePath(userDataPath), { force: true }).catch(() => undefined);
}

/** The same at once, for a process that is about to end. */
export function clearLocalMcpStateNow(userDataPath: string | null): void {
  if (!userDataPath) return;
  try {
    rmSync(getLocalMcpStatePath(userDataPath), { force: true });
  } catch {
    // as above
  }
}
