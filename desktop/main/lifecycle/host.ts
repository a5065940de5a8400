// The host's mutable state. The functions that start, run and end the host take this object as their first argument.
import type { LeaveAnswerMessage } from '@/desktop/shared/leaving';
import type { DesktopPaymentReturn } from '@/desktop/shared/payment';
import type { AuthRevokedNotice, StorageNamespace } from '@/desktop/shared/status';
import type { Shell, ShellWindow } from '@/desktop/shell/types';
import type { DesktopAIJobWebSocket } from '../ai-jobs/ai-job-socket';
import type { DesktopExportWorker } from '../export-worker';
import type { ImageValidator } from '../image-import/image-validator';
import type { DesktopRendererServer } from '../local-protocol/renderer-server';
import type { CreateLocalMcpServer, LocalMcpServer } from '../mcp/local-mcp-server';
import type { NativeFileService } from '../native-files';
import type { DesktopRemoteApiProxy } from '../remote-api/remote-api-proxy';
import type { RendererToolBridge } from '../renderer-tool-bridge';
import type { DesktopStore } from '../store/desktop-store';
import type { PendingUpdateInstall } from '../updater/install-record';
import type { Installation } from '../updater/installation';
import type { DesktopUpdateService } from '../updater/update-service';
import type { DesktopTray } from './tray/desktop-tray';

/** The parts that exist before anything starts. */
export interface HostParts {
  readonly shell: Shell;
  readonly rendererServer: DesktopRendererServer;
  readonly rendererTools: RendererToolBridge;
  readonly exportWorker: DesktopExportWorker;
  /** Null in builds without a server for agents. */
  readonly createMcpServer: CreateLocalMcpServer | null;
}

export interface DesktopHost extends HostParts {
  /** Null in a checkout, which never updates itself. */
  installation: Installation | null;
  /** The update that this start has tried, or that is running on trial. */
  lastInstall: PendingUpdateInstall | null;
  /** A timer that runs while this version works. When it fires, the start counts as successful. */
  successTimer: NodeJS.Timeout | undefined;

  // Services, in the order of their creation
  desktopTray: DesktopTray | null;
  /** Set while the tray is being created. */
  pendingTray: Promise<DesktopTray | null> | null;
  store: DesktopStore | null;
  images: ImageValidator | null;
  remoteApi: DesktopRemoteApiProxy | null;
  aiJobWebSocket: DesktopAIJobWebSocket | null;
  nativeFiles: NativeFileService | null;
  updateService: DesktopUpdateService | null;
  /** Set when links, further starts of the application and restarts may take effect. */
  isStoreReady: boolean;

  // The main window
  currentRendererUrl: string | null;
  mainWindow: ShellWindow | null;
  /** Set while only agents have used the main window. When the user first sees it, its page reloads. */
  isMainWindowUnseen: boolean;
  /** Set once the user has seen the main window: its page may then hold unsaved work. */
  isMainWindowOpenedByUser: boolean;
  /** Set once the user has seen a window. Before that, closing a window doesn't end the host. */
  hasOpenedMainWindow: boolean;
  /** Set once the main window has shown its page in this run. */
  hasShownPage: boolean;
  canCleanupHiddenMainWindow: boolean;
  hiddenMainWindowCleanupTimer: NodeJS.Timeout | null;
  activeRendererToolCalls: number;
  /** Set once a page or tool has used the editor in this run. Later pages continue with that work. */
  hasEditorStarted: boolean;
  /** The owner of the work that the editor's page last reported. The user may change before that work does. */
  workOwner: StorageNamespace | undefined;
  /** Set after the main window's page has crashed, until a new one starts. */
  hasPageCrashed: boolean;
  /** The image that the editor showed when its page last crashed. */
  imageAtCrash: string | null;
  /** When the last tool call in the main window's page ended; 0 when there was none. */
  lastRendererToolCallAt: number;

  // Requests to the page, kept until it asks for them
  hasPendingAboutOpenRequest: boolean;
  pendingPaymentReturn: DesktopPaymentReturn | null;

  // A notice from the service, kept until the user can see it
  pendingAuthRevokedNotice: AuthRevokedNotice | null;
  /** Set while the document in the main window listens for events. */
  isMainPageListening: boolean;

  // The server for agents on this machine
  mcpServer: LocalMcpServer | null;
  localMcpEndpoint: string | null;
  /** The folder of the file from which agents read the URL of the server. */
  localMcpStateUserDataPath: string | null;
  mcpStartInFlight: boolean;
  /** Since the last successful start. */
  mcpRestartAttempts: number;
  mcpRestartTimer: NodeJS.Timeout | null;
  stopServiceSupervisor: (() => void) | null;
  hasLoggedMissingTray: boolean;

  // Questions to the user, while they are open
  /** About unsaved work. */
  leaveQuestion: Promise<boolean> | null;
  settleLeaveRequest: ((answer: LeaveAnswerMessage) => void) | null;
  unresponsivePageQuestion: Promise<boolean> | null;

  // Quitting
  /** Set when the host has failed and is telling the user why. */
  hasFailed: boolean;
  /** While set, windows don't hide in the tray, none is opened, and nothing restarts. */
  isQuitting: boolean;
  isQuittingForUpdateInstall: boolean;
  isGracefulQuitInProgress: boolean;
  hasCompletedGracefulQuit: boolean;
  hasClosedDesktopServices: boolean;
  gracefulQuitFallbackTimer: NodeJS.Timeout | null;
}

export const createDesktopHost = (parts: HostParts): DesktopHost => ({
  ...parts,
  installation: null,
  lastInstall: null,
  successTimer: undefined,
  desktopTray: null,
  pendingTray: null,
  store: null,
  images: null,
  remoteApi: null,
  aiJobWebSocket: null,
  nativeFiles: null,
  updateService: null,
  isStoreReady: false,
  currentRendererUrl: null,
  mainWindow: null,
  isMainWindowUnseen: false,
  isMainWindowOpenedByUser: false,
  hasOpenedMainWindow: false,
  hasShownPage: false,
  canCleanupHiddenMainWindow: false,
  hiddenMainWindowCleanupTimer: null,
  activeRendererToolCalls: 0,
  hasEditorStarted: false,
  workOwner: undefined,
  hasPageCrashed: false,
  imageAtCrash: null,
  lastRendererToolCallAt: 0,
  hasPendingAboutOpenRequest: false,
  pendingPaymentReturn: null,
  pendingAuthRevokedNotice: null,
  isMainPageListening: false,
  mcpServer: null,
  localMcpEndpoint: null,
  localMcpStateUserDataPath: null,
  mcpStartInFlight: false,
  mcpRestartAttempts: 0,
  mcpRestartTimer: null,
  stopServiceSupervisor: null,
  hasLoggedMissingTray: false,
  leaveQuestion: null,
  settleLeaveRequest: null,
  unresponsivePageQuestion: null,
  hasFailed: false,
  isQuitting: false,
  isQuittingForUpdateInstall: false,
  isGracefulQuitInProgress: false,
  hasCompletedGracefulQuit: false,
  hasClosedDesktopServices: false,
  gracefulQuitFallbackTimer: null,
});

export const isEnding = ({ isQuitting, hasClosedDesktopServices }: DesktopHost): boolean =>
  isQuitting || hasClosedDesktopServices;

/** The main window, unless it is gone. */
export const getMainWindow = ({ mainWindow }: DesktopHost): ShellWindow | null =>
  mainWindow && !mainWindow.isDestroyed ? mainWindow : null;
