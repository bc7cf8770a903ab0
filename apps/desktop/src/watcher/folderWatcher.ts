import { type FSWatcher, watch } from 'node:fs';
import { lstat, readdir, stat } from 'node:fs/promises';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';

const STILL_FOR = 50;
/** Many programs save by deleting a file and making it anew. */
const GONE_FOR = 100;
/** No system tells everything that happens to the watched folder itself, such as a move of one above it. */
const ROOT_CHECKED_EVERY = 1000;
/** How many paths are looked at together, so that others get their turn at the disk. */
const ASKED_AT_ONCE = 50;
/** What `basename` gives for the top of a disk, which is its own parent and so stands among its own entries. */
const NAME_OF_A_DISK = '';
/**
 * There one watcher hears of everything below its folder, and one for each folder would do harm: Windows renames no
 * folder in which another is watched, and macOS starts all watchers anew for each that is added.
 */
const HEARS_ALL_BELOW = process.platform === 'win32' || process.platform === 'darwin';

interface Entry {
  isFolder: boolean;
  inode?: number;
  size?: number;
  changedAt?: number;
}

interface WatchedFolder {
  watcher: FSWatcher | null;
  entries: Map<string, Entry>;
  /** Another folder may have taken its place, while its watcher still hears the first one. */
  isReplaced?: boolean;
}

/** What was seen at a touched path. Each touch makes a new one, which tells `look` what was touched while it looked. */
interface Sighting {
  /** Undefined until somebody has looked. */
  entry?: Entry | null;
  since: number;
}

export interface FolderWatcherOptions {
  /** How many levels of folders below the watched one are looked into. */
  depth?: number;
  ignored: (path: string) => boolean;
  onAdded: (path: string, isFolder: boolean) => void;
  onChanged: (path: string) => void;
  onRemoved: (path: string, isFolder: boolean) => void;
  onReady?: () => void;
  onError: (failure: unknown) => void;
}

const isSame = (one: Entry | null, other: Entry | null): boolean =>
  one?.isFolder === other?.isFolder &&
  one?.inode === other?.inode &&
  one?.size === other?.size &&
  one?.changedAt === other?.changedAt;

/**
 * Tells what changes in a folder and below it, once it has been still for a moment. The system's notices only say where
 * to look: what is told is the difference between what is there and what was known, so it holds whatever happened in
 * between. Folders, and the watched one itself, may be deleted, moved and replaced at any time.
 */
export class FolderWatcher {
  private readonly folders = new Map<string, WatchedFolder>();
  /** What somebody touched, with how it looked last and since when. */
  private readonly touched = new Map<string, Sighting>();
  private readonly failures = new Set<string>();
  private timer: NodeJS.Timeout | null = null;
  private rootCheck: NodeJS.Timeout | undefined;
  private readonly root: string;
  private isClosed = false;

  constructor(
    folder: string,
    private readonly options: FolderWatcherOptions,
  ) {
    this.root = resolve(folder);
    this.folders.set(dirname(this.root), { watcher: null, entries: new Map() });
    void this.start();
  }

  close(): void {
    this.isClosed = true;
    clearInterval(this.rootCheck);
    if (this.timer) clearTimeout(this.timer);
    for (const { watcher } of this.folders.values()) watcher?.close();
  }

  private async start(): Promise<void> {
    const entry = await this.entryAt(this.root);
    if (entry && !this.isClosed) {
      this.folders.get(dirname(this.root))?.entries.set(basename(this.root), entry);
      await this.readFirst(this.root);
    }
    if (this.isClosed) return;
    this.rootCheck = setInterval(() => this.touch(this.root, false), ROOT_CHECKED_EVERY);
    this.options.onReady?.();
  }

  private async entryAt(path: string): Promise<Entry | null> {
    // Links aren't followed, but the way to the watched folder may be one.
    const found = await (path === this.root ? stat : lstat)(path).catch(() => null);
    return (
      found && {
        isFolder: found.isDirectory(),
        inode: found.ino,
        size: found.size,
        changedAt: found.mtimeMs,
      }
    );
  }

  private listen(folder: string): FSWatcher | null {
    if (HEARS_ALL_BELOW && folder !== this.root) return null;
    try {
      const watcher = watch(folder, { recursive: HEARS_ALL_BELOW }, (event, name) =>
        this.hear(folder, name, event === 'rename'),
      );
      // It hears nothing more; Windows ends it so when the folder is deleted.
      return watcher.on('error', () => this.expectOther(folder));
    } catch (failure) {
      const { code = '' } = failure as NodeJS.ErrnoException;
      // Told once, since it may fail for thousands of folders: a system has only so many watchers.
      if (code !== 'ENOENT' && !this.failures.has(code)) this.options.onError(failure);
      this.failures.add(code);
      return null;
    }
  }

