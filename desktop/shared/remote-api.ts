/** Requests that the host makes to the remote service for a page. */
import type { Bytes } from './data';
import type { StorageNamespace } from './status';

export type RemoteApiFormField =
  | { readonly kind: 'text'; readonly name: string; readonly value: string }
  | {
      readonly kind: 'file';
      readonly name: string;
      readonly fileName: string;
      readonly mimeType: string;
      readonly data: Bytes;
    };

export type RemoteApiRequestBody =
  | { readonly kind: 'empty' }
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'formData'; readonly fields: readonly RemoteApiFormField[] }
  | { readonly kind: 'binary'; readonly data: Bytes; readonly contentType?: string };

export interface RemoteApiRequest {
  /** The path and query, or a full URL. The host refuses requests to any server but the remote service. */
  readonly url: string;
  readonly method: string;
  /** Names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: RemoteApiRequestBody;
  /** The account that the request belongs to. Pages always send it. */
  readonly expectedNamespace?: StorageNamespace;
  /**
   * Prevents a retry with a renewed session because the page must first check again whether it may send the request.
   */
  readonly isSentOnce?: boolean;
}

export interface RemoteApiResponse {
  readonly ok: boolean;
  readonly status: number;
  readonly statusText: string;
  readonly url: string;
  /** Names in lower case. `set-cookie` never reaches a page. */
  readonly headers: Readonly<Record<string, string>>;
  readonly data: Bytes;
}

/** The status and headers of the agent's streamed response. */
export interface AgentStreamHead {
  readonly status: number;
  readonly statusText: string;
  readonly headers: Readonly<Record<string, string>>;
}

export interface AgentStreamChunk {
  readonly done: boolean;
  readonly data?: Bytes;
}
