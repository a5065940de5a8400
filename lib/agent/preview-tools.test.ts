import { expect, test } from 'vitest';
import { type AgentPreviewState, DEFAULT_AGENT_PREVIEW_STATE } from './preview-state';
import { agentPreviewStateToProcessingOptions } from './preview-style';
import { executeAgentPreviewTool, replayAgentPreviewTools } from './preview-tools';
import type { AgentMessage, AgentToolCall, ToolArguments } from './records';

const call = (name: string, args: ToolArguments = {}, id = name): AgentToolCall => ({ id, name, arguments: args });
const run = (name: string, args: ToolArguments, state: AgentPreviewState = DEFAULT_AGENT_PREVIEW_STATE) =>
  executeAgentPreviewTool(call(name, args), state);
/** Three layers; the top one is selected. */
const stack = ['#111111', '#222222'].reduce(
  (state, color) => run('add_background_layer', { color }, state).state,
  DEFAULT_AGENT_PREVIEW_STATE,
);
const colors = ({ backgroundLayers }: AgentPreviewState) => backgroundLayers.map(({ color }) => color);

test.each<[string, ToolArguments, readonly string[]]>([
  ['modify_background', { layerIndex: 0, color: 'red' }, ['#FF0000', '#111111', '#222222']],
  ['modify_background', { layerIndex: 2.7, color: '#fff' }, ['#00000000', '#FFFFFF', '#222222']],
  [
    'update_background_layer',
    { layerId: 'gone', layerIndex: 3, color: '#abcd' },
    ['#00000000', '#111111', '#AABBCCDD'],
  ],
  ['modify_background', { color: 'rgb(255, 122, 0)' }, ['#00000000', '#111111', '#FF7A00FF']],
  ['modify_background', { color: 'hsla(0 100% 50% / 50%)' }, ['#00000000', '#111111', '#FF000080']],
  ['update_background_layer', { color: 'no colour' }, ['#00000000', '#111111', '#222222']],
  ['remove_background_layer', {}, ['#00000000', '#111111']],
  ['reorder_background_layer', { position: 'back' }, ['#222222', '#00000000', '#111111']],
  ['reorder_background_layer', { layerIndex: 1, toIndex: 99 }, ['#111111', '#222222', '#00000000']],
  ['add_background_layer', { insertIndex: 1, color: '#333333' }, ['#333333', '#00000000', '#111111', '#222222']],
])('the tool %s with %j gives the layer colours %j', (name, args, expected) => {
  expect(colors(run(name, args, stack).state)).toEqual(expected);
});

test.each<[ToolArguments, string]>([
  [{ layerIndex: 7 }, 'index 7'],
  [{ layerId: 'gone' }, 'ID "gone"'],
  [{ layerId: ' ' }, 'the requested layer'],
])('with %j, the error names the missing layer', (args, target) => {
  const { state, result } = run('remove_background_layer', args, stack);
  expect(result).toEqual({ success: false, error: `Background layer ${target} was not found.` });
  expect(state).toBe(stack);
});

test.each<[string, ToolArguments]>([
  ['modify_background', { color: 'greenish' }],
  ['add_background_layer', { stops: [{ color: '#fff' }, { color: 'greenish' }] }],
  ['update_style_editor', { shadowColor: 'greenish', iconScale: 50 }],
])('the tool %s refuses the invalid colour in %j', (name, args) => {
  const { state, result } = run(name, args, stack);
  expect([state, result]).toEqual([
    stack,
    { success: false, error: expect.stringContaining('"greenish" is not a valid color') },
  ]);
});

test('gradients keep their stops until both ends or all stops are given', () => {
  const stops = (state: AgentPreviewState) =>
    state.backgroundLayers[0]?.stops?.map(({ color, position }) => [color, position]);
  const linear = run('modify_background', { type: 'linear', color: '#000000' }).state;
  expect(stops(linear)).toEqual([
    ['#000000', 0],
    ['#FFFFFFFF', 100],
  ]);
  expect(stops(run('modify_background', { color: '#123456' }, linear).state)).toEqual(stops(linear));
  const both = { color: '#123456', endColor: '#654321' };
  expect(stops(run('modify_background', both, linear).state)).toEqual([
    ['#123456', 0],
    ['#654321', 100],
  ]);
  const given = { stops: [{ color: ' ', position: 80 }, { color: '#654321' }] };
  expect(stops(run('modify_background', given, linear).state)).toEqual([
    ['#000000FF', 80],
    ['#654321', 100],
  ]);
});

test('style values are clamped, and only changes with a label are reported', () => {
  expect(run('adjust_brightness', { value: 250 })).toMatchObject({
    state: { brightness: 100 },
    result: { success: true, result: { message: 'Brightness adjusted to 100', brightness: 100 } },
  });
  expect(run('update_style_editor', { shadowBlur: 99 })).toMatchObject({
    state: { shadowBlur: 50 },
    result: { result: { message: 'Style updated: no changes', changes: [] } },
  });
  const { state, result } = run('update_style_editor', { iconScale: 80, shadowEnabled: true, iconShape: 'star' });
  expect(result.result).toMatchObject({ message: 'Style updated: scale: 80%, shadow: enabled' });
  expect(agentPreviewStateToProcessingOptions(state)).toMatchObject({
    iconScale: 80,
    shadow: { enabled: true, opacity: 30 },
    iconAdjustments: { brightness: 100, opacity: 100 },
  });
});

test('replaying a stored conversation restores its layers and their ids', () => {
  let state = DEFAULT_AGENT_PREVIEW_STATE;
  const messages: AgentMessage[] = [];
  const callTool = (name: string, args: ToolArguments, succeeds = true) => {
    const id = `call-${messages.length}`;
    const toolCall = call(name, args, id);
    const done = executeAgentPreviewTool(toolCall, state);
    if (succeeds) state = done.state;
    const result = succeeds ? done.result : { success: false, error: 'Stopped' };
    messages.push(
      { id: `${id}-a`, role: 'assistant', content: '', toolCalls: [toolCall] },
      { id: `${id}-b`, role: 'tool', content: '', toolResults: [{ toolCallId: id, result }] },
    );
  };
  callTool('add_background_layer', { color: '#111111' });
  callTool('add_background_layer', { color: '#222222', insertIndex: 1 });
  callTool('update_background_layer', { layerId: state.backgroundLayers[0]?.id, margin: 12 });
  callTool('update_icon_position', { offsetX: 9 }, false);
  expect(replayAgentPreviewTools(messages)).toEqual(state);
});
