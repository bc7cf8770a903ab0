import { messageOf } from '@pelmor/contract';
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
}

/** What a link names may stand in a block that can't be read. */
function notFound(message: string, { text }: Source<unknown>): BrokenLink {
  const broken = describeBrokenBlock([...readBlocks(text)]);
  return new BrokenLink(broken ? `${message.replace(/\.$/, '')}. ${broken}` : message);
}

/** Replaces links by copies of what they point to, for one document. Every source is read once. */
export class LinkExpander<Node extends LinkableNode> {
  private readonly sources = new Map<string, Promise<Source<Node>>>();
  private followed = 0;

  constructor(
    private readonly reader: ProjectFileReader,
    private readonly parse: (text: string) => Node[],
    private readonly options: LinkOptions,
    private readonly cache?: BlockCache<Node>,
  ) {}

  private async read(file: string): Promise<Source<Node>> {
    const text = await this.reader.readFile(file).catch(() => null);
    if (text === null) throw new BrokenLink(`Failed to load linked file blocks for "${file}"`);
    return { text, nodes: this.parse(text) };
  }

  private load(file: string): Promise<Source<Node>> {
    const source = this.sources.get(file) ?? this.read(file);
    this.sources.set(file, source);
    return source;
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
      this.followed += 1;
      if (trail.length > maximumDepth || this.followed > maximumLinks) {
        throw new BrokenLink(`Too many links lead to "${file}"`);
      }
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
        // The editor's nodes hold an unreadable block as mere text, and its request would go out without it.
        if (this.options.onProblem && !describeBrokenBlock(taken)) {
          const broken = describeBrokenBlock(takenByLink([...readBlocks(source.text)], sectionUid));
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
