import { afterEach, expect, test, vi } from 'vitest';
import {
  getIconSetGroupsKey,
  ICONSET_GROUPS_EVENT,
  moveIconsToGroup,
  readIconSetGroups,
  writeIconSetGroups,
} from './icon-set-groups';

const group = (id: string, icons: readonly number[], collapsed = false) => ({ id, name: id, icons, collapsed });
const key = getIconSetGroupsKey('ada', 'set_1');

afterEach(() => localStorage.clear());

test('finds grouped icons by name in another version of the set, and notifies other panels', () => {
  const onChange = vi.fn();
  window.addEventListener(ICONSET_GROUPS_EVENT, onChange, { once: true });
  writeIconSetGroups(key, ['Home', 'Search', 'User'], [group('a', [0, 2])]);
  expect(onChange.mock.calls[0]?.[0]).toMatchObject({ detail: { key: 'glimbra:iconset-groups:v1:["ada","set_1"]' } });
  expect(readIconSetGroups(key, ['New', 'User', 'Home'])).toEqual([group('a', [2, 1])]);
  expect(readIconSetGroups(key, ['Search'])).toEqual([group('a', [])]);
  expect(readIconSetGroups(getIconSetGroupsKey(null, 'set_1'), ['Home'])).toEqual([]);
});

test.each(['{', '{"version":2,"names":["a"],"groups":[]}', 'null'])('reads %s as no groups', (stored) => {
  localStorage.setItem(key, stored);
  expect(readIconSetGroups(key, ['a'])).toEqual([]);
});

test('moves icons between groups', () => {
  const groups = [group('a', [0, 1], true), group('b', [4], true)];
  expect(moveIconsToGroup(groups, new Set([1, 3]), 'b')).toEqual([group('a', [0], true), group('b', [1, 3, 4])]);
  expect(moveIconsToGroup(groups, new Set([1, 4]), null)).toEqual([group('a', [0], true), group('b', [], true)]);
});
