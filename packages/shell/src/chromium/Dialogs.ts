/*
 * Puts questions about messages, files to open and places to save to Questions, and answers
 * windows that want to list or create folders while such a question is open. Before a file
 * question, the starting folder, the usual places and the recent folders are looked up on disk.
 * After it, the folder of the first chosen path moves to the front of the recent ones, which are
 * held in memory and written to a file.
 */
import type { Dirent } from 'node:fs';
import { mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, parse, resolve, sep } from 'node:path';
import type { MessageOptions, OpenOptions, SaveOptions, ShellDialogs, ShellWindow } from '../index';
import type { ChooserStart, FolderEntry, FolderListing, Place } from '../wire';
import type { ChromiumWindow } from './ChromiumWindow';
import type { Questions } from './Questions';
import type { WindowRegistry } from './WindowRegistry';

const MOST_RECENT = 6;
/** Beyond these, a folder is listed without sizes and dates, which would take longer than anybody waits. */
const MOST_DETAILS = 5000;

export class Dialogs implements ShellDialogs {
  /**
   * Null until the file has been read; from then on this list counts, and the file is only
   * written.
   */
  private recent: string[] | null = null;

  constructor(
    windows: WindowRegistry,
    private readonly questions: Questions,
    /** Remembers the folders that were chosen in. */
    private readonly file: string,
  ) {
    // Wraps a folder function so that it runs only for an open question. The window and the
    // question's id are dropped: id 7, "~" and "/tmp" become listFolder("~", "/tmp").
    const whileAsked =
      <Args extends unknown[], Result>(work: (...args: Args) => Promise<Result>) =>
      (_window: ChromiumWindow, id: unknown, ...args: unknown[]) => {
        if (!questions.isOpen(id as number)) throw new Error('No file is being chosen.');
        return work(...(args as Args));
      };
    windows.answer('listFolder', whileAsked(listFolder));
    windows.answer('createFolder', whileAsked(createFolder));
  }

  async message(parent: ShellWindow | null, options: MessageOptions, signal?: AbortSignal): Promise<number> {
    const question = { kind: 'message' as const, options };
    const answer = await this.questions.ask(parent as ChromiumWindow | null, question, signal);
    // An answer that is no number counts as cancelling. Without a cancelId that means the last
    // button, index 2 of three.
    return typeof answer === 'number' ? answer : (options.cancelId ?? options.buttons.length - 1);
  }

  async open(parent: ShellWindow | null, options: OpenOptions): Promise<string[]> {
    const start = await this.start(options.defaultPath);
    const answer = await this.questions.ask(parent as ChromiumWindow | null, {
      kind: 'open',
      options,
      start,
    });
    const paths = Array.isArray(answer) ? (answer as string[]) : [];
    // Not awaited, so the caller has its paths without waiting for the disk. An empty choice
    // leaves the recent folders as they are.
    if (paths[0]) void this.remember(dirname(paths[0]));
    return paths;
  }

  async save(parent: ShellWindow | null, options: SaveOptions): Promise<string | null> {
    const start = await this.start(options.defaultPath);
    const answer = await this.questions.ask(parent as ChromiumWindow | null, {
      kind: 'save',
      options,
      start,
    });
    const [path] = Array.isArray(answer) ? (answer as string[]) : [];
    if (path) void this.remember(dirname(path));
    return path ?? null;
  }

  private async start(defaultPath?: string): Promise<ChooserStart> {
    const recent = await this.readRecent();
    const from = recent[0] ?? homedir();
    // A relative path starts from the latest folder, an absolute one ignores it: with "/work" as
    // the latest, "b.txt" becomes "/work/b.txt".
    const path = defaultPath ? resolve(from, expandHome(defaultPath)) : from;
    const isFolder = await stat(path).then(
      (found) => found.isDirectory(),
      () => false,
    );
    // A path that is a folder is opened itself, with no name filled in. Otherwise its last part is
    // the suggested name and the nearest existing folder above it is opened. A recent root folder
    // has an empty basename, so its path serves as its name.
    return {
      folder: isFolder ? path : await nearestFolder(dirname(path)),
      name: defaultPath && !isFolder ? basename(path) : '',
      places: await usualPlaces(),
      recent: recent.map((folder) => ({ name: basename(folder) || folder, path: folder })),
      separator: sep,
    };
  }

  private async readRecent(): Promise<string[]> {
    if (!this.recent) {
      const stored = await readFile(this.file, 'utf8').then(JSON.parse, () => []);
      this.recent = Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : [];
    }
    // Folders that can't be found now are left out of the result but stay in the list, so one on a
    // drive that returns shows up again, unless remember has replaced the list meanwhile.
    const found = await Promise.all(this.recent.map((path) => stat(path).catch(() => null)));
    return this.recent.filter((_path, index) => found[index]?.isDirectory());
  }

