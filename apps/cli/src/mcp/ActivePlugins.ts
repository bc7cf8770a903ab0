import { runnerPrimitives } from '../document/runPelmFile';
import { loadActivePlugins } from '../plugins/loadActivePlugins';

/** What plugins register belongs to the whole process, so a reload waits for its users, and new ones wait for it. */
export class ActivePlugins {
  /** Loaded for the first user: an agent starts the server for every session, and waits for the list of tools. */
  #ids: Promise<string[]> | undefined;
  readonly #users = new Set<Promise<unknown>>();

  async use<Result>(task: (ids: string[]) => Promise<Result>): Promise<Result> {
    const ids = this.#ids ?? this.#keep(loadActivePlugins(runnerPrimitives));
    const running = ids.then(task);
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
    const ids = await this.#keep(
      Promise.allSettled([changed]).then(() => loadActivePlugins(runnerPrimitives)),
    );
    return { result: await changed, ids };
  }

  /** Unless it fails: the file that it couldn't read may be mended before the next use. */
  #keep(ids: Promise<string[]>): Promise<string[]> {
    this.#ids = ids;
    ids.catch(() => {
      if (this.#ids === ids) this.#ids = undefined;
    });
    return ids;
  }
}
