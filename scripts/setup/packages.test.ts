import { expect, test } from 'vitest';
import { nativePackageFits } from './packages.mjs';

test('tells a native package that another kind of Node has installed', () => {
  expect([nativePackageFits(), nativePackageFits('108')]).toEqual([true, false]);
});
