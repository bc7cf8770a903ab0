import { runnerPrimitives } from '../document/runPelmFile';
import { loadActivePlugins } from '../plugins/loadActivePlugins';

/** What plugins register belongs to the whole process, so a reload waits for its users, and new ones wait for it. */
export class ActivePlugins {
  /** Loaded for the first user: an agent starts the server for every session, and waits for the list of tools. */
  #ids: Promise<string[]> | undefined;
  readonly #users = new Set<Promise<unknown>>();

  async use<Result>(task: (ids: string[]) => Promise<Result>): Promise<Result> {
    this.#ids ??= loadActivePlugins(runnerPrimitives);
    const running = this.#ids.then(task);
    this.#users.add(running);
    try {
      return await running;
    } finally {
      this.#users.delete(running);
    }
  }

  /** Changes the plugins' files while nothing uses them, and loads them anew, also when the change has failed. */
  async change<Result>(task: () => Promise<Result>): Promise<{ result: Result; ids: string[] }> {
    const changed = Promise.allSettled([this.#ids, ...this.#users]).then(task);
    this.#ids = Promise.allSettled([changed]).then(() => loadActivePlugins(runnerPrimitives));
    const ids = await this.#ids;
    return { result: await changed, ids };
  }
}
