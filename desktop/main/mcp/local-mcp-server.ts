// The interface of the local MCP server, through which agents on this machine use the application.
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import type { MaterialChange } from '@/desktop/shared/materials';
import type { AIQueuedEvent, McpToolResult } from '@/desktop/shared/mcp';
import type { PlatformPreset } from '@/lib/generator/presets/types';
import type { DesktopExportWorker } from '../export-worker';
import type { ImageValidator } from '../image-import/image-validator';
import type { NativeFileService } from '../native-files';
import type { DesktopRemoteApiProxy } from '../remote-api/remote-api-proxy';
import type { DesktopStore } from '../store/desktop-store';

export interface LocalMcpServerOptions {
  readonly store: DesktopStore;
  /** Runs a tool in the editor's page. */
  readonly callRendererTool: (name: string, args: Readonly<Record<string, unknown>>) => Promise<McpToolResult>;
  readonly notifyEditorSnapshotUpdated: (snapshot: DesktopEditorSnapshot) => void;
  readonly notifyMaterialsChanged: (change: MaterialChange) => void;
  readonly notifyAIQueued: (event: AIQueuedEvent) => void;
  readonly exportWorker: DesktopExportWorker;
  readonly images: ImageValidator;
  readonly files: NativeFileService;
  readonly remoteApi: DesktopRemoteApiProxy;
  readonly presets: readonly PlatformPreset[];
  /** Called for errors of the server after it has started. */
  readonly onServerError: (error: unknown) => void;
}

export interface LocalMcpServer {
  /** Starts listening and resolves to the endpoint's URL. */
  start(): Promise<string>;
  isRunning(): boolean;
  /** Drops every open connection. */
  close(): void;
}

/** May be asynchronous, to load the server's code on demand. */
export type CreateLocalMcpServer = (options: LocalMcpServerOptions) => LocalMcpServer | Promise<LocalMcpServer>;
