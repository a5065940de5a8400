import type { McpToolResult } from '@/desktop/shared/mcp';
import { isRecord } from '@/lib/utils/records';

export type ToolArguments = Readonly<Record<string, unknown>>;

export function toTextResult(data: unknown, isError = false): McpToolResult {
  const text = typeof data === 'string' ? data : JSON.stringify(data, null, 2);
  return { content: [{ type: 'text', text }], ...(isRecord(data) && { structuredContent: data }), isError };
}

export async function toImageResult(blob: Blob, more: object): Promise<McpToolResult> {
  const { mimeType, bytes, base64 } = await describeBlob(blob, 'image/png');
  const record = { image: { mimeType, bytes, base64 }, ...more };
  return {
    content: [
      { type: 'image', data: base64, mimeType },
      { type: 'text', text: JSON.stringify(record, null, 2) },
    ],
    structuredContent: record,
  };
}

export async function describeBlob(blob: Blob, fallbackType: string) {
  const dataUrl = await toDataUrl(blob);
  const base64 = dataUrl.slice(dataUrl.indexOf(',') + 1);
  return { mimeType: blob.type || fallbackType, bytes: blob.size, dataUrl, base64 };
}

export function toDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error ?? new Error('Failed to read image'));
    reader.readAsDataURL(blob);
  });
}

export const readNumber = (value: unknown, fallback: number, min = -Infinity, max = Infinity): number => {
  const given = typeof value === 'number' && Number.isFinite(value) ? value : fallback;
  return Math.min(max, Math.max(min, given));
};
