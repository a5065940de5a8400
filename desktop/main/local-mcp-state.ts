// The file in which agents on this machine find the local MCP server.
import { rm } from 'node:fs/promises';
import { join } from 'node:path';

export const LOCAL_MCP_STATE_FILE = 'local-mcp-state.json';

export const getLocalMcpStatePath = (userDataPath: string): string => join(userDataPath, LOCAL_MCP_STATE_FILE);

/** Never fails: a stale file only leads agents to a port where nobody answers. */
export async function clearLocalMcpState(userDataPath: string | null | undefined): Promise<void> {
  if (!userDataPath) return;
  await rm(getLocalMcpStatePath(userDataPath), { force: true }).catch(() => undefined);
}
