import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import type { LeaveAnswerMessage } from '@/desktop/shared/leaving';
import type { DesktopPaymentReturn } from '@/desktop/shared/payment';
import type { StorageNamespace } from '@/desktop/shared/status';
import type { ShellPage } from '@/desktop/shell/types';
import type { DesktopAIJobWebSocket } from '../ai-jobs/ai-job-socket';
import type { DesktopExportWorker } from '../export-worker';
import type { ImageValidator } from '../image-import/image-validator';
import type { DesktopModelManager } from '../model-manager/model-manager';
import type { NativeFileService } from '../native-files';
import type { DesktopRemoteApiProxy } from '../remote-api/remote-api-proxy';
import type { RendererToolBridge } from '../renderer-tool-bridge';
import type { DesktopStore } from '../store/desktop-store';
import type { DesktopUpdateService } from '../updater/update-service';

/** The services and callbacks that handle the calls of pages. */
export interface DesktopIpcOptions {
  readonly store: DesktopStore;
  /** Null while the server for agents isn't running. */
  readonly getLocalMcpEndpoint: () => string | null;
  /** Called when a page requests the status. From then on the page receives events. */
  readonly onStatusRequest: (page: ShellPage) => void;
  /** Resolves when the host has ended, or the user has chosen to stay. */
  readonly quitApp: () => Promise<void>;
  readonly handleLeaveAnswer: (answer: LeaveAnswerMessage) => void;
  readonly remoteApi: DesktopRemoteApiProxy;
  readonly files: NativeFileService;
  readonly exportWorker: DesktopExportWorker;
  readonly images: ImageValidator;
  readonly rendererTools: RendererToolBridge;
  readonly updateService: DesktopUpdateService;
  readonly modelManager: DesktopModelManager;
  readonly aiJobWebSocket: DesktopAIJobWebSocket;
  /** Restarts the time after which a hidden main window counts as unused. */
  readonly keepHiddenWindow: () => void;
  readonly takeOverEditorSnapshot: () => DesktopEditorSnapshot | null;
  readonly noteUnsavedWork: (isUnsaved: boolean, owner?: StorageNamespace) => void;
  readonly consumePendingAboutOpenRequest: () => boolean;
  readonly consumePendingPaymentReturn: () => DesktopPaymentReturn | null;
  readonly openSupport: (expectedNamespace?: StorageNamespace) => Promise<void>;
}
