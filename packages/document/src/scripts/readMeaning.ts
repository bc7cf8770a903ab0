/*
 * Turns a markdown body into nested plain arrays in which two spellings of the same content come
 * out alike, so that they can be compared as JSON. Definitions are collected from the whole tree
 * first, since a link may stand before its definition. Then the blocks are walked, and their
 * inline content is flattened into runs of styled text. Blocks in `pelm` fences are turned into
 * markdown nodes where possible and take the same path.
 */
import type { BlockNode } from '@pelmor/contract';
import type { Definition, Nodes, Root, RootContent } from 'mdast';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { coreSchema, parseBlockFence } from '../index';
import { comparableContent } from '../markdown/haveSameContent';
import { NotMarkdown, writeNode } from '../markdown/writeTree';

// This looks at a text with a markdown parser set up apart from the reader's, so that what the reader overlooks
// shows up as a difference.
const parser = unified().use(remarkParse).use(remarkGfm);

/**
 * Neighbouring runs differ in style; `inline` lengthens the last run instead of adding one of the
 * same style.
 */
type Runs = [style: string, text: string][];

class Meaning {
  private readonly definitions = new Map<string, Definition>();
  /**
   * Fills up while the blocks are walked, so an instance serves one tree and one call of `read`.
   */
  private readonly used = new Set<Definition>();

  constructor(private readonly tree: Root) {
    this.collect(tree);
  }

  private collect(node: Nodes) {
    // The first definition of an identifier wins, as in CommonMark; later duplicates are ignored
    // here.
    if (node.type === 'definition' && !this.definitions.has(node.identifier)) {
      this.definitions.set(node.identifier, node);
    }
    if ('children' in node) for (const child of node.children) this.collect(child);
  }

  read(): unknown[] {
    const blocks = this.tree.children.map((node) => this.block(node));
    // Has to come after the walk above, which marks the definitions in use. The rest are listed at
    // the end, so that losing one still shows, while moving one among the blocks doesn't.
    const unused = [...this.definitions.values()]
      .filter((definition) => !this.used.has(definition))
      .map(({ identifier, url, title }) => ['definition', identifier, url, title ?? null]);
    return [...blocks.filter((block) => block !== undefined), ...unused];
  }

  /**
   * Resolves a reference to its address and title, so `[a][b]` with `[b]: /x` equals `[a](/x)`:
   * both give `["/x",null]`. An empty title counts as none.
   */
  private target(node: Nodes): string {
    const found = 'identifier' in node ? this.definitions.get(node.identifier) : undefined;
    if (found) this.used.add(found);
    const { url, title } = (found ?? node) as Partial<Definition>;
    return JSON.stringify([url, title || null]);
  }

  private inline(nodes: readonly Nodes[], style: readonly string[], runs: Runs): Runs {
    for (const node of nodes) {
      const add = (text: string, ...more: string[]) => {
        // Sorted and without duplicates, so bold inside italics has the same key as italics inside
        // bold: `emphasis strong`.
        const key = [...new Set([...style, ...more])].sort().join(' ');
        const last = runs.at(-1);
        if (last?.[0] === key) last[1] += text;
        else runs.push([key, text]);
      };
      if (node.type === 'text') add(node.value);
      else if (node.type === 'inlineCode') add(node.value, 'code');
      else if (node.type === 'html') {
        // Inside a block, a footnote's mark stands as source text.
        const footnote = /^\[\^(.+)\]$/.exec(node.value)?.[1];
        if (footnote) add(footnote.toLowerCase(), 'footnote');
        else add(node.value, 'html');
      } else if (node.type === 'break') add('\u2028');
      else if (node.type === 'footnoteReference') add(node.identifier, 'footnote');
      else if (node.type === 'image' || node.type === 'imageReference') {
        add(node.alt ?? '', `image${this.target(node)}`);
      } else if (node.type === 'link' || node.type === 'linkReference') {
        const link = `link${this.target(node)}`;
        if (node.children.length === 0) add('', link);
        this.inline(node.children, [...style, link], runs);
      } else if ('children' in node) this.inline(node.children, [...style, node.type], runs);
      else add(JSON.stringify(node));
    }
    return runs;
  }

