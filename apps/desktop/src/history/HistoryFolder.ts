import { mkdir, readdir, rename, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { HistoryEntry, HistoryFile } from '@pelmor/contract';
import { isRecord } from '@pelmor/engine';
import { queueForFile, readIfThere, refuseLinkOut, writeFileAtomic } from '@pelmor/engine/node';
import { pathExists } from '../disk/pathExists';
import { ensurePelmorGitignore } from '../git/gitignore';
import { messageOf } from '../log/appLogger';
import { setAside } from '../storage/jsonFile';
import { applyRetention, retentionCutoff } from './applyRetention';
import { historyFileName, isHashedFileName, legacyHistoryFileName, normalizePath } from './historyFileName';
import { readOutlines } from './readOutlines';
import { withAttachmentHashes } from './withAttachmentHashes';
import { withoutBodies } from './withoutBodies';

const HISTORY_FILE_VERSION = '1.0.0';
const [LIST_START, LIST_END] = ['\n  "entries": [\n', '\n  ]\n}'];

/** The projects whose `.gitignore` was brought up to date in this run. */
const ignoredProjects = new Set<string>();

class BrokenFile extends Error {}

/**
 * A project's `.pelmor/history`, with one file for each document. All changes share one queue, since taking over a
 * file touches two names; quitting waits for it.
 */
export class HistoryFolder {
  private readonly folder: string;

  constructor(
    private readonly project: string,
    private readonly retentionDays: number,
  ) {
    this.folder = join(project, '.pelmor', 'history');
  }

  read(document: string): Promise<HistoryFile> {
    return this.queued(async () => this.withoutExpired((await this.locate(document)).file));
  }

  append(document: string, entry: HistoryEntry): Promise<HistoryEntry> {
    return this.queued(async () => {
      await this.ensureFolder();
      const complete = await withAttachmentHashes(entry, this.project);
      if (await this.putInFront(document, complete)) return complete;
      const { name, file } = await this.locate(document);
      // An adapter may take longer over an earlier entry.
      const sorted = [complete, ...file.entries].sort((one, other) => other.timestamp - one.timestamp);
      const entries = applyRetention(sorted, this.retentionDays);
      await this.write(name, { ...file, entries });
      return complete;
    });
  }

  /** Without `ids`, all of them. */
  remove(document: string, ids?: ReadonlySet<string>): Promise<void> {
    return this.queued(async () => {
      const { name, file } = await this.locate(document);
      const entries = ids ? file.entries.filter(({ id }) => !ids.has(id)) : [];
      if (entries.length < file.entries.length) await this.write(name, { ...file, entries });
    });
  }

  async list(): Promise<string[]> {
    await refuseLinkOut(this.project, this.folder);
    if (!(await pathExists(this.folder))) return [];
    return (await readdir(this.folder)).filter((name) => name.endsWith('.json'));
  }

  /** Files are replaced whole, so only one that must be changed waits in the queue. */
  async readListed(name: string): Promise<HistoryFile | null> {
    const file = await this.parse(name).catch(() => null);
    if (file?.filePath && name === legacyHistoryFileName(file.filePath)) return this.read(file.filePath);
    const current = file ?? (await this.queued(() => this.load(name)));
    return current && this.withoutExpired(current);
  }

  /** A file as it is stored, and the time before which entries have expired. Null for one under an older name. */
  async readUnparsed(name: string): Promise<{ bytes: Buffer; cutoff: number } | null> {
    const bytes = isHashedFileName(name) ? await this.bytesOf(name) : null;
    return bytes ? { bytes, cutoff: retentionCutoff(this.retentionDays) } : null;
  }

  /** Like `readUnparsed`, without the bodies. */
  async readOutlines(names: string[]): Promise<{ texts: (string | null)[]; cutoff: number }> {
    await refuseLinkOut(this.project, this.folder);
    const paths = names.map((name) => (isHashedFileName(name) ? join(this.folder, basename(name)) : null));
    return { texts: await readOutlines(paths), cutoff: retentionCutoff(this.retentionDays) };
  }

  clearListed(name: string): Promise<void> {
    return this.queued(async () => {
      const file = await this.load(name);
      if (file?.entries.length) await this.write(name, { ...file, entries: [] });
    });
  }

  private queued<Result>(task: () => Promise<Result>): Promise<Result> {
    return queueForFile(this.folder, task);
  }

  /** Responses hold tokens: nothing is recorded where git could take it. */
  private async ensureFolder(): Promise<void> {
    await refuseLinkOut(this.project, this.folder);
    if (ignoredProjects.has(this.project) && (await pathExists(this.folder))) return;
    await ensurePelmorGitignore(this.project);
    await mkdir(this.folder, { recursive: true });
    ignoredProjects.add(this.project);
  }

  /**
   * The usual append, to a file of ours that needs no other change. Its bodies are copied unread: parsing and writing
   * megabytes of them would hold up the next request.
   */
  private async putInFront(document: string, entry: HistoryEntry): Promise<boolean> {
    const name = await this.nameOf(document);
    const stored = await this.bytesOf(name);
    const alone = toText({ version: HISTORY_FILE_VERSION, filePath: document, entries: [entry] });
    const head = Buffer.from(alone.slice(0, alone.indexOf(LIST_START) + LIST_START.length));
    if (!stored?.subarray(0, head.length).equals(head)) return false;

    const times = timesIn(stored);
    const cutoff = retentionCutoff(this.retentionDays);
    if (times.length === 0 || !times.every((time) => time >= cutoff && time <= entry.timestamp)) return false;
    const front = Buffer.from(`${alone.slice(0, -LIST_END.length)},\n`);
    await this.store(name, Buffer.concat([front, stored.subarray(head.length)]));
    return true;
  }

  private async nameOf(document: string): Promise<string> {
    const asWritten = historyFileName(document, { asWritten: true });
    return (await pathExists(join(this.folder, asWritten))) ? asWritten : historyFileName(document);
  }

  /** A document's file and its name; one under the older name is taken over. */
  private async locate(document: string): Promise<{ name: string; file: HistoryFile }> {
    const asWritten = historyFileName(document, { asWritten: true });
    let name = await this.nameOf(document);
    let file = await this.load(name);
    if (file && (await areTwoDocuments(file.filePath, document))) {
      // A path in lower case has only one name, so the other document moves to its second.
      const othersName = historyFileName(file.filePath, { asWritten: true });
      if (name === asWritten) await rename(join(this.folder, name), join(this.folder, othersName));
      [name, file] = [asWritten, null];
    }

    const legacyName = legacyHistoryFileName(document);
    const legacy = await this.parse(legacyName).catch(() => null);
    if (legacy?.filePath === document) {
      if (!file) await this.write(name, legacy);
      file ??= legacy;
      await rm(join(this.folder, legacyName));
    }
    const { version = HISTORY_FILE_VERSION, entries = [] } = file ?? {};
    return { name, file: { version, filePath: document, entries } };
  }

  /** They stay in the file until the next entry comes: a clock that is ahead for a moment must not delete them. */
  private withoutExpired(file: HistoryFile): HistoryFile {
    return { ...file, entries: applyRetention(file.entries, this.retentionDays) };
  }

  /** Sets aside what doesn't parse, and fails for what can't be read: neither is ever written over. */
  private async load(name: string): Promise<HistoryFile | null> {
    try {
      return await this.parse(name);
    } catch (failure) {
      if (!(failure instanceof BrokenFile)) throw failure;
      const path = join(this.folder, basename(name));
      await setAside(path, failure.message);
      if (await pathExists(path)) throw new Error(`${path} is damaged and could not be set aside.`);
      return null;
    }
  }

  private async bytesOf(name: string) {
    const path = join(this.folder, basename(name));
    await refuseLinkOut(this.project, path);
    return readIfThere(path);
  }

  private async parse(name: string): Promise<HistoryFile | null> {
    const bytes = await this.bytesOf(name);
    if (!bytes) return null;
    try {
      return toHistoryFile(JSON.parse(bytes.toString()));
    } catch (failure) {
      // The parser's own words quote the text, and with it perhaps a token.
      throw new BrokenFile(failure instanceof SyntaxError ? 'It is not valid JSON.' : messageOf(failure));
    }
  }

  private write(name: string, file: HistoryFile): Promise<void> {
    return this.store(name, toText(file));
  }

  private async store(name: string, content: string | Buffer): Promise<void> {
    const path = join(this.folder, basename(name));
    await refuseLinkOut(this.project, path);
    await writeFileAtomic(path, content, { mode: 0o600 });
  }
}

const toText = ({ version, filePath, entries }: HistoryFile): string =>
  JSON.stringify({ version, filePath, entries }, null, 2);

/** Empty for a file that is damaged. */
function timesIn(stored: Buffer): number[] {
  try {
    return toHistoryFile(JSON.parse(withoutBodies(stored))).entries.map(({ timestamp }) => timestamp);
  } catch {
    return [];
  }
}

function toHistoryFile(stored: unknown): HistoryFile {
  const listed = isRecord(stored) && (stored.entries ?? []);
  if (!isRecord(stored) || !Array.isArray(listed)) throw new Error('It holds no list of entries.');
  const entries = listed
    .filter((entry) => isRecord(entry) && Number.isFinite(entry.timestamp))
    .map((entry, index, all) =>
      typeof entry.id === 'string' ? entry : { ...entry, id: `${entry.timestamp}-${all.length - index}` },
    );
  return {
    version: typeof stored.version === 'string' ? stored.version : HISTORY_FILE_VERSION,
    filePath: typeof stored.filePath === 'string' ? stored.filePath : '',
    entries,
  };
}

/** Where the file system ignores letter case, two spellings are one document. */
async function areTwoDocuments(owner: string, document: string): Promise<boolean> {
  if (normalizePath(owner) === normalizePath(document)) return false;
  const [one, other] = await Promise.all([owner, document].map((path) => stat(path).catch(() => null)));
  return one != null && one.ino !== other?.ino;
}
