import { expect, test } from 'vitest';
import { ICONSET_TOOLS, isIconSetTool } from './tool-definitions';

test.each([
  ['iconset_list', true],
  ['glimbra_iconset_generation_status', true],
  ['glimbra_glimbra_iconset_list', false],
  ['iconset_constructor', false],
])('whether %s is a tool for icon sets: %s', (name, isTool) => {
  expect(isIconSetTool(name)).toBe(isTool);
});

test('describes each required argument, and marks read-only and destructive tools', () => {
  for (const { inputSchema } of ICONSET_TOOLS) {
    expect(Object.keys(inputSchema.properties)).toEqual(expect.arrayContaining([...inputSchema.required]));
  }
  const named = (hint: 'readOnlyHint' | 'destructiveHint') =>
    ICONSET_TOOLS.filter(({ annotations }) => annotations[hint]).map(({ name }) => name);
  expect(named('readOnlyHint')).toEqual(['iconset_list', 'iconset_inspect']);
  expect(named('destructiveHint')).toEqual(['iconset_edit_item', 'iconset_delete']);
});
