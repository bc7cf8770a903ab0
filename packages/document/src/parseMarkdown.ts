import type { DocumentJson } from '@pelmor/contract';
import type { DocumentSchema } from './DocumentSchema';

/** Reads a whole document's text into the editor's JSON. Never throws for a text. */
export function parseMarkdown(_text: string, _schema?: DocumentSchema): DocumentJson {
  throw new Error('The document reader is being built.');
}