  /**
   * Cuts runs into words and white space. `a  **b**` becomes `a`, one space without style, and `b`
   * as `strong`. It doesn't matter, then, whether a space stands inside or outside the marks, or
   * where a line is wrapped. A space at the very start or end is dropped.
   */
  private phrasing(nodes: readonly Nodes[]): unknown[] {
    const runs = this.inline(nodes, [], []);
    // White space has no style, and a line break is white space.
    return runs
      .flatMap(([style, text]) => text.split(/(\s+)/).map((part) => [part.trim() ? style : '', part]))
      .filter(([style, part]) => part !== '' || style !== '')
      .map(([style, part]) => [style, part?.includes('\u2028') ? 'break' : part?.replace(/\s+/, ' ')])
      .filter(([, part], index, all) => part !== ' ' || (index > 0 && index < all.length - 1));
  }

  private blocks(nodes: readonly Nodes[]): unknown[] {
    return nodes.map((node) => this.block(node as RootContent)).filter((block) => block !== undefined);
  }

  private block(node: RootContent): unknown {
    switch (node.type) {
      case 'paragraph': {
        const content = this.phrasing(node.children);
        // A paragraph that consists of this marker alone counts as nothing; the callers filter out
        // `undefined`.
        return content.length === 1 && JSON.stringify(content).includes('%%EMPTY_LINE%%')
          ? undefined
          : ['paragraph', content];
      }
      case 'heading':
        return ['heading', node.depth, this.phrasing(node.children)];
      case 'code':
        return node.lang === 'pelm' ? this.pelmBlock(node.value) : this.code(node);
      case 'html':
        return ['html', node.value.trim()];
      case 'list': {
        // Blank lines count for the list as a whole: one loose item makes it loose, whichever item
        // that is.
        const isLoose = node.spread || node.children.some((item) => item.spread);
        return [
          node.ordered ? `list from ${node.start}` : 'list',
          isLoose ? 'loose' : 'tight',
          node.children.map((item) => [item.checked ?? null, this.blocks(item.children)]),
        ];
      }
      case 'table':
        return [
          'table',
          (node.align ?? []).map((align) => align ?? null),
          node.children.map((row) => row.children.map((cell) => this.phrasing(cell.children))),
        ];
      case 'definition':
        // Links already carry what they point to, and `read` adds the definitions that no link
        // used.
        return undefined;
      case 'footnoteDefinition':
        return ['footnote', node.identifier, this.blocks(node.children)];
      default:
        return 'children' in node ? [node.type, this.blocks(node.children)] : [node.type];
    }
  }

  /**
   * A fence without a language equals one marked `plaintext`.
   */
  private code(node: { lang?: string | null; meta?: string | null; value: string }) {
    return ['code', node.lang || 'plaintext', node.meta ?? null, node.value];
  }

  /**
   * Compares a block by the markdown it can be written as, so a fenced block and its plain
   * markdown form give the same result. One that can't be read is compared by its source text.
   */
  private pelmBlock(body: string): unknown {
    let node: BlockNode;
    try {
      node = parseBlockFence(body, coreSchema);
    } catch {
      return ['pelm', body];
    }
    // What this version doesn't understand has to stay as it is, to the letter.
    if (node.attrs?.body === body || node.attrs?.rawText === body) return ['pelm', body];
    try {
      return this.block(writeNode(node) as RootContent);
    } catch (error) {
      // Only a block without a markdown form is compared by its own content; other errors go up to
      // the caller.
      if (error instanceof NotMarkdown) return comparableContent(node);
      throw error;
    }
  }
}

/** What a document's body says, apart from its spelling. */
export function readMeaning(body: string): unknown[] {
  return new Meaning(parser.parse(body)).read();
}
