import { sep } from 'node:path';

const prefixes = new Set<string>();
const deletes = new Set<string>();

const set = (all: Set<string>, path: string, isOn: boolean) => {
  if (isOn) all.add(path);
  else all.delete(path);
};

/** New entries below a folder that the core itself is filling, by a clone, aren't told one by one. */
export const suppressWatcherPrefix = (prefix: string, isOn: boolean): void => set(prefixes, prefix, isOn);
/** What the core is moving to the trash is told by whoever asked for it. */
export const suppressWatcherDeletes = (path: string, isOn: boolean): void => set(deletes, path, isOn);

export const isSuppressedNew = (path: string): boolean =>
  [...prefixes].some((prefix) => path.startsWith(prefix));
export const isSuppressedDelete = (path: string): boolean =>
  [...deletes].some((deleted) => path === deleted || path.startsWith(deleted + sep));
