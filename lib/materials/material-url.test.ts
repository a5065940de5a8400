import { expect, test } from 'vitest';
import { getMaterialIdFromUrl, toMaterialUrl } from './material-url';

test.each([
  [toMaterialUrl('mat_a b/c'), 'mat_a b/c'],
  ['glimbra-local://material/mat_1?thumb=1', 'mat_1'],
  ['glimbra-local://material/%E0%A4', null],
  ['glimbra-local://material/', null],
  ['glimbra-local://model/mat_1', null],
  ['https://elsewhere.example/glimbra-local://material/mat_1', null],
])('the material id in the URL %s is %s', (url, id) => {
  expect(getMaterialIdFromUrl(url)).toBe(id);
});
