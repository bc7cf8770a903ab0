import type { HistoryEntry, HistoryFile } from '@pelmor/contract';
import { bridge } from '../../bridge';
import { markAsOutlines } from './outlines';

/** The core reads the next files while the page takes one, and other requests still get their turn. */
const [FILES_IN_A_MESSAGE, MESSAGES_AT_ONCE] = [16, 3];

const entriesOf = (file: HistoryFile | null) =>
  file?.entries.map((entry) => ({ ...entry, filePath: file.filePath })) ?? [];

export function newestFirst(entries: HistoryEntry[]): HistoryEntry[] {
  const byId = new Map<string, HistoryEntry>();
  for (const entry of entries) if (!byId.has(entry.id)) byId.set(entry.id, entry);
  return [...byId.values()].sort((one, other) => other.timestamp - one.timestamp);
}

export const readHistoryFile = async (project: string, document: string): Promise<HistoryEntry[]> =>
  newestFirst(entriesOf(await bridge.history.read(project, document)));

/** The file without its expired entries. Null where the core must see to it first, since it is of an older form. */
function ifCurrent({ entries, ...file }: HistoryFile, cutoff: number): HistoryFile | null {
  const isCurrent = ({ id, timestamp }: HistoryEntry) => typeof id === 'string' && Number.isFinite(timestamp);
  if (typeof file.filePath !== 'string' || !entries.every(isCurrent)) return null;
  return { ...file, entries: entries.filter(({ timestamp }) => timestamp >= cutoff) };
}

async function fetchWhole(project: string, name: string): Promise<HistoryFile | null> {
  const offer = await bridge.history.offerListed(project, name);
  return offer && ifCurrent(await (await fetch(offer.address)).json(), offer.cutoff);
}

async function readWhole(project: string, name: string): Promise<HistoryEntry[]> {
  const file = await fetchWhole(project, name).catch(() => null);
  return entriesOf(file ?? (await bridge.history.readListed(project, name)));
}

function parseOutline(text: string, cutoff: number): HistoryFile | null {
  try {
    return ifCurrent(JSON.parse(text), cutoff);
  } catch {
    return null;
  }
}

/** The project's entries as outlines. A file that can't be read is left out, and told to `onFailure`. */
export async function readAllHistory(
  project: string,
  onFailure: (failure: unknown) => void,
): Promise<HistoryEntry[]> {
  const waiting = await bridge.history.list(project);
  const files: HistoryEntry[][] = [];
  const readInTurn = async () => {
    while (waiting.length > 0) {
      const names = waiting.splice(0, FILES_IN_A_MESSAGE);
      const { texts, cutoff } = await bridge.history.readOutlines(project, names);
      for (const [index, name] of names.entries()) {
        const text = texts[index];
        const file = text && parseOutline(text, cutoff);
        if (file) files.push(markAsOutlines(entriesOf(file), () => readWhole(project, name)));
        else files.push(entriesOf((await bridge.history.readListed(project, name).catch(onFailure)) ?? null));
      }
    }
  };
  await Promise.all(Array.from({ length: MESSAGES_AT_ONCE }, readInTurn));
  return newestFirst(files.flat());
}
