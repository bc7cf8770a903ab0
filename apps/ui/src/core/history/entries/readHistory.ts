import type { HistoryEntry, HistoryFile } from '@pelmor/contract';
import { bridge } from '../../bridge';

/** The core reads the next files while the page takes one, and other requests still get their turn. */
const FILES_AT_ONCE = 6;

const entriesOf = ({ filePath, entries }: HistoryFile) => entries.map((entry) => ({ ...entry, filePath }));

export function newestFirst(entries: HistoryEntry[]): HistoryEntry[] {
  const byId = new Map<string, HistoryEntry>();
  for (const entry of entries) if (!byId.has(entry.id)) byId.set(entry.id, entry);
  return [...byId.values()].sort((one, other) => other.timestamp - one.timestamp);
}

export const readHistoryFile = async (project: string, document: string): Promise<HistoryEntry[]> =>
  newestFirst(entriesOf(await bridge.history.read(project, document)));

/** Null where the core must see to the file first: it is damaged, of an older form, or holds expired entries. */
async function fetchListed(project: string, name: string): Promise<HistoryFile | null> {
  const offer = await bridge.history.offerListed(project, name);
  if (!offer) return null;
  const file: HistoryFile = await (await fetch(offer.address)).json();
  const isCurrent = ({ id, timestamp }: HistoryEntry) =>
    typeof id === 'string' && Number.isFinite(timestamp) && timestamp >= offer.cutoff;
  return typeof file.filePath === 'string' && file.entries.every(isCurrent) ? file : null;
}

const readListed = async (project: string, name: string): Promise<HistoryFile | null> =>
  (await fetchListed(project, name).catch(() => null)) ?? bridge.history.readListed(project, name);

/** A file that can't be read is left out, and told to `onFailure`. Of many files, `onNewest` gets the first early. */
export async function readAllHistory(
  project: string,
  onFailure?: (failure: unknown) => void,
  onNewest?: (entries: HistoryEntry[]) => void,
): Promise<HistoryEntry[]> {
  const names = await bridge.history.list(project);
  const files: HistoryFile[] = [];
  const readInTurn = async () => {
    for (let name = names.shift(); name; name = names.shift()) {
      const file = await readListed(project, name).catch((failure) => onFailure?.(failure));
      if (file && files.push(file) === FILES_AT_ONCE) onNewest?.(newestFirst(files.flatMap(entriesOf)));
    }
  };
  await Promise.all(Array.from({ length: FILES_AT_ONCE }, readInTurn));
  return newestFirst(files.flatMap(entriesOf));
}
