import { messageOf, type PelmBlock } from '@pelmor/contract';
import { describeBrokenBlock, readBlocks } from '../blocks/readBlocks';
import {
  childrenOf,
  findBlockByUid,
  getSectionBlocksByUid,
  type LinkableNode,
  withoutLeadingSeparator,
} from './findBlocks';
import { linkedBlockKey, normalizeProjectPath } from './projectPath';

export interface ProjectFileReader {
  /** The text of a file of the project, by its project-relative path; null when it can't be read. */
  readFile(path: string): Promise<string | null>;
}

/** A link that brought nothing, or not all that it names, and why. */
export interface LinkProblem {
  type: 'linkedBlock' | 'linkedFile';
  originalFile: string;
  /** The uid of the block or section that the link names. */
  uid?: string;
  message: string;
}

export interface LinkOptions {
  /** Called for every link that can't be followed. */
  onProblem?: ((problem: LinkProblem) => void) | undefined;
  /** One for all calls that expand a part of the same document. */
  progress?: LinkProgress | undefined;
}

export interface BlockCache<Node> {
  /** Keys come from `linkedBlockKey`. */
  get(key: string): Node | undefined;
  set(key: string, node: Node): void;
}

/** How many links may lead from one to the next. */
const maximumDepth = 10;
// Documents that link each other many times over grow without end before they get deep.
const maximumLinks = 10_000;
/** Each link copies what it brings: a short document with many links to a long one would fill the memory. */
const maximumNodes = 1_000_000;

class BrokenLink extends Error {}

function markImported<Node extends LinkableNode>(node: Node, importedFrom: string): Node {
  const content = childrenOf(node).map((child) => markImported(child, importedFrom));
  return {
    ...node,
    attrs: { ...node.attrs, importedFrom },
    ...(Array.isArray(node.content) ? { content } : {}),
  };
}

function holdsLinkedBlock(node: LinkableNode): boolean {
  return node.type === 'linkedBlock' || childrenOf(node).some(holdsLinkedBlock);
}

const countNodes = (nodes: readonly LinkableNode[]): number =>
  nodes.reduce((sum, node) => sum + countNodes(childrenOf(node)), nodes.length);

function takenByLink<Node extends LinkableNode>(nodes: readonly Node[], sectionUid: unknown): Node[] {
  return sectionUid ? getSectionBlocksByUid(nodes, String(sectionUid)) : withoutLeadingSeparator(nodes);
}

function problemOf({ type, attrs }: LinkableNode, message: string): LinkProblem {
  const uid = attrs?.blockUid ?? attrs?.sectionUid;
  const originalFile = String(attrs?.originalFile ?? '');
  return { type: type as LinkProblem['type'], originalFile, ...(uid ? { uid: String(uid) } : {}), message };
}

interface Source<Node> {
  text: string;
  nodes: Node[];
  /** Also those that can't be read; see `writtenIn`. */
  written?: PelmBlock[];
}

/** Read once, since thousands of links may ask. */
function writtenIn(source: Source<unknown>): PelmBlock[] {
  source.written ??= [...readBlocks(source.text)];
  return source.written;
}

/** What a link names may stand in a block that can't be read. */
function notFound(message: string, source: Source<unknown>): BrokenLink {
  const broken = describeBrokenBlock(writtenIn(source));
  return new BrokenLink(broken ? `${message.replace(/\.$/, '')}. ${broken}` : message);
}

/** What was read for a document's links so far, and how much they have brought. */
export class LinkProgress {
  readonly sources = new Map<string, Promise<Source<LinkableNode>>>();
  links = 0;
  nodes = 0;
}

/** Replaces links by copies of what they point to, for one document. Every source is read once. */
export class LinkExpander<Node extends LinkableNode> {
  private readonly progress: LinkProgress;

  constructor(
    private readonly reader: ProjectFileReader,
    private readonly parse: (text: string) => Node[],
    private readonly options: LinkOptions,
    private readonly cache?: BlockCache<Node>,
  ) {
    this.progress = options.progress ?? new LinkProgress();
  }

  private async read(file: string): Promise<Source<Node>> {
    const text = await this.reader.readFile(file).catch(() => null);
    if (text === null) throw new BrokenLink(`Failed to load linked file blocks for "${file}"`);
    return { text, nodes: this.parse(text) };
  }

  private load(file: string): Promise<Source<Node>> {
    const { sources } = this.progress;
    const source = (sources.get(file) as Promise<Source<Node>> | undefined) ?? this.read(file);
    sources.set(file, source);
    return source;
  }

