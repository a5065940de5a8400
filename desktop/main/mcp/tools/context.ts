// Shared by the tools: their context, and helpers for arguments, the editor's state and the account.
import { stat } from 'node:fs/promises';
import { extname, isAbsolute, join } from 'node:path';
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { ACCOUNT_CHANGED, type McpToolResult } from '@/desktop/shared/mcp';
import type { RemoteApiResponse } from '@/desktop/shared/remote-api';
import type { StorageNamespace } from '@/desktop/shared/status';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { desktopMaterialKind, toEditorImageIds } from '@/lib/materials/kinds';
import type { PaidOrders } from '@/lib/operations/paid-orders';
import { nonEmptyText } from '@/lib/utils/records';
import type { LocalMcpServerOptions } from '../local-mcp-server';
import { type ToolArguments, toolError } from '../results';

export interface ToolContext extends LocalMcpServerOptions {
  readonly getEndpoint: () => string | null;
  readonly orders: PaidOrders;
  /** Aborted when the agent cancels the call or disconnects. */
  readonly signal?: AbortSignal;
}

export type HostTool = (args: ToolArguments, context: ToolContext) => McpToolResult | Promise<McpToolResult>;

/** An error with a code that tells the agent what kind it is. */
export class ToolFailure extends Error {
  readonly result: McpToolResult;

  constructor(code: string, message: string, more?: object) {
    super(message);
    this.result = toolError(code, message, more);
  }
}

/** The position at which to continue a list that was too long for one result. */
export const readOffset = ({ offset }: ToolArguments): number =>
  typeof offset === 'number' && offset > 0 ? Math.floor(offset) : 0;

export function requireText(args: ToolArguments, names: readonly string[], message: string): readonly string[] {
  const texts = names.map((name) => nonEmptyText(args[name]));
  if (texts.some((text) => text === undefined)) throw new ToolFailure('invalid_request', message);
  return texts as readonly string[];
}

/** Rejects relative paths because they would depend on the folder in which the application was started. */
export function readPath(args: ToolArguments, name: string): string | undefined {
  const path = nonEmptyText(args[name]);
  if (path !== undefined && !isAbsolute(path)) {
    throw new ToolFailure('invalid_request', `${name} must be an absolute path.`);
  }
  return path;
}

/** Reads the path of a file to write. Rejects folders, and new files without an extension, which no program opens. */
export async function readOutputPath(
  args: ToolArguments,
  fileName: string,
  name = 'outputPath',
): Promise<string | undefined> {
  const path = readPath(args, name);
  if (path === undefined) return undefined;
  const found = await stat(path).catch(() => null);
  if (found ? !found.isDirectory() : extname(path)) return path;
  throw new ToolFailure('invalid_request', `${name} must be the path of a file, such as ${join(path, fileName)}`);
}

/** Reports an error about a file that the agent named. */
export function throwInvalidFile(error: unknown): never {
  throw new ToolFailure('invalid_file', error instanceof Error ? error.message : String(error));
}

/** After a start, there may be an earlier icon that the user hasn't opened yet: the message then mentions it. */
export const createNoImageError = ({ store }: ToolContext): ToolFailure =>
  new ToolFailure('no_image', store.hasHeldEditorSnapshot() ? UNOPENED : 'No image is selected.');

const UNOPENED =
  'No image is selected. Call glimbra_material_select, or ask the user to open the earlier icon that Glimbra offers when it starts.';

export function requireCurrentSnapshot({ store }: ToolContext): DesktopEditorSnapshot {
  const snapshot = store.getCurrentEditorSnapshot();
  if (!snapshot) throw new ToolFailure('no_editor_snapshot', 'No Desktop editor snapshot is available.');
  return snapshot;
}

/** Stores the editor's new state and sends it to the open page. */
export function persistSnapshot({ store, notifyEditorSnapshotUpdated }: ToolContext, snapshot: DesktopEditorSnapshot) {
  const stored = store.setCurrentEditorSnapshot(snapshot);
  notifyEditorSnapshotUpdated(stored);
  return stored;
}

export function selectMaterialRecord(context: ToolContext, material: DesktopMaterial): DesktopEditorSnapshot {
  const current = context.store.getCurrentEditorSnapshot();
  return persistSnapshot(context, {
    processingOptions: current?.processingOptions ?? createDefaultProcessingOptions(),
    selectedPresets: current?.selectedPresets ?? [],
    selectedSizes: current?.selectedSizes ?? {},
    customSizes: current?.customSizes ?? {},
    currentSourceImageUrl: material.assetUrl,
    ...toEditorImageIds(material.id, desktopMaterialKind(material)),
  });
}

/** For asynchronous tools: `check` throws if the account has changed, so that results never end up in another one. */
export function guardAccount({ store }: ToolContext): {
  readonly namespace: StorageNamespace;
  readonly check: () => void;
} {
  const namespace = store.getActiveNamespace();
  return {
    namespace,
    check: () => {
      if (store.getActiveNamespace() === namespace) return;
      throw new ToolFailure('account_changed', ACCOUNT_CHANGED);
    },
  };
}

export function responseArrayBufferToJson({ data }: RemoteApiResponse): unknown {
  const text = Buffer.from(data).toString('utf8');
  try {
    return text ? JSON.parse(text) : {};
  } catch {
    return { raw: text };
  }
}
