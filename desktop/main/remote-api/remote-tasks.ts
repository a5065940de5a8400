/** Background requests to the service. Only the host's exit waits for them. */
export class RemoteTasks {
  readonly #pendingRemoteTasks = new Set<Promise<void>>();

  trackRemoteTask(task: Promise<unknown>): void {
    const tracked: Promise<void> = task
      .then(
        () => {},
        (error: unknown) => console.warn('Desktop remote background task failed:', error),
      )
      .finally(() => this.#pendingRemoteTasks.delete(tracked));
    this.#pendingRemoteTasks.add(tracked);
  }

  /** Never rejects, and doesn't cancel tasks after the timeout. */
  async waitForPendingRemoteTasks(timeoutMs = 3000): Promise<void> {
    const pending = [...this.#pendingRemoteTasks];
    if (pending.length === 0) return;
    let timer: NodeJS.Timeout | undefined;
    const limit = new Promise<void>((resolve) => {
      timer = setTimeout(() => {
        console.warn(`Timed out waiting for ${pending.length} Desktop remote task(s) before quit`);
        resolve();
      }, timeoutMs);
    });
    await Promise.race([Promise.all(pending), limit]);
    clearTimeout(timer);
  }
}
