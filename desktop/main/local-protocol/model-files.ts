// Serves the files of neural networks. They are large, so pages may request byte ranges.
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { type ByteRange, parseByteRange } from './byte-range';
import { LONG_LIVED_CACHE_CONTROL } from './responses';

export async function createModelFileResponse(request: Request, filePath: string): Promise<Response> {
  const { size } = await stat(filePath);
  const range = parseByteRange(request.headers.get('range'), size);
  const headers = {
    'Accept-Ranges': 'bytes',
    'Access-Control-Allow-Origin': '*',
    'Cache-Control': LONG_LIVED_CACHE_CONTROL,
    'Content-Type': 'application/octet-stream',
  };
  if (range === 'invalid') {
    return new Response(null, { status: 416, headers: { ...headers, 'Content-Range': `bytes */${size}` } });
  }
  const { start, end } = range ?? { start: 0, end: size - 1 };
  const body = request.method === 'HEAD' || size === 0 ? null : createWebFileStream(filePath, { start, end });
  const length = { 'Content-Length': String(end - start + 1) };
  if (!range) return new Response(body, { headers: { ...headers, ...length } });
  const place = { 'Content-Range': `bytes ${start}-${end}/${size}` };
  return new Response(body, { status: 206, headers: { ...headers, ...place, ...length } });
}

/** Reads the file only as fast as the stream is consumed, and closes it at the end or on cancellation. */
export function createWebFileStream(filePath: string, range: ByteRange): ReadableStream<Uint8Array> {
  const file = createReadStream(filePath, range);
  const chunks = file.iterator();
  return new ReadableStream({
    async pull(controller) {
      const { done, value } = await chunks.next();
      if (done) controller.close();
      else controller.enqueue(value);
    },
    cancel: () => void file.destroy(),
  });
}
