import { expect, test } from 'vitest';
import { validateSetExportOptions } from './options';
import { layoutSpriteGrid } from './sprite-layout';

test.each([
  [100, 24, 3, 3, { columns: 10, rows: 10, capacity: 3136, pages: 1, width: 720, height: 720 }],
  [3137, 24, 3, 3, { columns: 56, rows: 56, capacity: 3136, pages: 2, width: 4032, height: 4032 }],
  [20, 1024, 1, 3, { columns: 1, rows: 1, capacity: 1, pages: 20, width: 1024, height: 1024 }],
  [5, 24, 1, 3, { columns: 3, rows: 2, capacity: 3136, pages: 1, width: 72, height: 48 }],
])(
  'lays out a sprite of %i icons of %i pixels at density %i, when the highest density is %i',
  (count, size, scale, largest, layout) => {
    expect(layoutSpriteGrid(count, size, scale, largest)).toEqual(layout);
  },
);

test.each([
  [{ size: 16, scales: [3, 1] }, true],
  [{ size: 1024, scales: [2], animatedFormat: 'webp' }, true],
  [{ size: 15, scales: [1] }, false],
  [{ size: 1025, scales: [1] }, false],
  [{ size: 24.5, scales: [1] }, false],
  [{ size: 24, scales: [] }, false],
  [{ size: 24, scales: [1, 1] }, false],
  [{ size: 24, scales: [4] }, false],
] as const)('whether the export options %j are valid: %s', (options, isValid) => {
  const validate = () => validateSetExportOptions(options);
  if (isValid) expect(validate).not.toThrow();
  else expect(validate).toThrow('Choose a size from 16 to 1024 px and at least one density');
});
