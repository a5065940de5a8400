// Keeps track of the engines that run. Two of them can't share a profile, also not for the moment that one needs to end.
import { type Engine, type EngineOptions, type EngineServices, openEngine } from './engine';

export class Engines {
  readonly #profiles = new Map<string, Promise<unknown>>();
  readonly #opening = new Set<Promise<Engine>>();

  /** The application ends, and its engines with it. */
  isClosing = false;

  constructor(readonly services: EngineServices) {}

  /** `isHidden` is asked when the engine's turn has come. */
  open({ isHidden, ...options }: Omit<EngineOptions, 'isHidden'> & { isHidden: () => boolean }): Promise<Engine> {
    const before = this.#profiles.get(options.profileFolder);
    const opening = Promise.resolve(before).then(() => openEngine(this.services, { ...options, isHidden: isHidden() }));
    const ended = opening.then((engine) => engine.exited).catch(() => {});
    this.#profiles.set(options.profileFolder, ended);
    this.#opening.add(opening);
    ended.then(() => this.#opening.delete(opening));
    return opening;
  }

  /** Also those that are about to open. */
  async closeAll(): Promise<void> {
    this.isClosing = true;
    await Promise.allSettled([...this.#opening].map(async (opening) => (await opening).close()));
  }
}
