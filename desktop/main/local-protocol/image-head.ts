// Reads the size and the kind of a stored image from its headers, without decoding the file.
import { type FileHandle, open } from 'node:fs/promises';
import { detectImageFormat, SVG_HEAD_LENGTH } from '@/lib/utils/image/image-format';
import { MAX_PIXELS_IN_LISTS } from '../image-import/image-validator';

const HEAD_LENGTH = 24;
const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const JPEG_START = Buffer.from([0xff, 0xd8, 0xff]);
const MAX_CHUNKS = 128;

/**
 * Whether the file is a PNG or JPEG, judged by its content, that can be shrunk without taking much memory. False for
 * animated PNGs because their thumbnails would be still.
 */
export const isPlainPhoto = (filePath: string): Promise<boolean> => inspectFile(filePath, isPlain);

async function isPlain(file: FileHandle): Promise<boolean> {
  const head = await read(file, 0, HEAD_LENGTH);
  if (!head) return false;
  if (head.subarray(0, JPEG_START.length).equals(JPEG_START)) return isSmallOrPlainJpeg(file);
  const isPng = head.subarray(0, 8).equals(PNG_SIGNATURE) && head.toString('latin1', 12, 16) === 'IHDR';
  const pixels = countPngPixels(head);
  if (!isPng || pixels === 0 || !(await isStillPng(file))) return false;
  const isInterlaced = (await read(file, 28, 1))?.[0] === 1;
  return !isInterlaced || pixels <= MAX_HELD_PIXELS;
}

/** Whether lists may show the file itself until it has a thumbnail. True for non-images, which take no memory. */
export const isSmallImage = (filePath: string): Promise<boolean> => inspectFile(filePath, isSmall);

async function isSmall(file: FileHandle): Promise<boolean> {
  const { bytesRead, buffer } = await file.read(Buffer.alloc(SVG_HEAD_LENGTH), 0, SVG_HEAD_LENGTH, 0);
  const head = buffer.subarray(0, bytesRead);
  switch (detectImageFormat(head)) {
    case 'unknown':
      return true;
    case 'png':
      return head.length < HEAD_LENGTH || countPngPixels(head) <= MAX_PIXELS_IN_LISTS;
    case 'webp':
      return head.length < WEBP_HEAD_LENGTH || countWebpPixels(head) <= MAX_PIXELS_IN_LISTS;
    default:
      return false;
  }
}

const countPngPixels = (head: Buffer): number => head.readUInt32BE(16) * head.readUInt32BE(20);

const WEBP_HEAD_LENGTH = 30;

function countWebpPixels(head: Buffer): number {
  switch (head.toString('latin1', 12, 16)) {
    case 'VP8X':
      return (head.readUIntLE(24, 3) + 1) * (head.readUIntLE(27, 3) + 1);
    case 'VP8L':
      return ((head.readUInt32LE(21) & 0x3fff) + 1) * (((head.readUInt32LE(21) >>> 14) & 0x3fff) + 1);
    default:
      return (head.readUInt16LE(26) & 0x3fff) * (head.readUInt16LE(28) & 0x3fff);
  }
}

/** Limit for progressive and interlaced images: they can't be read in strips, so memory must hold all their pixels. */
const MAX_HELD_PIXELS = 50_000_000;
const PLAIN_FRAMES: readonly number[] = [0xc0, 0xc1];
const PROGRESSIVE_FRAME = 0xc2;

async function isSmallOrPlainJpeg(file: FileHandle): Promise<boolean> {
  let position = JPEG_START.length - 1;
  for (let part = 0; part < MAX_CHUNKS; part++) {
    const head = await read(file, position, 9);
    const marker = head?.[1] ?? 0;
    if (!head || PLAIN_FRAMES.includes(marker)) return true;
    if (marker === PROGRESSIVE_FRAME) return head.readUInt16BE(5) * head.readUInt16BE(7) <= MAX_HELD_PIXELS;
    position += 2 + head.readUInt16BE(2);
  }
  return true;
}

/** Animated PNGs have an `acTL` chunk before the image data. */
async function isStillPng(file: FileHandle): Promise<boolean> {
  let position = PNG_SIGNATURE.length;
  for (let chunk = 0; chunk < MAX_CHUNKS; chunk++) {
    const head = await read(file, position, 8);
    const type = head?.toString('latin1', 4, 8);
    if (!head || type === 'acTL') return false;
    if (type === 'IDAT') return true;
    position += head.readUInt32BE(0) + 12;
  }
  return false;
}

async function inspectFile(filePath: string, inspect: (file: FileHandle) => Promise<boolean>): Promise<boolean> {
  const file = await open(filePath);
  try {
    return await inspect(file);
  } finally {
    await file.close();
  }
}

/** Null when the file is too short. */
async function read(file: FileHandle, position: number, length: number): Promise<Buffer | null> {
  const { bytesRead, buffer } = await file.read(Buffer.alloc(length), 0, length, position);
  return bytesRead === length ? buffer : null;
}
