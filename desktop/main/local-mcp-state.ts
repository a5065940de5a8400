// The file from which agents on this machine read the URL and the access token of the local MCP server.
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
  // Written as a new file because the permissions of the old one may let other users read it.
  const tempPath = `${path}.${process.pid}.tmp`;
  await rm(tempPath, { force: true });
  await writeFile(tempPath, `${JSON.stringify(record, null, 2)}\n`, { mode: OWNER_ONLY, flag: 'wx' });
  await rename(tempPath, path);
}

/** Never rejects: a stale file only points agents to a closed port. */
export async function clearLocalMcpState(userDataPath: string | null | undefined): Promise<void> {
  if (!userDataPath) return;
  await rm(getLocalMcpStatePath(userDataPath), { force: true }).catch(() => undefined);
}

/** Synchronous version of `clearLocalMcpState`, for a process that is about to exit. */
export function clearLocalMcpStateSync(userDataPath: string | null): void {
  if (!userDataPath) return;
  try {
    rmSync(getLocalMcpStatePath(userDataPath), { force: true });
  } catch {
    // a stale file does no harm
  }
}
