import { expect, test } from 'vitest';
import { normalizeProcessingOptions } from '@/lib/generator/processing-options';
import { parseListedHistory } from './cloud-history-record';
import type { HistoryGenerationRecord } from './history-record';
import {
  checkCloudHistoryCompatibility,
  formatHistoryTimestamp,
  mergeHistoryLists,
  searchHistory,
} from './history-rows';

const NAMES = { untitled: 'Untitled', aiGenerated: 'AI image', cloudEntry: 'Cloud export' };
const sourceImage = { id: 'up', imageUrl: '/api/static/image/up.png', filename: 'Moon.v2.png' };
const VERSIONS = { processingOptionsVersion: '2025-01-01', exportOptionsVersion: '2025-01-01' };

function cloud(overrides: object) {
  const entry = parseListedHistory({ id: 'c1', createdAt: 1_800_000_000, sourceImage, ...VERSIONS, ...overrides });
  if (!entry) throw new Error('Not an entry');
  return entry;
}

const local = (overrides: Partial<HistoryGenerationRecord> = {}): HistoryGenerationRecord => ({
  desktopId: 'hist_1',
  exportId: 'e1',
  timestamp: 1_900_000_000_000,
  imageName: 'Fox',
  imagePreview: 'glimbra-local://material/mat_1',
  selectedPresets: ['ios'],
  processingOptions: normalizeProcessingOptions({}),
  generatedIconsCount: 0,
  sourceImageId: null,
  aiGeneratedImageId: null,
  ...overrides,
});

test('an export that exists both here and in the cloud is one row', () => {
  const rows = mergeHistoryLists(
    [local({ desktopRemoteId: 'c1' }), local({ desktopId: 'hist_2', exportId: 'e2' }), local({ exportId: 'e3' })],
    [cloud({ id: 'c1' }), cloud({ id: 'c2', exportId: 'e2' }), cloud({ id: 'c3' })],
    NAMES,
  );
  expect(rows.map(({ id, type }) => [id, type])).toEqual([
    ['hist_1', 'cloud'],
    ['hist_2', 'cloud'],
    ['hist_1', 'local'],
    ['c3', 'cloud'],
  ]);
});

test.each([
  [{}, []],
  [{ processingOptionsVersion: '2024-12-31' }, ['processing_options_outdated']],
  [{ processingOptionsVersion: '2026-01-01', exportOptionsVersion: '2026-01-01' }, []],
  [
    { sourceImage: null, processingOptionsVersion: null, exportOptionsVersion: undefined },
    ['material_missing', 'processing_options_outdated', 'export_options_outdated'],
  ],
])('tells why an export of the cloud cannot be restored: %o', (overrides, reasons) => {
  expect(checkCloudHistoryCompatibility(cloud(overrides))).toEqual(reasons);
});

const aiImage = { id: 'ai', imageUrl: '/a.png', prompt: 'x'.repeat(70) };
test.each([
  [{ displayName: 'Sun' }, 'Sun', 'Moon.v2.png'],
  [{}, 'Moon.v2', 'Moon.v2.png'],
  [{ sourceImage: { ...sourceImage, filename: '' } }, 'Untitled', ''],
  [{ sourceImage: null, aiImage }, 'x'.repeat(50), aiImage.prompt],
  [{ sourceImage: null, aiImage: { ...aiImage, prompt: '' } }, 'AI image', ''],
  [{ sourceImage: null }, 'Cloud export', ''],
])('names an export of the cloud: %o', (overrides, imageName, originalName) => {
  expect(mergeHistoryLists([], [cloud(overrides)], NAMES)).toMatchObject([{ imageName, originalName }]);
});

test('the search finds exports with any of the words in either name', () => {
  const rows = mergeHistoryLists([local()], [cloud({ displayName: 'Sun' })], NAMES);
  expect(searchHistory(rows, ['moon', 'zebra']).map(({ imageName }) => imageName)).toEqual(['Sun']);
  expect(searchHistory(rows, [])).toBe(rows);
});

test('times may be given in seconds, and a cloud entry without one counts as new', () => {
  expect(cloud({}).createdAt).toBe(1_800_000_000_000);
  expect(Date.now() - cloud({ createdAt: 'soon' }).createdAt).toBeLessThan(60_000);
  expect(formatHistoryTimestamp(Number.NaN)).toBe('Invalid date');
  expect(formatHistoryTimestamp(9e15)).toBe('Invalid date');
});
