import type { BlockNode } from '@pelmor/contract';
import { readBlock, splitBlock } from '../blocks/readBlock';
import { completeNode, type SavedStyle } from '../blocks/writeBlock';
import { addTo } from '../conflicts/addTo';
import { meaningOf, stampNames } from '../conflicts/meaningOf';
import { comparableContent } from '../markdown/haveSameContent';
import { holdsDefinitions, parseBetween } from '../parseMarkdown';
import type { DocumentSchema } from '../schema/DocumentSchema';
import { keepsUndeclared } from '../schema/preservedBlocks';
import { writeYaml } from '../yaml/writeYaml';
import { findPelmFences, type PelmFence } from './findPelmFences';
import { readFrontMatter } from './frontMatter';
import { isBlankText } from './isBlankText';
import type { WriteCache } from './WriteCache';

/** A block that the saved text has too. */
export interface SavedBlock {
  index: number;
  /** The text that it keeps; nothing when it was changed. */
  text?: string;
  /** Of a block that was changed. */
  style?: SavedStyle;
  colorIndex?: unknown;
}

const writtenEmpty = /^ +(?:importedFrom: ""|disabled: false\n +omitIfUnresolved: false)$/m;

const blockQuotes = { '|': 'literal', '>': 'folded' } as const;

function styleOf(text: string, attrs: object): SavedStyle {
  const sign = / ([|>])[-+\d]*$/m.exec(text)?.[1] as keyof typeof blockQuotes | undefined;
  return {
    writesEmpty: writtenEmpty.test(text),
    order: Object.keys(attrs),
    blockQuote: sign && blockQuotes[sign],
  };
}

const bodyOf = (block: string) => block.slice('```pelm\n'.length, -'\n```'.length);

function readBody(body: string): BlockNode | undefined {
  try {
    return splitBlock(body).rest.trim() === '' ? (readBlock(body, false) as BlockNode) : undefined;
  } catch {
    return undefined;
  }
}

const contentOf = (node: BlockNode, schema: DocumentSchema): string =>
  meaningOf(comparableContent(completeNode(node, schema)));

const contentOfAll = (nodes: readonly BlockNode[]): string => JSON.stringify(nodes.map(comparableContent));

interface ReadBlock {
  index: number;
  node: BlockNode;
}