  private hear(folder: string, name: string | null, mayBeReplaced: boolean): void {
    // A folder tells of itself by its own name.
    if (!name || (folder === this.root && name === basename(folder)))
      this.touch(folder, mayBeReplaced || !name);
    if (name) this.touch(join(folder, name), mayBeReplaced);
  }

  private touch(path: string, mayBeReplaced: boolean): void {
    if (path !== this.root && this.options.ignored(path)) return;
    if (mayBeReplaced) this.expectOther(path);
    this.touched.set(path, { since: Date.now() });
    this.lookAfter(0);
  }

  private expectOther(path: string): void {
    const folder = this.folders.get(path);
    if (folder) folder.isReplaced = true;
  }

  private lookAfter(delay: number): void {
    if (!this.isClosed) this.timer ??= setTimeout(() => void this.look(), delay);
  }

  private async look(): Promise<void> {
    const touched = [...this.touched];
    for (let start = 0; start < touched.length; start += ASKED_AT_ONCE) {
      const some = touched.slice(start, start + ASKED_AT_ONCE);
      const entries = await Promise.all(some.map(([path]) => this.entryAt(path)));
      if (this.isClosed) return;
      for (const [index, [path, before]] of some.entries()) {
        // Otherwise it was touched again meanwhile.
        if (this.touched.get(path) === before) this.consider(path, before, entries[index] ?? null);
      }
    }
    this.timer = null;
    if (this.touched.size > 0) this.lookAfter(STILL_FOR);
  }

  private consider(path: string, before: Sighting, entry: Entry | null): void {
    const isStill = before.entry !== undefined && isSame(before.entry, entry);
    // Folders don't wait until they are still: what comes into a new one is only heard once it is watched.
    if (entry?.isFolder || (isStill && Date.now() - before.since >= (entry ? STILL_FOR : GONE_FOR))) {
      this.touched.delete(path);
      this.take(path, entry);
    } else if (!isStill) this.touched.set(path, { entry, since: Date.now() });
  }

  /** Tells how an entry differs from what was known of it. */
  private take(path: string, entry: Entry | null): void {
    const siblings = this.folders.get(dirname(path))?.entries;
    if (!siblings) return;
    const name = basename(path);
    if (siblings.get(name)?.isFolder !== entry?.isFolder) this.forget(path);
    const known = siblings.get(name);
    if (!entry) return;
    siblings.set(name, entry);
    if (!known) this.options.onAdded(path, entry.isFolder);
    else if (!entry.isFolder && !isSame(known, entry)) this.options.onChanged(path);
    if (known?.inode !== undefined && known.inode !== entry.inode) this.expectOther(path);
    const isRead = this.folders.get(path)?.isReplaced === false;
    if (entry.isFolder && !isRead && this.isWithinReach(path)) void this.readAgain(path);
  }

  private forget(path: string): void {
    const siblings = this.folders.get(dirname(path))?.entries;
    const known = siblings?.get(basename(path));
    if (!siblings || !known) return;
    const folder = this.folders.get(path);
    for (const name of folder?.entries.keys() ?? []) this.forget(join(path, name));
    folder?.watcher?.close();
    this.folders.delete(path);
    siblings.delete(basename(path));
    this.options.onRemoved(path, known.isFolder);
  }

  private isWithinReach(folder: string): boolean {
    const level = folder === this.root ? 0 : relative(this.root, folder).split(sep).length;
    return level <= (this.options.depth ?? Number.POSITIVE_INFINITY);
  }

  private open(folder: string): WatchedFolder {
    const before = this.folders.get(folder);
    before?.watcher?.close();
    const opened = { watcher: this.listen(folder), entries: before?.entries ?? new Map(), isReplaced: false };
    this.folders.set(folder, opened);
    return opened;
  }

  private async readAgain(folder: string): Promise<void> {
    const { entries } = this.open(folder);
    const names = await readdir(folder).catch(() => []);
    if (this.isClosed) return;
    const known = [...entries.keys()].filter((name) => name !== NAME_OF_A_DISK);
    for (const name of new Set([...known, ...names])) this.touch(join(folder, name), true);
  }

  /** What is there from the start is nothing new. How it looks is asked when it is touched: there may be very much. */
  private async readFirst(folder: string): Promise<void> {
    const { entries } = this.open(folder);
    for (const found of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      // It may be gone meanwhile, and another in its place.
      if (this.isClosed || this.folders.get(folder)?.entries !== entries) return;
      const path = join(folder, found.name);
      if (this.options.ignored(path) || entries.has(found.name)) continue;
      const isFolder = found.isDirectory();
      entries.set(found.name, { isFolder });
      if (isFolder && this.isWithinReach(path)) await this.readFirst(path);
    }
  }
}
