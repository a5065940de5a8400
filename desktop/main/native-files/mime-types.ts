import { extname } from 'node:path';
import { imageMimeTypeOfName } from '@/lib/utils/image/image-format';

const MIME_TYPES = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.mjs', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json; charset=utf-8'],
  ['.wasm', 'application/wasm'],
  ['.woff2', 'font/woff2'],
  ['.woff', 'font/woff'],
  ['.ttf', 'font/ttf'],
  ['.otf', 'font/otf'],
]);

export const describeFileType = (filePath: string): string =>
  imageMimeTypeOfName(filePath) ?? MIME_TYPES.get(extname(filePath).toLowerCase()) ?? 'application/octet-stream';