const ownLine = (name: string) => new RegExp(`^  ${name}:.*\n`, 'm');
const attributesStart = /^attrs:(?: *\{ ?|.*\n(?: {2}uid:.*\n)?)/m;

/** Sets ids in the text of a block. Whoever calls this looks whether it came out right. */
function setStamps(text: string, node: BlockNode, stamps: Record<string, unknown>): string {
  let result = text;
  for (const name of stampNames.toReversed()) {
    const value = stamps[name] ?? undefined;
    if (value === undefined || node.attrs?.[name] === value) continue;
    const line = writeYaml({ [name]: value });
    if (ownLine(name).test(result)) result = result.replace(ownLine(name), () => `  ${line}`);
    else if (attributesStart.test(result)) {
      result = result.replace(attributesStart, (start) =>
        /\{ ?$/.test(start) ? `${start}${line.trim()}, ` : `${start}  ${line}`,
      );
    } else result = result.replace(/^type:.*\n/m, (type) => `${type}attrs:\n  ${line}`);
  }
  return result;
}

/** A node as the editor holds it: attributes that it has no room for are gone. */
function asInEditor(node: BlockNode, schema: DocumentSchema): BlockNode {
  const known = keepsUndeclared(schema, node.type) ? undefined : schema.nodes[node.type]?.spec.attrs;
  const attrs = Object.entries(node.attrs ?? {}).filter(([name]) => !known || name in known);
  const content = node.content?.map((child) => asInEditor(child, schema));
  return { ...node, attrs: Object.fromEntries(attrs), ...(content ? { content } : {}) };
}

/**
 * The text that a save replaces. What the user didn't change stays in it to the letter, with comments, quotes and the
 * order of its lines, so that a difference shows the change and nothing else.
 */
export class SavedText {
  private readonly text: string;
  private readonly fences: PelmFence[];
  private readonly byText = new Map<string, number[]>();
  private readonly byUid = new Map<unknown, ReadBlock>();
  /** Blocks without a uid, by what they say. */
  private readonly nameless = new Map<string, ReadBlock[]>();
  private readonly namelessTypes = new Set<string>();
  private readsOthers = true;
  private readonly holdsDefinitions: boolean;

  constructor(
    text: string,
    private readonly schema: DocumentSchema,
    private readonly cache: WriteCache,
  ) {
    cache.useSavedText(text);
    this.text = text.replace(/\r\n?/g, '\n');
    this.holdsDefinitions = cache.ofSavedText('definitions', () => holdsDefinitions(this.text));
    this.fences = cache.ofSavedText('fences', () => findPelmFences(this.text));
    for (const index of this.fences.keys()) addTo(this.byText, this.blockText(index), index);
  }

  private blockText(index: number): string {
    const { start = 0, end = 0 } = this.fences[index] ?? {};
    return this.text.slice(start, end);
  }

  get length(): number {
    return this.fences.length;
  }

  /** The place of a block that is written as before. Ask this for all blocks before `findSame`. */
  findWritten(text: string): SavedBlock | undefined {
    const index = this.byText.get(text)?.shift();
    return index === undefined ? undefined : { index, text };
  }

  /** A block that was changed, or that says the same in other words or without the ids that a save adds. */
  findSame(node: BlockNode, stamps: Record<string, unknown>): SavedBlock | undefined {
    if (this.readsOthers) this.readOthers();
    this.readsOthers = false;
    const own = this.byUid.get(stamps.uid);
    // In a text that was written by hand, most blocks are prose and have nothing to be compared with.
    if (!own && !this.namelessTypes.has(node.type)) return undefined;
    const content = this.contentOf(node);
    const block = own ?? this.nameless.get(content)?.shift();
    if (!block) return undefined;
    const saved = this.blockText(block.index);
    if (!this.isSame(block.node, content)) {
      const { attrs = {} } = block.node;
      return { index: block.index, style: styleOf(saved, attrs), colorIndex: attrs.colorIndex };
    }
    const stamping = `stamped ${block.index} ${stampNames.map((name) => stamps[name])}`;
    const text = this.cache.ofSavedText(stamping, () => setStamps(saved, block.node, stamps));
    const attrs = (text === saved ? block.node : this.read(text))?.attrs ?? {};
    const isStamped = stampNames.every((name) => (attrs[name] ?? null) === (stamps[name] ?? null));
    return { index: block.index, ...(isStamped ? { text } : {}) };
  }

  private isSame(saved: BlockNode, content: string): boolean {
    return this.contentOf(saved) === content || this.contentInEditor(saved) === content;
  }

  private contentOf(node: BlockNode): string {
    return this.cache.ofNodes([node], 'content', () => contentOf(node, this.schema));
  }

  private contentInEditor(node: BlockNode): string {
    return this.cache.ofNodes([node], 'in editor', () =>
      contentOf(asInEditor(node, this.schema), this.schema),
    );
  }

  private read(block: string): BlockNode | undefined {
    return this.cache.ofSavedText(block, () => readBody(bodyOf(block)));
  }

  /** Reads the blocks that `findWritten` has left. */
  private readOthers() {
    for (const [text, indices] of this.byText) {
      const node = indices.length > 0 && /^```pelm\n[\s\S]*\n```$/.test(text) ? this.read(text) : undefined;
      if (!node) continue;
      for (const index of indices) {
        if (node.attrs?.uid) this.byUid.set(node.attrs.uid, { index, node });
        else {
          this.namelessTypes.add(node.type);
          addTo(this.nameless, this.contentInEditor(node), { index, node });
        }
      }
    }
  }

  /**
   * What stands between two blocks, or around them (-1, `length`), if they are neighbours and it says what the nodes
   * say; otherwise what was written.
   */
  between(
    last: number | undefined,
    next: number | undefined,
    nodes: readonly BlockNode[],
    written: string,
  ): string {
    if (last === undefined || next !== last + 1) return written;
    const start = last < 0 ? this.findStart() : this.fences[last]?.end;
    const text = this.text.slice(start, this.fences[next]?.start);
    if (text === written || (!isBlankText(text) && this.holdsDefinitions)) return written;
    const read = this.cache.ofSavedText(`after ${last}`, () =>
      contentOfAll(parseBetween(text, last >= 0, this.schema)),
    );
    return read === this.cache.ofNodes(nodes, 'contents', () => contentOfAll(nodes)) ? text : written;
  }

  /** The line after the front matter is written with that. */
  private findStart(): number {
    const end = readFrontMatter(this.text)?.end;
    if (end === undefined) return this.text.startsWith('\uFEFF') ? 1 : 0;
    return this.text[end] === '\n' ? end + 1 : end;
  }
}
