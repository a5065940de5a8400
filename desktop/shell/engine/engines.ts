// Keeps track of the running engines. Two engines can't share a profile, so one starts only after the previous one on
// the same profile has exited.
import { rm } from 'node:fs/promises';
import { type Engine, type EngineOptions, type EngineServices, openEngine } from './engine';

interface OpenOptions extends Omit<EngineOptions, 'isHidden' | 'abortSignal'> {
  /** Called only when the engine really starts, after the previous one on the same profile has exited. */
  readonly isHidden: () => boolean;
}

export class Engines {
  readonly #profiles = new Map<string, Promise<unknown>>();
  readonly #running = new Set<Engine>();
  readonly #abortController = new AbortController();
  #cleanUp: Promise<void> | undefined;
  /** Set once the application is quitting and closes its engines. */
  isClosing = false;

  constructor(readonly services: EngineServices) {}

  async open({ isHidden, ...options }: OpenOptions): Promise<Engine> {
    const previousExit = this.#profiles.get(options.profileFolder);
    const opening = this.#open(previousExit, { ...options, isHidden });
    const ended = opening.then((engine) => engine.exited).catch(() => {});
    this.#profiles.set(options.profileFolder, ended);
    return opening;
  }

  async closeAll(): Promise<void> {
    this.isClosing = true;
    await Promise.all([...this.#running].map((engine) => engine.close()));
    this.#abortController.abort();
    await Promise.all(this.#profiles.values());
  }

  async #open(previousExit: Promise<unknown> | undefined, { isHidden, ...options }: OpenOptions): Promise<Engine> {
    // Not in the constructor: only when an engine opens is it certain that no other instance uses the folder.
    this.#cleanUp ??= rm(this.services.downloads.folder, { recursive: true, force: true });
    await Promise.all([previousExit, this.#cleanUp]);
    const { signal: abortSignal } = this.#abortController;
    abortSignal.throwIfAborted();
    const engine = await openEngine(this.services, { ...options, isHidden: isHidden(), abortSignal });
    this.#running.add(engine);
    engine.exited.then(() => this.#running.delete(engine));
    return engine;
  }
}
