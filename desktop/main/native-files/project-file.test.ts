import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { normalizeProcessingOptions } from '@/lib/generator/processing-options';
import { loadGlimbraFile, type ProjectFileData, saveGlimbraFile } from '@/lib/generator/project-file';
import { bufferToDataUrl, dataUrlToBuffer } from './data-url';
import { decryptData, encryptData, loadGlimbraFileBuffer, saveGlimbraFileBuffer } from './project-file';

const data: ProjectFileData = {
  processingOptions: normalizeProcessingOptions({ iconScale: 80 }),
  selectedPresets: ['ios', 'web'],
  selectedSizes: { web: ['icon-32.png'] },
  customSizes: { web: [{ name: 'größe.png', width: 7, height: 9, bundleOnly: true }] },
  imageDataUrl: bufferToDataUrl(Buffer.from('any bytes'), 'image/png'),
};
const source = { imageName: 'Kite ✓', data };
const imageHash = createHash('sha256').update('any bytes').digest('hex');

test("pages and the host can read each other's files", async () => {
  const fromPage = new Uint8Array(await (await saveGlimbraFile(source)).arrayBuffer());
  const fromHost = saveGlimbraFileBuffer(source);
  const expected = {
    meta: { version: '1.0', createdAt: expect.any(Number), imageName: 'Kite ✓', imageHash },
    data,
  };
  for (const file of [fromPage, fromHost]) {
    expect(loadGlimbraFileBuffer(file)).toEqual(expected);
    expect(await loadGlimbraFile(new Blob([new Uint8Array(file)]))).toEqual(expected);
  }
});

test('the file has the layout that other programs expect', () => {
  const file = saveGlimbraFileBuffer(source);
  expect(file.subarray(0, 8).toString('latin1')).toBe('GLMB\x01\0\0\0');
  const metaEnd = 12 + file.readUInt32LE(8);
  const meta = file.subarray(12, metaEnd).toString();
  expect(meta).toMatch(/^\{"version":"1.0","createdAt":\d+,"imageName":"Kite ✓","imageHash":"[0-9a-f]{64}"\}$/);
  expect(file.length).toBe(metaEnd + 4 + file.readUInt32LE(metaEnd));
  const text = decryptData(file.subarray(metaEnd + 4));
  expect(Object.keys(JSON.parse(text))).toEqual([
    'processingOptions',
    'selectedPresets',
    'selectedSizes',
    'customSizes',
    'imageDataUrl',
  ]);
  // The initialisation vector is different each time.
  expect(saveGlimbraFileBuffer(source).subarray(metaEnd + 4, metaEnd + 16)).not.toEqual(
    file.subarray(metaEnd + 4, metaEnd + 16),
  );
});

test('an image of any length and with any characters is kept', () => {
  const long = { ...data, imageDataUrl: `data:text/plain,${'"\\\n🚀'.repeat(500_000)}` };
  expect(loadGlimbraFileBuffer(saveGlimbraFileBuffer({ imageName: 'Kite', data: long })).data).toEqual(long);
});

/** Creates a file from any texts for its two sections. */
function assemble(meta: string, text: string, header = 'GLMB\x01\0\0\0'): Buffer {
  const [metaBytes, dataBytes] = [Buffer.from(meta), encryptData(text)];
  const length = (bytes: Buffer) => {
    const field = Buffer.alloc(4);
    field.writeUInt32LE(bytes.length);
    return field;
  };
  return Buffer.concat([Buffer.from(header, 'latin1'), length(metaBytes), metaBytes, length(dataBytes), dataBytes]);
}

const good = saveGlimbraFileBuffer(source);
const metaEnd = 12 + good.readUInt32LE(8);
const changed = (offset: number, value: number) => Buffer.from(good).fill(value, offset, offset + 1);
const DECRYPTION = 'Invalid file: decryption failed. The file may be corrupted.';
const NODE_DECRYPTION = 'Unsupported state or unable to authenticate data';

