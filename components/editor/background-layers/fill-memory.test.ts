import { expect, test } from 'vitest';
import { changeFillType, type Fill, type FillMemory, type FillType, rememberFill } from './fill-memory';

/** Changes the type again and again, as the panel does. */
function change(fill: Fill, ...types: FillType[]): Fill {
  let memory: FillMemory = {};
  return types.reduce((last, type) => {
    memory = rememberFill(memory, last);
    return changeFillType(last, type, memory);
  }, fill);
}

const red: Fill = { type: 'solid', color: '#FF0000FF' };
const stops = [{ id: 'a', color: '#00FF00FF', position: 20 }];

test('a colour becomes a gradient to white', () => {
  const ends = [
    { id: expect.any(String), color: '#FF0000FF', position: 0 },
    { id: expect.any(String), color: '#FFFFFFFF', position: 100 },
  ];
  expect(change(red, 'linear-gradient')).toEqual({
    type: 'linear-gradient',
    color: '#00000000',
    stops: ends,
    angle: 90,
    position: undefined,
  });
  expect(change(red, 'radial-gradient')).toMatchObject({ stops: ends, angle: undefined, position: { x: 50, y: 50 } });
});

test.each<[string, Fill, FillType[], Partial<Fill>]>([
  ['a colour', red, ['linear-gradient', 'radial-gradient', 'solid'], red],
  [
    'a direction',
    { type: 'linear-gradient', color: '#00000000', stops, angle: 30 },
    ['solid', 'radial-gradient', 'linear-gradient'],
    { stops, angle: 30, position: undefined },
  ],
  [
    'a centre',
    { type: 'radial-gradient', color: '#00000000', stops, position: { x: 0, y: 9 } },
    ['linear-gradient', 'radial-gradient'],
    { stops, angle: undefined, position: { x: 0, y: 9 } },
  ],
  [
    'an angle of 0, which is drawn as 90',
    { type: 'linear-gradient', color: '#00000000', stops, angle: 0 },
    ['solid', 'linear-gradient'],
    { angle: 90 },
  ],
])('switching back to a type restores %s', (_, fill, types, expected) => {
  expect(change(fill, ...types)).toMatchObject(expected);
});
