// The application as a whole: its name, its folders, and how it quits.
import { resolve } from 'node:path';
import { Emitter } from './emitter';
import { getDisplayName, hasDisplay } from './engine/display';
import { createFolder, findFolders } from './folders';
import { acquireInstanceLock, type InstanceLock } from './instance';
import type { StartRequest } from './instance-server';
import { registerLinkScheme } from './links';
import { adoptSession, pickSession } from './session';
import type { AppEvents, AppFolder, ShellApp } from './types';

export interface AppOptions {
  /** The initial name. The folders keep it when the name changes. */
  readonly name: string;
  readonly id: string;
  readonly version: string;
  readonly applicationFolder: string;
  /** The path of a PNG file. */
  readonly icon: string;
}

/** What the application needs from its windows in order to quit. */
export interface AppWindows {
  /** Returns false when a listener keeps a window open. */
  askToCloseAll(): boolean;
  destroyAll(): void;
  /** Resolves when all processes of the windows have ended. */
  endEngines(): Promise<void>;
}

/** The process that the application runs in. */
export interface AppProcess {
  readonly platform: NodeJS.Platform;
  readonly env: Record<string, string | undefined>;
  on(signal: 'SIGINT' | 'SIGTERM' | 'SIGHUP', listener: () => void): unknown;
  exit(code: number): void;
}

const SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const;

export class HostApp implements ShellApp {
  name: string;
  id: string;
  isReady = false;
  readonly version: string;
  readonly platform: NodeJS.Platform;
  readonly isPackaged: boolean;
  readonly events = new Emitter<AppEvents>();
  readonly on = this.events.on.bind(this.events);
  readonly #ready: Promise<void>;
  readonly #folders: Readonly<Record<AppFolder, string>>;
  #lock: InstanceLock | null = null;
  #isClosingWindows = false;
  #isEnding = false;
  #wasSignalled = false;

  constructor(
    private readonly options: AppOptions,
    start: () => Promise<void>,
    private readonly windows: AppWindows,
    private readonly process: AppProcess,
  ) {
    this.name = options.name;
    this.id = options.id;
    this.version = options.version;
    this.platform = process.platform;
    this.isPackaged = process.env.GLIMBRA_DESKTOP_DEV !== '1';
    const folders = findFolders({ name: options.name, platform: process.platform, env: process.env });
    this.#folders = { ...folders, application: options.applicationFolder };
    // An update starts the next version in another working folder, where relative paths would lead to other data, or to
    // no browser. A browser without a path is the name of a program, which the system finds by itself.
    const { GLIMBRA_DESKTOP_USER_DATA: userData, GLIMBRA_DESKTOP_BROWSER: browser } = process.env;
    if (userData) process.env.GLIMBRA_DESKTOP_USER_DATA = folders.userData;
    if (browser && /[\\/]/.test(browser)) process.env.GLIMBRA_DESKTOP_BROWSER = resolve(browser);
    // Deferred, so that the host's first steps run before the application is ready.
    this.#ready = Promise.resolve()
      .then(start)
      .then(() => {
        this.isReady = true;
      });
    this.#ready.catch(() => {}); // callers of `whenReady` get the error
    for (const signal of SIGNALS) process.on(signal, () => this.#onSignal());
  }

  whenReady(): Promise<void> {
    return this.#ready;
  }

  folder(name: AppFolder): string {
    return name === 'application' ? this.#folders.application : createFolder(this.#folders[name]);
  }

  registerLinkScheme(scheme: string, launch?: { readonly executable: string; readonly args: readonly string[] }): void {
    const { id: appId, name: appName } = this;
    const ownLaunch = { executable: process.execPath, args: process.argv.slice(1, 2) };
    registerLinkScheme({ scheme, appId, appName, icon: this.options.icon, launch: launch ?? ownLaunch });
  }

  async requestSingleInstanceLock(): Promise<boolean> {
    this.#lock = await acquireInstanceLock({
      folder: this.folder('userData'),
      request: { commandLine: process.argv, session: pickSession(process.env) },
      onSecondInstance: (request) => this.#onSecondInstance(request),
    });
    return this.#lock !== null;
  }

  releaseSingleInstanceLock(): void {
    this.#lock?.release();
    this.#lock = null;
  }

  stopAcceptingInstances(): void {
    this.#lock?.stopAccepting();
  }

  async #onSecondInstance({ commandLine, session }: StartRequest): Promise<void> {
    const { env } = this.process;
    // A user who starts the application in a remote session can't see windows on the local screen.
    const isSameDisplay = getDisplayName('x11', session) === getDisplayName('x11', env);
    if (!isSameDisplay || !(await hasDisplay(this.process))) {
      const previousSession = pickSession(env);
      adoptSession(env, session);
      if (!(await hasDisplay(this.process))) adoptSession(env, previousSession);
    }
    this.events.emit('second-instance', { commandLine });
  }

  /** Called when the last window has closed. No event is emitted while the application closes the windows itself. */
  onAllWindowsClosed(): void {
    if (!this.#isClosingWindows) this.events.emit('all-windows-closed');
  }

  quit(): void {
    if (this.#isClosingWindows || !this.#mayQuit()) return;
    this.#isClosingWindows = true;
    const areClosed = this.windows.askToCloseAll();
    this.#isClosingWindows = false;
    if (areClosed) this.#end();
  }

  exit(code: number): void {
    if (this.#isEnding) return;
    this.#isEnding = true;
    this.#lock?.stopAccepting(); // otherwise the request of another start would be lost with this process
    // A browser that outlives its host would keep writing to its profile.
    this.windows.endEngines().then(() => {
      this.#lock?.release();
      this.process.exit(code);
    });
  }

  #mayQuit(): boolean {
    let mayQuit = true;
    const preventDefault = () => {
      mayQuit = false;
    };
    this.events.emit('before-quit', { preventDefault });
    return mayQuit;
  }

  #end(): void {
    if (this.#isEnding) return;
    this.events.emit('will-quit');
    this.exit(0);
  }

  /** Quits without asking the user, who may not see the question. A second signal can't be postponed by listeners. */
  #onSignal(): void {
    const isFirst = !this.#wasSignalled;
    this.#wasSignalled = true;
    if (isFirst && !this.#mayQuit()) return; // the listener quits later
    this.#isClosingWindows = true;
    this.windows.destroyAll();
    this.#end();
  }
}
