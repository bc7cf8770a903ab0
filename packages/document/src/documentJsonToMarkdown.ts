import type { BlockOwner, DocumentJson } from '@pelmor/contract';
import type { DocumentSchema } from './DocumentSchema';

export interface WriteOptions {
  /** The application's version, written into the front matter. */
  version?: string;
  /** The time of this save; it is only written when `savedText` names no earlier one. */
  now?: Date;
  /** The text that this save replaces: its `generatedAt` and the user's own front matter stay. */
  savedText?: string;
  /** Which plugin owns which block type. */
  owners?: ReadonlyMap<string, BlockOwner>;
}

/** Writes the editor's JSON (or its text) as a document. */
export function documentJsonToMarkdown(
  _document: DocumentJson | string,
  _schema?: DocumentSchema,
  _options: WriteOptions = {},
): string {
  throw new Error('The document writer is being built.');
}
