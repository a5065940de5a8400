import { expect, it } from 'vitest';
import { createAppIconBrief, createIconSetBrief } from './design-brief';

it.each([
  [
    { style: 'flat', usage: 'game', subUsage: 'game-rpg' },
    { style: 'flat', usage: 'game-rpg' },
  ],
  [{ style: null, usage: 'game', subUsage: null }, { usage: 'game' }],
  [{ style: null, usage: null, subUsage: null }, {}],
])('describes an app icon with %j', (choices, fields) => {
  expect(createAppIconBrief(' a fox ', choices)).toStrictEqual({
    description: ' a fox ',
    workspace: 'app-icon',
    ...fields,
  });
});

it('gives an icon set a name', () => {
  const choices = { icons: ['Home'], appearance: 'color', style: 'flat' } as const;
  const nameOf = (name: string) => createIconSetBrief('x', { name, ...choices }).iconSet?.name;
  expect([nameOf(' '), nameOf(' Tools ')]).toEqual(['Iconset', 'Tools']);
});
