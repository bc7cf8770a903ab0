import { lstatSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { type InheritedDocument, readBlocks } from '@pelmor/document';
import { INHERITED_DOCUMENT, readTextSync, refuseInheritedLinkOut } from '@pelmor/engine/node';
import { isPlanted } from './isPlanted';

/** Texts that were parsed before: all documents of a folder inherit the same ones. */
const parsed = new Map<string, { text: string; document: InheritedDocument }>();

/** The configuration documents that apply to a document, from its own folder up to the project's. */
export function readInheritedDocuments(documentPath: string, projectRoot: string): InheritedDocument[] {
  const found: InheritedDocument[] = [];
  let folder = dirname(resolve(documentPath));
  for (;;) {
    const document = readInheritedDocument(join(folder, INHERITED_DOCUMENT), documentPath, projectRoot);
    if (document) found.push(document);
    if (folder === resolve(projectRoot) || folder === dirname(folder)) return found;
    folder = dirname(folder);
  }
}

function readInheritedDocument(
  path: string,
  documentPath: string,
  projectRoot: string,
): InheritedDocument | undefined {
  // A link that leads nowhere is there, and fails: the request must not go out without what it should inherit.
  if (!lstatSync(path, { throwIfNoEntry: false }) || isPlanted(path, documentPath)) return undefined;
  refuseInheritedLinkOut(projectRoot, path);
  const text = readTextSync(path);
  const known = parsed.get(path);
  if (known?.text === text) return known.document;
  const document = { path, blocks: [...readBlocks(text)] };
  parsed.set(path, { text, document });
  return document;
}
