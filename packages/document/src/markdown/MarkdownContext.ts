import type { DocumentMark } from '@pelmor/contract';
import type { Definition, Nodes } from 'mdast';
import type { DocumentSchema } from '../schema/DocumentSchema';
import type { SetAside } from './setAside';

/** What the conversion of one document's markdown needs at every depth. */
export class MarkdownContext {
  private readonly definitions = new Map<string, Definition>();
  private readonly used = new Set<Definition>();
  private readonly needed = new Set<Definition>();

  constructor(
    readonly schema: DocumentSchema,
    readonly aside: SetAside,
    tree: Nodes,
  ) {
    this.collectDefinitions(tree);
  }

  private collectDefinitions(node: Nodes) {
    if (node.type === 'definition' && !this.definitions.has(node.identifier)) {
      this.definitions.set(node.identifier, node);
    }
    if ('children' in node) for (const child of node.children) this.collectDefinitions(child);
  }

  findDefinition(identifier: string): Definition | undefined {
    return this.definitions.get(identifier);
  }

  /**
   * Marks the definitions that live on in the links of a tree. A footnote keeps its own source text, so what that
   * refers to must stay.
   */
  noteReferences(node: Nodes, isInFootnote = false) {
    if (node.type === 'linkReference' || node.type === 'imageReference') {
      const definition = this.definitions.get(node.identifier);
      if (definition) (isInFootnote ? this.needed : this.used).add(definition);
    }
    const isFootnote = isInFootnote || node.type === 'footnoteDefinition';
    if ('children' in node) for (const child of node.children) this.noteReferences(child, isFootnote);
  }

  /** Whether a definition may go, because the links carry what it says. */
  isUsed(definition: Definition): boolean {
    return this.used.has(definition) && !this.needed.has(definition);
  }

  hasMark(type: string): boolean {
    return type in this.schema.marks;
  }

  /** The text of a node as it stands in the document. */
  sourceOf(node: Nodes): string {
    const { start, end } = node.position ?? {};
    return this.aside.restore(this.aside.text.slice(start?.offset ?? 0, end?.offset ?? 0));
  }

  sourceMark(attrs?: Record<string, unknown>): DocumentMark[] {
    return this.hasMark('source') ? [{ type: 'source', ...(attrs ? { attrs } : {}) }] : [];
  }
}
