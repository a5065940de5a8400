// Connects to the application as an agent on this machine does: with the discovery file.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { McpToolResult } from '@/desktop/shared/mcp';
import { type App, eventually } from './app';

export interface Agent {
  readonly client: Client;
  readonly token: string;
  call(tool: string, args?: Readonly<Record<string, unknown>>): Promise<McpToolResult>;
  /** Resolves to the data in the response. Rejects when the tool fails. */
  use<Data = Record<string, unknown>>(tool: string, args?: Readonly<Record<string, unknown>>): Promise<Data>;
}

export async function connectAgent(
  { folder }: App,
  onResult: (tool: string, result: McpToolResult) => void = () => {},
): Promise<Agent> {
  const { endpoint, token } = await eventually('the tools are there', () =>
    JSON.parse(readFileSync(join(folder, 'local-mcp-state.json'), 'utf8')),
  );
  const client = new Client({ name: 'agent', version: '1' });
  const requestInit = { headers: { Authorization: `Bearer ${token}` } };
  await client.connect(new StreamableHTTPClientTransport(new URL(endpoint), { requestInit }));
  const call: Agent['call'] = async (tool, args = {}) => {
    const request = { name: `glimbra_${tool}`, arguments: args };
    const result = (await client.callTool(request, undefined, { timeout: 130_000 })) as unknown as McpToolResult;
    onResult(tool, result);
    return result;
  };
  return {
    client,
    token,
    call,
    async use<Data>(tool: string, args?: Readonly<Record<string, unknown>>) {
      const { isError, content, structuredContent } = await call(tool, args);
      if (isError) throw new Error(`${tool} failed: ${JSON.stringify(content)}`);
      return structuredContent as Data;
    },
  };
}