  private refuseTooMany(file: string): void {
    const { links, nodes } = this.progress;
    if (links > maximumLinks || nodes > maximumNodes)
      throw new BrokenLink(`Too many links lead to "${file}"`);
  }

  private countCopy(nodes: readonly Node[], file: string): void {
    this.progress.nodes += countNodes(nodes);
    this.refuseTooMany(file);
  }

  /** Gives what a link brings, or what `otherwise` says after the problem was reported. */
  private async follow<Result>(
    link: Node,
    trail: readonly string[],
    target: (file: string, trail: readonly string[]) => Promise<Result>,
    otherwise: Result,
  ): Promise<Result> {
    const originalFile = String(link.attrs?.originalFile ?? '');
    const uid = link.attrs?.blockUid ?? link.attrs?.sectionUid;
    try {
      const file = normalizeProjectPath(originalFile);
      if (originalFile === '') throw new BrokenLink('The link names no file');
      if (!file) throw new BrokenLink(`The linked file "${originalFile}" lies outside the project`);
      const key = linkedBlockKey(file, String(uid ?? ''));
      if (trail.includes(key)) throw new BrokenLink(`The link to "${file}" leads back to itself`);
      this.progress.links += 1;
      if (trail.length > maximumDepth) throw new BrokenLink(`Too many links lead to "${file}"`);
      this.refuseTooMany(file);
      return await target(file, [...trail, key]);
    } catch (error) {
      this.options.onProblem?.(problemOf(link, messageOf(error)));
      return otherwise;
    }
  }

  /** Replaces the linked files of a list; a broken one leaves nothing. */
  async expandFiles(nodes: readonly Node[], trail: readonly string[] = []): Promise<Node[]> {
    const result: Node[] = [];
    for (const node of nodes) {
      if (node.type === 'linkedFile') result.push(...(await this.expandFile(node, trail)));
      else result.push(node);
    }
    return result;
  }

  expandFile(link: Node, trail: readonly string[] = []): Promise<Node[]> {
    const { sectionUid } = link.attrs ?? {};
    return this.follow<Node[]>(
      link,
      trail,
      async (file, next) => {
        const source = await this.load(file);
        const taken = takenByLink(source.nodes, sectionUid);
        if (sectionUid && taken.length === 0) {
          throw notFound(
            `Section "${sectionUid}" not found in linked file "${file}" — the source section may have been renamed, deleted, or reordered since this link was created.`,
            source,
          );
        }
        this.countCopy(taken, file);
        // The editor's nodes hold an unreadable block as mere text, and its request would go out without it.
        if (this.options.onProblem && !describeBrokenBlock(taken)) {
          const broken = describeBrokenBlock(takenByLink(writtenIn(source), sectionUid));
          if (broken) this.options.onProblem(problemOf(link, `${file}: ${broken}`));
        }
        const own = taken.map((node) => (node.type === 'linkedFile' ? node : markImported(node, file)));
        return this.expandFiles(own, next);
      },
      [],
    );
  }

  /** Replaces the linked blocks of a list, at any depth; a broken one stays a link. */
  async expandBlocks(nodes: readonly Node[], trail: readonly string[] = []): Promise<Node[]> {
    const result: Node[] = [];
    for (const node of nodes) result.push(await this.expandBlock(node, trail));
    return result;
  }

  private async expandBlock(node: Node, trail: readonly string[]): Promise<Node> {
    if (!holdsLinkedBlock(node)) return node;
    if (node.type !== 'linkedBlock') {
      return { ...node, content: await this.expandBlocks(childrenOf(node), trail) };
    }
    const blockUid = String(node.attrs?.blockUid ?? '');
    return this.follow<Node>(
      node,
      trail,
      async (file, next) => {
        const source = await this.findBlock(file, blockUid);
        this.countCopy([source], file);
        return markImported(await this.expandBlock(source, next), file);
      },
      node,
    );
  }

  private async findBlock(file: string, blockUid: string): Promise<Node> {
    const key = linkedBlockKey(file, blockUid);
    const cached = this.cache?.get(key);
    if (cached) return cached;
    if (blockUid === '') throw new BrokenLink(`Block with uid (none) not found in "${file}"`);
    const source = await this.load(file);
    const found = findBlockByUid(source.nodes, blockUid);
    if (!found) throw notFound(`Block with uid ${blockUid} not found in "${file}"`, source);
    this.cache?.set(key, found);
    return found;
  }
}
