// The project's list is read without its bodies, which may be 100 MB, and they follow file by file. Such an entry is an
// outline: enough for a closed card. The search, an open card and every action need the whole entry.
import type { HistoryEntry } from '@pelmor/contract';

interface OutlinedFile {
  read: () => Promise<HistoryEntry[]>;
  reading?: Promise<void>;
  wholeById?: Map<string, HistoryEntry>;
}

/** Few, so that the page keeps drawing. */
const FILES_AT_ONCE = 6;

const fileOf = new WeakMap<HistoryEntry, OutlinedFile>();

export function markAsOutlines(entries: HistoryEntry[], read: OutlinedFile['read']): HistoryEntry[] {
  const file = { read };
  for (const entry of entries) fileOf.set(entry, file);
  return entries;
}

/** Undefined until its file has been read. An entry that the file has lost meanwhile stays as it is. */
export function wholeIfRead(entry: HistoryEntry): HistoryEntry | undefined {
  const file = fileOf.get(entry);
  return file ? file.wholeById && (file.wholeById.get(entry.id) ?? entry) : entry;
}

function readFile(file: OutlinedFile): Promise<void> {
  file.reading ??= file
    .read()
    .catch(() => [])
    .then((entries) => {
      file.wholeById = new Map(entries.map((entry) => [entry.id, entry]));
    });
  return file.reading;
}

const filesOf = (entries: HistoryEntry[]) => new Set(entries.map((entry) => fileOf.get(entry))).values();

/** Ahead of the first search, without costing a list that scrolls a frame. */
export async function readBodiesWhenIdle(entries: HistoryEntry[], isWanted: () => boolean): Promise<void> {
  for (const file of filesOf(entries)) {
    await new Promise((resolve) => requestIdleCallback(resolve));
    if (!isWanted()) return;
    if (file) await readFile(file);
  }
}

export async function readBodies(entries: HistoryEntry[], isWanted = () => true): Promise<void> {
  const files = filesOf(entries);
  const readInTurn = async () => {
    for (const file of files) if (file && isWanted()) await readFile(file);
  };
  await Promise.all(Array.from({ length: FILES_AT_ONCE }, readInTurn));
}

/** Fails where only the outline is left: without its body it is another request. */
export async function wholeEntry(entry: HistoryEntry): Promise<HistoryEntry> {
  await readBodies([entry]);
  const whole = wholeIfRead(entry);
  if (!whole || fileOf.has(whole))
    throw new Error('The entry can no longer be read from its file. Refresh the history.');
  return whole;
}
