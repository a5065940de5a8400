// Creates the URLs, headers and bodies of requests to the remote service.
import type { Bytes } from '@/desktop/shared/data';
import type { RemoteApiFormField, RemoteApiRequest, RemoteApiRequestBody } from '@/desktop/shared/remote-api';
import { getAppVersion, getRemoteApiBaseUrl } from '../configuration';

export const DESKTOP_DEVICE_ID_HEADER = 'X-Glimbra-Desktop-Device-Id';

/** Set by the host only: values from pages are ignored. */
const OWN_HEADERS = new Set(['cookie', 'host', 'content-length', 'origin', 'referer']);

export const getDesktopUserAgent = (): string => `GlimbraDesktop/${getAppVersion()}`;

/** Returns the full URL without a fragment. Throws outside the service's `/api`: requests carry the session. */
export function resolveRemoteApiUrl(input: string): string {
  const baseUrl = getRemoteApiBaseUrl();
  const { origin, pathname, search } = /^https?:\/\//.test(input) ? new URL(input) : new URL(input, baseUrl);
  if (origin !== new URL(baseUrl).origin) {
    throw new Error('Desktop remote API proxy only allows the configured Glimbra API origin');
  }
  if (pathname !== '/api' && !pathname.startsWith('/api/')) {
    throw new Error('Desktop remote API proxy only allows /api requests');
  }
  return baseUrl + pathname + search;
}

export function normalizeProxyHeaders(headers: RemoteApiRequest['headers']): Headers {
  const given = Object.entries(headers).filter(([name]) => !OWN_HEADERS.has(name.toLowerCase()));
  const normalized = new Headers(given);
  for (const [name, value] of Object.entries(getDesktopAuthHeaders())) normalized.set(name, value);
  return normalized;
}

/** The headers that identify the application in requests to the remote service. */
export function getDesktopAuthHeaders(contentType?: string): Record<string, string> {
  const { origin } = new URL(getRemoteApiBaseUrl());
  return {
    ...(contentType ? { 'Content-Type': contentType } : {}),
    'User-Agent': getDesktopUserAgent(),
    Origin: origin,
    Referer: `${origin}/desktop`,
  };
}

/** Also sets or removes the content type in `headers`. */
export function requestBodyToFetchInit(
  body: RemoteApiRequestBody | undefined,
  headers: Headers,
): string | Bytes | FormData | undefined {
  switch (body?.kind) {
    case 'text':
      return body.text;
    case 'binary':
      if (!headers.has('Content-Type')) {
        headers.set('Content-Type', body.contentType || 'application/octet-stream');
      }
      return body.data;
    case 'formData':
      headers.delete('Content-Type'); // it names the boundary, which the HTTP client chooses
      return toFormData(body.fields);
    default:
      return undefined;
  }
}

function toFormData(fields: readonly RemoteApiFormField[]): FormData {
  const form = new FormData();
  for (const field of fields) {
    if (field.kind === 'text') form.append(field.name, field.value);
    else form.append(field.name, new Blob([field.data], { type: field.mimeType }), field.fileName);
  }
  return form;
}
