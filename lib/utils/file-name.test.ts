import { expect, test } from 'vitest';
import { removeExtension } from './file-name';

test.each([
  ['my.logo.PNG', 'my.logo'],
  ['Acme 2.0 final', 'Acme 2.0 final'],
  ['Acme 2.0 final.jpeg', 'Acme 2.0 final'],
  ['.png', ''],
])('removes only an image extension: "%s" becomes "%s"', (fileName, name) => {
  expect(removeExtension(fileName)).toBe(name);
});