test.each<[string, Buffer, message: string, hostMessage?: string]>([
  ['is empty', Buffer.alloc(0), 'Invalid file: too small'],
  ['has another format', Buffer.from('PK\x03\x04 and so on'), 'Invalid file: not an glimbra file'],
  ['has a newer version', changed(4, 2), 'Unsupported file version: 2.0. Please update the application.'],
  ['has only a header', Buffer.from('GLMB\x01\0\0\0\0\0\0\0'), 'Unexpected end of JSON input'],
  ['ends within the first section', good.subarray(0, metaEnd - 1), 'Invalid file: meta section truncated'],
  ['ends after the first section', good.subarray(0, metaEnd + 3), 'Invalid file: data length missing'],
  ['ends within the second section', good.subarray(0, -1), 'Invalid file: data section truncated'],
  ['has altered contents', changed(metaEnd + 30, 0x41), DECRYPTION, NODE_DECRYPTION],
  ['has an altered authentication tag', changed(good.length - 1, (good.at(-1) ?? 0) ^ 1), DECRYPTION, NODE_DECRYPTION],
  [
    'has a shortened authentication tag',
    Buffer.concat([good.subarray(0, metaEnd), Buffer.from([16, 0, 0, 0]), good.subarray(metaEnd + 4, metaEnd + 20)]),
    DECRYPTION,
    'Invalid authentication tag length: 4',
  ],
  [
    'has far more settings than the editor can show',
    saveGlimbraFileBuffer({ imageName: 'Kite', data: { ...data, selectedPresets: Array(300_000).fill('invented') } }),
    'Invalid file: too many settings',
  ],
  ['has no image', assemble('{}', '{"imageDataUrl":""}'), 'Invalid file: image data missing'],
])('refuses a file that %s', async (_, file, message, hostMessage = message) => {
  await expect(loadGlimbraFile(new Blob([new Uint8Array(file)]))).rejects.toThrow(message);
  expect(() => loadGlimbraFileBuffer(file)).toThrow(hostMessage);
});

test('keeps the valid parts of a foreign record, and fills in defaults', () => {
  const text = JSON.stringify({
    processingOptions: 'none',
    selectedPresets: ['web', 4, null],
    selectedSizes: { web: ['a.png', 7], ios: 'b.png' },
    customSizes: { web: [{ name: 'a', width: 1, height: 2, extra: true }, { name: 'b', width: '1', height: 2 }, null] },
    imageDataUrl: 'data:,x',
  });
  const file = Buffer.concat([assemble('null', text, 'GLMB\0\x09ab'), Buffer.from('more')]);
  expect(loadGlimbraFileBuffer(file)).toEqual({
    meta: { version: '1.0', createdAt: expect.any(Number), imageName: 'untitled-image' },
    data: {
      processingOptions: { ...normalizeProcessingOptions() },
      selectedPresets: ['web'],
      selectedSizes: { web: ['a.png'] },
      customSizes: { web: [{ name: 'a', width: 1, height: 2, extra: true }] },
      imageDataUrl: 'data:,x',
    },
  });
  const lists = assemble('{"imageName":"  "}', '{"selectedSizes":[["a"]],"customSizes":[],"imageDataUrl":"data:,x"}');
  expect(loadGlimbraFileBuffer(lists)).toMatchObject({
    meta: { imageName: 'untitled-image' },
    data: { selectedPresets: [], selectedSizes: {}, customSizes: {} },
  });
});

test('only the host hashes images that are not base64', async () => {
  const svg = { ...source, data: { ...data, imageDataUrl: 'data:image/svg+xml,%3Csvg/%3E' } };
  const fromPage = await loadGlimbraFile(await saveGlimbraFile(svg));
  expect(fromPage.meta).not.toHaveProperty('imageHash');
  const expected = createHash('sha256').update('<svg/>').digest('hex');
  expect(loadGlimbraFileBuffer(saveGlimbraFileBuffer(svg)).meta.imageHash).toBe(expected);
});

test.each([
  ['data:text/plain;base64,aGk=', 'hi', 'text/plain'],
  ['data:,a%20%C3%BC,b', 'a ü,b', 'application/octet-stream'],
  ['data:text/plain;charset=utf-8,a', null, ''],
  ['data:text/plain', null, ''],
  ['data:,%FF', null, ''],
])('decodes a valid data URL and refuses an invalid one: %s', (dataUrl, text, mimeType) => {
  if (text === null) expect(() => dataUrlToBuffer(dataUrl)).toThrow('Invalid data URL');
  else expect(dataUrlToBuffer(dataUrl)).toEqual({ buffer: Buffer.from(text), mimeType });
});
