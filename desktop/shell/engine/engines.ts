// Keeps track of the engines that run. Two of them can't share a profile, also not for the moment that one needs to end.
import { rm } from 'node:fs/promises';
import { type Engine, type EngineOptions, type EngineServices, openEngine } from './engine';

interface OpenOptions extends Omit<EngineOptions, 'isHidden' | 'abandoned'> {
  /** Asked when the engine's turn has come. */
  readonly isHidden: () => boolean;
}

export class Engines {
  readonly #profiles = new Map<string, Promise<unknown>>();
  readonly #running = new Set<Engine>();
  readonly #abandon = new AbortController();
  #cleanUp: Promise<void> | undefined;
  /** The application ends, and its engines with it. */
  isClosing = false;

  constructor(readonly services: EngineServices) {}

  async open({ isHidden, ...options }: OpenOptions): Promise<Engine> {
    const before = this.#profiles.get(options.profileFolder);
    const opening = this.#open(before, { ...options, isHidden });
    const ended = opening.then((engine) => engine.exited).catch(() => {});
    this.#profiles.set(options.profileFolder, ended);
    return opening;
  }

  async closeAll(): Promise<void> {
    this.isClosing = true;
    await Promise.all([...this.#running].map((engine) => engine.close()));
    this.#abandon.abort();
    await Promise.all(this.#profiles.values());
  }

  async #open(before: Promise<unknown> | undefined, { isHidden, ...options }: OpenOptions): Promise<Engine> {
    // Only now is it sure that no other instance is at work in the same folder.
    this.#cleanUp ??= rm(this.services.downloads.folder, { recursive: true, force: true });
    await Promise.all([before, this.#cleanUp]);
    const { signal: abandoned } = this.#abandon;
    abandoned.throwIfAborted();
    const engine = await openEngine(this.services, { ...options, isHidden: isHidden(), abandoned });
    this.#running.add(engine);
    engine.exited.then(() => this.#running.delete(engine));
    return engine;
  }
}
