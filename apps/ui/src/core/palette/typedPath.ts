import { withSlashes } from '../helpers/paths';
import type { CreatedKind } from './usePaletteStore';

/** Up to and including the last "/". */
export const folderPart = (text: string): string => text.slice(0, text.lastIndexOf('/') + 1);

/** The folders and the name of what is to be created, below the project. Throws what is wrong with the text. */
export function parseTypedPath(text: string, kind: CreatedKind): { folders: string[]; name: string } {
  const folders = withSlashes(text.trim())
    .split('/')
    .filter((part) => part && part !== '.');
  if (folders.includes('..')) throw new Error('The path must stay inside the project: leave out "..".');
  const name = folders.pop();
  if (!name) throw new Error('Type a name.');
  if (kind === 'any' && !name.includes('.')) throw new Error(`Add a file extension, such as ${name}.txt.`);
  return { folders, name };
}

/** The text with its last part completed to one of `folders`, which are sorted paths. */
export function suggestFolder(text: string, folders: string[], kind: CreatedKind): string | undefined {
  const prefix = folderPart(text);
  const partial = text.slice(prefix.length).toLowerCase();
  if (!text || (kind !== 'folder' && partial.includes('.'))) return undefined;
  const found = folders.find(
    (folder) =>
      folderPart(folder) === prefix && folder.slice(prefix.length).toLowerCase().startsWith(partial),
  );
  return found && `${found}/`;
}
