import { expect, test } from 'vitest';
import { sanitizeIconSvg } from './sanitize-svg';

const wrap = (content: string, attributes = 'viewBox="0 0 24 24"') =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" ${attributes}>${content}</svg>`;
const clean = async (content: string) => /<svg[^>]*>(.*)<\/svg>/s.exec(await sanitizeIconSvg(wrap(content)))?.[1];

test.each([
  ['<script>alert(1)</script><path d="M0 0"/>', '<path d="M0 0"/>'],
  [
    '<foreignObject><p/></foreignObject><style>*{}</style><g onclick="x()">text<title>Home</title></g>',
    '<g><title>Home</title></g>',
  ],
  ['<rect style="fill:red; stroke-width : 2;display:none" fill="blue"/>', '<rect fill="red" stroke-width="2"/>'],
  ['<use href="#grad.1"/><use xlink:href="#a"/>', '<use href="#grad.1"/><use xlink:href="#a"/>'],
  ['<use href="other.svg#a"/><use xlink:href="https://a.example/"/>', '<use/><use/>'],
  ['<path fill="url(#a)" stroke="url( #b )"/>', '<path fill="url(#a)" stroke="url( #b )"/>'],
  ['<path fill="URL(#a)" stroke="url (#a)" clip-path="url(o.svg#a)"/>', '<path/>'],
  [`<path mask="image-set('https://a.example/x' 1x)"/><path mask="url(#m)"/>`, '<path/><path mask="url(#m)"/>'],
  ['<!-- a --><?b c?><g><![CDATA[d]]></g>', '<g/>'],
])('reduces %s to %s', async (given, expected) => {
  expect(await clean(given)).toBe(expected);
});

test('removes everything outside the root element, and sets its size', async () => {
  const svg = `<?xml version="1.0"?><?xml-stylesheet href="https://a.example/x.css"?>${wrap('<path/>', 'width="100px" height="99" class="a"')}`;
  expect(await sanitizeIconSvg(svg)).toBe(wrap('<path/>', 'width="1024" height="1024" viewBox="0 0 100 99"'));
});

const nested = (levels: number) => wrap('<g>'.repeat(levels) + '</g>'.repeat(levels));

test.each([
  ['Invalid SVG document', '<!doctype svg><svg/>'],
  ['Invalid SVG XML', '<svg'],
  ['Invalid SVG XML', '<svg><g></svg>'],
  ['Invalid SVG XML', ''],
  ['Invalid SVG XML', '<svg><use xlink:href="#a"/></svg>'],
  ['Expected SVG artwork', '<html/>'],
  ['Invalid SVG dimensions', wrap('', 'width="0"')],
  ['Invalid SVG dimensions', wrap('', 'width="9000" height="9000"')],
  ['SVG icon must be square', wrap('', 'viewBox="0 0 100 106"')],
  ['SVG icon must be square', wrap('', 'viewBox="0 0 100"')],
  ['SVG artwork is too complex', nested(129)],
  ['SVG artwork is too complex', wrap('<path/>'.repeat(50_000))],
])('refuses an invalid icon with the message "%s"', async (message, svg) => {
  await expect(sanitizeIconSvg(svg)).rejects.toThrow(message);
});

test('accepts SVGs just within the limits', async () => {
  for (const svg of [nested(128), wrap('<path/>'.repeat(49_999)), wrap('', 'viewBox="0,0 100 104"'), '<svg/>']) {
    expect(await sanitizeIconSvg(svg)).toContain('width="1024" height="1024"');
  }
});
