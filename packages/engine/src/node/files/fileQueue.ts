import { readlinkSync, realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { enqueue } from '@pelmor/contract';

const running = new Set<Promise<unknown>>();

/** Resolves when all writes and queued changes asked for so far have ended: the process may end then. */
export async function writesSettled(): Promise<void> {
  while (running.size > 0) await Promise.all(running);
}

/**
 * Runs a task after every earlier task for the same file has ended, whether it succeeded or not. Put each
 * read-change-write of a file in here. A task may call `writeFileAtomic` for its file, but must not wait for
 * another `queueForFile` of it.
 */
export function queueForFile<Result>(path: string, task: () => Promise<Result>): Promise<Result> {
  return runQueued('change', [realTarget(path)], task);
}

/** A change of a file and the write inside it are queued apart, or they would wait for each other. */
export function runQueued<Result>(
  kind: 'change' | 'write',
  paths: readonly string[],
  task: () => Promise<Result>,
): Promise<Result> {
  const result = enqueue(
    paths.map((path) => `${kind} ${path}`),
    task,
  );
  const ended = result.then(
    () => {},
    () => {},
  );
  running.add(ended);
  void ended.then(() => running.delete(ended));
  return result;
}

/** Where a write to this path ends up: links are followed, also those whose target doesn't exist yet. */
export function realTarget(path: string): string {
  const absolute = resolve(path);
  try {
    return realpathSync(absolute);
  } catch (error) {
    if (!isMissing(error)) return absolute;
  }
  const folder = dirname(absolute);
  if (folder === absolute) return absolute;
  try {
    return realTarget(resolve(folder, readlinkSync(absolute)));
  } catch {
    return join(realTarget(folder), basename(absolute));
  }
}

export function isMissing(error: unknown): boolean {
  return error instanceof Error && 'code' in error && error.code === 'ENOENT';
}
