import { expect, test } from 'vitest';
import { nativePackageFits } from './packages.mjs';

test('detects a native package that was installed for another version of Node', () => {
  expect([nativePackageFits(), nativePackageFits('108')]).toEqual([true, false]);
});
