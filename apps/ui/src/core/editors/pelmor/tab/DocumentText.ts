import type { BlockNode } from '@pelmor/contract';
import { blockOwnership, documentJsonToMarkdown, parseMarkdown, WriteCache } from '@pelmor/document';
import type { Node, Schema } from '@tiptap/pm/model';
import { buildDocument } from '../schema/buildDocument';
import { isSameDocument } from '../schema/isSameDocument';
import { isUnusedPlace } from '../schema/placeToType';

/** A text, and the document that the editor held for it. */
interface Known {
  text: string;
  /** Null for a text that the schema rejects. */
  doc: Node | null;
}

/**
 * Makes the text of a tab's document. The writer adds front matter and puts prose with ids into blocks, so a document
 * that equals the saved one must give the saved text itself, or opening it would mark it as changed.
 */
export class DocumentText {
  private saved: Known | undefined;
  private last: Known | undefined;
  /** Fixed, so that the same document gives the same text. */
  private readonly now = new Date();
  // Only changed blocks are written anew: all of a long document would make typing stutter after each pause.
  private readonly blockJson = new WeakMap<Node, BlockNode>();
  private readonly cache = new WriteCache();

  constructor(
    private readonly schema: Schema,
    private readonly version: string | undefined,
  ) {}

  /** Notes the document that the editor has made of a text. */
  loaded(text: string, doc: Node): void {
    this.last = { text, doc };
  }

  /** Notes that the saved text won't do any longer, although only ids differ: a link needs one of them. */
  requireIds(doc: Node, savedText: string): string {
    this.saved = { text: savedText, doc: null };
    return this.write(doc, savedText);
  }

  of(doc: Node, savedText: string | undefined): string {
    if (savedText !== undefined && savedText !== this.saved?.text) this.saved = this.find(savedText);
    const same = [this.saved, this.last].find((known) => known?.doc && isSameDocument(doc, known.doc));
    return same ? same.text : this.write(doc, savedText);
  }

  /** Works on the text for a moment; false while some is left to do. At the first draft, all blocks are new. */
  prepare(doc: Node, savedText: string | undefined, milliseconds: number): boolean {
    const end = performance.now() + milliseconds;
    const areWritten = doc.children.every((block) => {
      if (this.blockJson.has(block)) return true;
      this.writeBlocks([block]);
      return performance.now() < end;
    });
    return areWritten && this.cache.tryWithin(milliseconds, () => this.of(doc, savedText)) !== undefined;
  }

  private write(doc: Node, savedText = this.last?.text): string {
    const blocks = doc.children.filter((block) => !isUnusedPlace(block));
    const text = this.writeBlocks(blocks, savedText);
    this.last = { text, doc };
    return text;
  }

  private writeBlocks(blocks: readonly Node[], savedText?: string): string {
    const { version, now, cache, blockJson } = this;
    const content = blocks.map((block) => {
      const json: BlockNode = blockJson.get(block) ?? block.toJSON();
      blockJson.set(block, json);
      return json;
    });
    const options = { savedText, version, now, cache, owners: blockOwnership };
    return documentJsonToMarkdown({ type: 'doc', content }, this.schema, options);
  }

  private find(text: string): Known {
    if (this.last?.text === text) return this.last;
    try {
      return { text, doc: buildDocument(parseMarkdown(text, this.schema), this.schema, text) };
    } catch {
      return { text, doc: null };
    }
  }
}
