// Agents can't load the service's images, so the image URLs in a tool's result are replaced with the image data.
// Materials of this device and the editor's state keep their URLs because no agent could read a whole library.
import type { McpToolContent, McpToolResult } from '@/desktop/shared/mcp';
import { getMaterialIdFromUrl } from '@/lib/materials/material-url';
import { isRecord } from '@/lib/utils/records';
import { dataUrlToBuffer } from '../native-files/data-url';
import { hasImageEnding, normalizeImageMimeType } from './image-types';
import { describeImage, type ToolBytes } from './results';

export const MAX_INLINE_MCP_IMAGES = 20;
/** Longer images are only in `structuredContent`: in a text, models can't view them, and may be unable to read the rest. */
const MAX_READABLE_LENGTH = 20_000;

export type FetchImage = (url: string) => Promise<ToolBytes>;

interface Inlining {
  readonly fetchImage: FetchImage;
  /** Keyed by URL, so that a repeated image is loaded and counted only once. */
  readonly images: Map<string, Promise<object>>;
  budget: number;
}

export async function inlineImagesInToolResult(result: McpToolResult, fetchImage: FetchImage): Promise<McpToolResult> {
  const inlining: Inlining = { fetchImage, images: new Map(), budget: MAX_INLINE_MCP_IMAGES };
  const { structuredContent } = result;
  const structured = structuredContent && (await inlineImagesInData(structuredContent, inlining));
  const content: McpToolContent[] = [];
  for (const item of result.content) content.push(await inlineInText(item, inlining));
  return { ...result, content, ...(isRecord(structured) && { structuredContent: structured }) };
}

async function inlineInText(item: McpToolContent, inlining: Inlining): Promise<McpToolContent> {
  if (item.type !== 'text') return item;
  let data: unknown;
  try {
    data = JSON.parse(item.text);
  } catch {
    return item;
  }
  const inlined = await inlineImagesInData(data, inlining);
  if (inlined === data && !item.text.includes('"base64"')) return item;
  return { ...item, text: JSON.stringify(inlined, omitLongImages, 2) };
}

const omitLongImages = (key: string, value: unknown): unknown =>
  key === 'base64' && String(value).length > MAX_READABLE_LENGTH ? undefined : value;

/** Returns the same value when it contains no image to inline. */
async function inlineImagesInData(value: unknown, inlining: Inlining): Promise<unknown> {
  if (Array.isArray(value)) {
    const items = await Promise.all(value.map((item) => inlineImagesInData(item, inlining)));
    return items.some((item, index) => item !== value[index]) ? items : value;
  }
  if (!isRecord(value) || ![Object.prototype, null].includes(Object.getPrototypeOf(value))) return value;
  if (typeof value.assetUrl === 'string' && getMaterialIdFromUrl(value.assetUrl)) return value;
  const names = new Set<string>();
  const members = Object.entries(value).map(async ([key, member]) => {
    if (typeof member !== 'string' || !shouldInlineImageUrlField(key, member)) {
      names.add(key);
      return [key, await inlineImagesInData(member, inlining)] as const;
    }
    const name = getInlineImageFieldName(key, value, names);
    names.add(name);
    return [name, await inlineMcpImage(member, inlining)] as const;
  });
  const inlined = await Promise.all(members);
  return inlined.some(([name, member]) => member !== value[name]) ? Object.fromEntries(inlined) : value;
}

export function shouldInlineImageUrlField(key: string, value: string): boolean {
  const name = key.toLowerCase();
  if (!value) return false;
  if (name === 'url') return isInlineableImageUrl(value);
  if (name === 'currentsourceimageurl') return false;
  if (!name.endsWith('imageurl') && name !== 'thumbnailurl' && name !== 'remoteurl') return false;
  return isInlineableImageUrl(value) || /^https?:\/\//.test(value);
}

export function isInlineableImageUrl(value: string): boolean {
  if (value.startsWith('data:image/') || value.startsWith('/api/static/image/')) return true;
  const url = URL.parse(value);
  return url !== null && (url.pathname.startsWith('/api/static/image/') || hasImageEnding(value));
}

/** "imageUrl" becomes "image", or "imageData" when the record already has an "image". */
function getInlineImageFieldName(key: string, input: Readonly<Record<string, unknown>>, output: ReadonlySet<string>) {
  const fixed = new Map([
    ['url', 'image'],
    ['imageurl', 'image'],
    ['sourceimageurl', 'sourceImage'],
    ['remoteurl', 'remoteImage'],
  ]);
  const name = fixed.get(key.toLowerCase()) ?? ((/^(.*)(?:Url|URL)$/.exec(key)?.[1] ?? '') || 'image');
  const isFree = (wanted: string) => (wanted === key || !Object.hasOwn(input, wanted)) && !output.has(wanted);
  if (isFree(name)) return name;
  for (let count = 1; ; count++) {
    const numbered = `${name}Data${count === 1 ? '' : count}`;
    if (isFree(numbered)) return numbered;
  }
}

function inlineMcpImage(url: string, inlining: Inlining): Promise<object> {
  const cached = inlining.images.get(url);
  if (cached) return cached;
  const image = loadImage(url, inlining).catch((error: unknown) => ({
    unavailable: true,
    error: (error instanceof Error && error.message) || 'Failed to inline image data.',
  }));
  inlining.images.set(url, image);
  return image;
}

async function loadImage(url: string, inlining: Inlining) {
  if (inlining.budget <= 0) {
    throw new Error(`Image was not inlined because the Desktop MCP response limit is ${MAX_INLINE_MCP_IMAGES} images.`);
  }
  inlining.budget--;
  if (url.startsWith('data:image/')) {
    const { buffer, mimeType } = dataUrlToBuffer(url);
    return describeImage({ data: buffer, mimeType: normalizeImageMimeType(mimeType, url) });
  }
  const { data, mimeType } = await inlining.fetchImage(url);
  return describeImage({ data, mimeType: normalizeImageMimeType(mimeType, url) });
}