  private async remember(folder: string): Promise<void> {
    const others = (await this.readRecent()).filter((path) => path !== folder);
    // The chosen folder was filtered out of the others first, so it moves instead of appearing
    // twice: a, b, c with b chosen becomes b, a, c. Whatever is beyond the limit falls off the
    // end.
    this.recent = [folder, ...others].slice(0, MOST_RECENT);
    await writeFile(this.file, JSON.stringify(this.recent)).catch(() => {});
  }
}

async function nearestFolder(path: string): Promise<string> {
  const found = await stat(path).catch(() => null);
  // Climbs one level at a time. A root is its own dirname, which ends the climb even where the
  // root can't be read.
  return found?.isDirectory() || dirname(path) === path ? path : nearestFolder(dirname(path));
}

async function usualPlaces(): Promise<Place[]> {
  const home = homedir();
  const places = [
    { name: 'Home', path: home },
    ...['Desktop', 'Documents', 'Downloads'].map((name) => ({ name, path: join(home, name) })),
    { name: process.platform === 'win32' ? parse(home).root : 'Computer', path: parse(home).root },
  ];
  const found = await Promise.all(places.map(({ path }) => stat(path).catch(() => null)));
  return places.filter((_place, index) => found[index]);
}

/**
 * Only a tilde that stands alone or before a slash or backslash is expanded: "~/notes" is,
 * "~other" is not. Passing homedir as a function keeps a dollar sign in its result from being read
 * as a replacement pattern.
 */
const expandHome = (path: string): string => path.replace(/^~(?=$|[\\/])/, homedir);

const REASONS: Record<string, string> = {
  ENOENT: 'does not exist',
  EACCES: 'may not be read by you',
  EPERM: 'may not be read by you',
  ENOTDIR: 'is no folder',
  EEXIST: 'already exists',
};

function sayWhy(path: string, failure: unknown): Error {
  const { code = '', message } = failure as NodeJS.ErrnoException;
  // A code without an entry above keeps the system's own message.
  return new Error(REASONS[code] ? `${path} ${REASONS[code]}.` : message);
}

async function listFolder(typed: string, from: string): Promise<FolderListing> {
  const expanded = expandHome(typed);
  const path = isAbsolute(expanded) ? resolve(expanded) : resolve(from, expanded);
  try {
    const found = await stat(path);
    // The path of a file lists the folder around it and hands back its name: "/work/a.txt" gives
    // the entries of "/work" and "a.txt" as file.
    const folder = found.isDirectory() ? path : dirname(path);
    const names = await readdir(folder, { withFileTypes: true });
    const entries = await Promise.all(
      names.map((entry, index) => describe(folder, entry, index < MOST_DETAILS)),
    );
    // Equal to the folder itself only at a root, which has no parent to go up to.
    const parent = dirname(folder);
    return {
      path: folder,
      parent: parent === folder ? null : parent,
      entries: entries.filter((entry) => entry !== null),
      ...(!found.isDirectory() && { file: basename(path) }),
    };
  } catch (failure) {
    throw sayWhy(path, failure);
  }
}

/** Follows links, so that a link to a folder opens; one that leads nowhere is left out. */
async function describe(folder: string, entry: Dirent, inDetail: boolean): Promise<FolderEntry | null> {
  const { name } = entry;
  const isHidden = name.startsWith('.');
  // Past the limit, the directory entry alone must do, and size and date stay 0. A link is still
  // looked up, because its entry doesn't tell whether it leads to a folder.
  if (!inDetail && !entry.isSymbolicLink()) {
    return { name, isHidden, isFolder: entry.isDirectory(), size: 0, modified: 0 };
  }
  const found = await stat(join(folder, name)).catch(() => null);
  return (
    found && { name, isHidden, isFolder: found.isDirectory(), size: found.size, modified: found.mtimeMs }
  );
}

async function createFolder(folder: string, name: string): Promise<string> {
  const path = join(folder, name);
  // join resolves dots and slashes, so a name that leads elsewhere shows in the parent: in
  // "/work", "a/b" has the parent "/work/a" and ".." has "/", and both are refused.
  if (dirname(path) !== resolve(folder)) throw new Error(`"${name}" is no name for a folder.`);
  try {
    // Not recursive, so a folder that exists fails with EEXIST instead of passing as new.
    await mkdir(path);
    return path;
  } catch (failure) {
    throw sayWhy(path, failure);
  }
}
