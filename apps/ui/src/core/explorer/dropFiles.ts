/*
 * Tells drags of the tree's own rows from files of other programs, and copies the latter into a
 * folder. Entries that can be neither read nor located are reported and left out, and the rest are
 * copied in turn. Afterwards the folder is opened and read again, also when a copy failed.
 */
import { type Bridge, messageOf } from '@pelmor/contract';
import { toast } from 'sonner';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { boundBridge } from '../project/boundBridge';
import { openFolder, refreshFolders } from './folders';

/** The type of the data that dragged rows carry: their paths, as JSON. */
export const TREE_ROWS_TYPE = 'application/x-pelmor-tree-rows';

/**
 * The types are enough: browsers hide a drag's data until the drop.
 */
type Drag = { dataTransfer: Pick<DataTransfer, 'types'> | null };

export const isTreeNodeDrag = ({ dataTransfer }: Drag): boolean =>
  dataTransfer?.types.includes(TREE_ROWS_TYPE) ?? false;
/**
 * A drag that lists both types counts as one of rows.
 */
export const isOsFilesDrag = (drag: Drag): boolean =>
  (drag.dataTransfer?.types.includes('Files') ?? false) && !isTreeNodeDrag(drag);

/** A folder is dropped like a file, but has nothing to read. */
const isFile = (dropped: File): Promise<boolean> =>
  dropped
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => true,
      () => false,
    );

async function dropOne({ files }: Bridge, dropped: File, target: string): Promise<void> {
  const path = bridge.utils.getPathForFile(dropped);
  // Probing takes one byte at most, and an empty file passes too. A file is sent as its bytes, a
  // folder as its path.
  const answer = (await isFile(dropped))
    ? await files.drop(target, dropped.name, new Uint8Array(await dropped.arrayBuffer()))
    : await files.dropFolder(target, path);
  // An answer marked as kept is no failure, and the next file follows.
  if (answer.success === false && !answer.isKept) {
    throw new Error(answer.error || `Failed to upload ${dropped.name}`);
  }
}

/** Copies what was dragged here from another program into a folder, one after the other. */
export async function dropFiles(files: File[], target: string): Promise<void> {
  const core = boundBridge();
  const known: File[] = [];
  const unresolved: string[] = [];
  for (const file of files) {
    // A readable file needs no path, as its bytes are sent. A folder without one can't be copied.
    if (bridge.utils.getPathForFile(file) || (await isFile(file))) known.push(file);
    else unresolved.push(`"${file.name}"`);
  }
  if (unresolved.length > 0) {
    toast.error("Couldn't read folder path", {
      description: `${unresolved.join(', ')} could not be resolved to a real filesystem path from the drag data.`,
    });
  }
  if (known.length === 0) return;
  // The first failure ends the loop: if the second of three fails, the first stays copied and the
  // third isn't tried.
  try {
    for (const file of known) await dropOne(core, file, target);
  } catch (failure) {
    toast.error('Drop failed', { description: messageOf(failure) });
  }
  await openFolder(target);
  await Promise.all([refreshFolders(target), refresh(cacheKeys.env())]);
}
