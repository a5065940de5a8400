import { afterEach, expect, test, vi } from 'vitest';
import { loadDictionary } from '@/i18n/load-dictionary';
import { downloadResult } from './result-actions';

afterEach(() => vi.restoreAllMocks());

test('without a host, the browser downloads the image, with the extension of its real format', async () => {
  const names: string[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    names.push(this.download);
  });
  const t = await loadDictionary('en');
  const url = `data:image/png;base64,${btoa('<svg xmlns="http://www.w3.org/2000/svg"/>')}`;
  await downloadResult({ id: 'ai_1', url }, t);
  expect(names).toEqual(['ai-generated-ai_1.svg']);
});
