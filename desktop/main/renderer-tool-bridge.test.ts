import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { McpToolCallMessage, McpToolResult } from '@/desktop/shared/mcp';
import { FakeShell, type FakeWindow } from '@/desktop/shell/testing/fake-shell';
import type { ShellWindow } from '@/desktop/shell/types';
import { RendererToolBridge } from './renderer-tool-bridge';

const RESULT: McpToolResult = { content: [{ type: 'text', text: 'done' }] };

let shell: FakeShell;
let window: FakeWindow;
let tools: RendererToolBridge;
let activity: string[];

function createTools(getMainWindow: () => ShellWindow | null) {
  return new RendererToolBridge(getMainWindow, {
    onToolActivityStart: () => activity.push('start'),
    onToolActivityEnd: () => activity.push('end'),
  });
}

beforeEach(() => {
  vi.useFakeTimers();
  activity = [];
  shell = new FakeShell();
  window = shell.createWindow({ title: 'Glimbra', width: 1, height: 1, profile: 'main' });
  tools = createTools(() => window);
});
afterEach(() => {
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

/** The tool calls that the page has received. */
const calls = () => window.page.sent.map(({ payload }) => payload as McpToolCallMessage);

const failure = (text: string, error: string, message: string) => ({
  isError: true,
  content: [{ type: 'text', text }],
  structuredContent: { error, message },
});

test('sends calls once the page is ready, and returns its results', async () => {
  const results = Promise.all([tools.callTool('crop', { x: 1 }), tools.callTool('trace', {})]);
  await vi.advanceTimersByTimeAsync(59_000);
  expect(calls()).toEqual([]);
  tools.markRendererReady(window);
  await vi.advanceTimersByTimeAsync(0);
  const [crop, trace] = calls();
  expect(crop).toEqual({ id: expect.stringMatching(/^mcp_\d+_[a-z0-9]+$/), name: 'crop', arguments: { x: 1 } });
  tools.handleResult({ id: 'mcp_1_unknown', result: RESULT }, window.page.id);
  tools.handleResult({ id: crop?.id ?? '', result: { content: [] } }, -1); // another page
  tools.handleResult({ id: trace?.id ?? '', result: { content: [] } }, window.page.id);
  tools.handleResult({ id: crop?.id ?? '', result: RESULT }, window.page.id);
  tools.handleResult({ id: crop?.id ?? '', result: { content: [] } }, window.page.id);
  expect(await results).toEqual([RESULT, { content: [] }]);
  expect(activity).toEqual(['start', 'start', 'end', 'end']);
});

test('waits for the page again after a reload', async () => {
  tools.markRendererReady(window);
  tools.markRendererNotReadyById(window.page.id);
  const result = tools.callTool('crop', {});
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await result).toEqual(
    failure(
      'Desktop MCP renderer was not ready for tool: crop',
      'renderer_not_ready',
      'Glimbra could not prepare the hidden editor renderer needed for this MCP tool.',
    ),
  );
});

test('fails a call when the page does not respond', async () => {
  tools.markRendererReady(window);
  const result = expect(tools.callTool('crop', {})).rejects.toThrow('Desktop MCP renderer tool timed out: crop');
  await vi.advanceTimersByTimeAsync(60_000);
  await result;
  tools.handleResult({ id: calls()[0]?.id ?? '', result: RESULT }, window.page.id);
  expect(activity).toEqual(['start', 'end']);
});

test('fails a call at once when its page crashes, and lets the next call wait for the new page', async () => {
  tools.markRendererReady(window);
  const result = tools.callTool('crop', {});
  await vi.advanceTimersByTimeAsync(0);
  tools.markRendererCrashedById(window.page.id);
  expect(await result).toMatchObject({ structuredContent: { error: 'renderer_unavailable' } });
  const next = tools.callTool('crop', {});
  tools.markRendererReady(window);
  await vi.advanceTimersByTimeAsync(0);
  tools.handleResult({ id: calls()[1]?.id ?? '', result: RESULT }, window.page.id);
  expect(await next).toEqual(RESULT);
});

test.each<[string, () => void]>([
  ['has closed', () => window.destroy()],
  [
    'the host reports as unavailable',
    () =>
      tools.markRendererUnavailableById(
        window.page.id,
        'The Desktop editor window closed before its renderer was ready.',
      ),
  ],
])('stops waiting for a window that %s', async (_, end) => {
  const result = tools.callTool('crop', {});
  await vi.advanceTimersByTimeAsync(0);
  end();
  expect(await result).toMatchObject({
    content: [{ text: 'The Desktop editor window closed before its renderer was ready.' }],
    structuredContent: { error: 'renderer_not_ready' },
  });
});

test('reports a missing or closed window', async () => {
  const none = failure(
    'The Desktop editor window is not available.',
    'renderer_unavailable',
    'Glimbra could not create the hidden renderer window needed for this MCP tool.',
  );
  expect(await createTools(() => null).callTool('crop', {})).toEqual(none);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const broken = createTools(() => {
    throw new Error('Invalid URL');
  });
  expect(await broken.callTool('crop', {})).toEqual(none);

  const result = tools.callTool('crop', {});
  await vi.advanceTimersByTimeAsync(0);
  tools.markRendererReady(window);
  window.destroy();
  expect(await result).toEqual(
    failure(
      'The Desktop editor renderer is not available.',
      'renderer_unavailable',
      'Glimbra hidden editor renderer was reclaimed before the tool call.',
    ),
  );
  expect(await tools.callTool('crop', {})).toEqual(none);
});
