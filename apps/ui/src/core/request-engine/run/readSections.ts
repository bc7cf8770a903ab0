import { type BlockNode, type DocumentJson, messageOf } from '@pelmor/contract';
import {
  blockOwnership,
  type DocumentSchema,
  expandLinkedBlocksInDoc,
  expandLinkedFilesInDoc,
  type InheritedDocument,
  isPlaceholderType,
  type LinkProblem,
  LinkProgress,
  mergeInheritedBlocks,
  parseMarkdown,
  restorePreservedNodes,
} from '@pelmor/document';
import { bridge } from '../../bridge';
import { toColorIndex } from '../../editors/pelmor/sections/sectionColors';
import { sectionIndexAt, sectionsOf } from '../../editors/pelmor/sections/sections';
import type { SectionMeta } from '../stores/responseStore';
import { isRequestBlock } from './addressFields';
import { NotARequestError, RequestProblem } from './errors';
import type { RequestRun } from './RequestRun';

/** What one request is built from. */
export interface RequestSection {
  /** The key of its response: the number of the document's own section, plus a thousandth for each linked separator. */
  index: number;
  meta: SectionMeta;
  blocks: BlockNode[];
  /** Where the last of the document's own nodes ends that brought something to it. */
  end: number;
  /** Why a linked file brought nothing. */
  problem?: string;
}

const asDocument = (content: BlockNode[]): DocumentJson => ({ type: 'doc', content });

export const projectFileReader = (projectFolder: string | null | undefined) => ({
  readFile: async (path: string) =>
    projectFolder
      ? bridge.pelmor.getBlockContent(await bridge.utils.pathJoin(projectFolder, path), projectFolder)
      : null,
});

function linkOptions({ schema, projectFolder }: RequestRun, problems: string[], progress?: LinkProgress) {
  return {
    progress,
    schema,
    reader: projectFileReader(projectFolder),
    onProblem: ({ message }: LinkProblem) => problems.push(message),
  };
}

function startSection(index: number, end: number, separator?: BlockNode['attrs']): RequestSection {
  const sectionLabel = String(separator?.label ?? '');
  const meta = {
    sectionColorIndex: toColorIndex(separator?.colorIndex),
    ...(sectionLabel && { sectionLabel }),
    ...(index % 1 > 0 && { separatorUid: separator?.uid }),
  };
  return { index, meta, blocks: [], end };
}

/**
 * One of the document's own sections with its linked files expanded. Separators in those cut it into several. The
 * section is cut out first: counted in the expanded document, its number could name another request.
 */
export async function readSections(run: RequestRun, ownIndex: number): Promise<RequestSection[]> {
  const own = sectionsOf(run.doc)[ownIndex];
  if (!own) return [];
  let section = startSection(ownIndex, own.from, own.separator?.attrs);
  const sections = [section];
  const progress = new LinkProgress();
  for (const { node, pos } of own.blocks) {
    let blocks: BlockNode[] = [restorePreservedNodes(node.toJSON())];
    if (node.type.name === 'linkedFile') {
      await run.filesSaved;
      const problems: string[] = [];
      const options = linkOptions(run, problems, progress);
      blocks = (await expandLinkedFilesInDoc(asDocument(blocks), options)).content;
      section.problem ??= problems[0];
    }
    section.end = pos + node.nodeSize;
    for (const block of blocks) {
      if (block.type !== 'request-separator') section.blocks.push(block);
      else {
        section = startSection(
          Number((ownIndex + sections.length / 1000).toFixed(3)),
          section.end,
          block.attrs,
        );
        sections.push(section);
      }
    }
  }
  return sections;
}

/** One request: by a position, with the uids of the blocks around it in a linked file, or by the key of its response. */
export type SectionTarget = { pos: number; uids?: unknown[] } | { index: number; separatorUid?: unknown };

export async function findSection(run: RequestRun, target: SectionTarget): Promise<RequestSection> {
  const ownIndex = 'pos' in target ? sectionIndexAt(run.doc, target.pos) : Math.floor(target.index);
  const sections = await readSections(run, ownIndex);
  let found: RequestSection | undefined;
  if ('pos' in target) {
    const from = sections.filter(({ end }) => end > target.pos);
    const holdsBlock = ({ blocks }: RequestSection) =>
      blocks.some(({ attrs }) => target.uids?.includes(attrs?.uid));
    found = from.find(holdsBlock) ?? from[0] ?? sections.at(-1);
  } else if (target.separatorUid) {
    // The linked file may have other sections by now.
    found = sections.find(({ meta }) => meta.separatorUid === target.separatorUid);
  } else found = sections.find(({ index }) => index === target.index);
  if (!found) throw new NotARequestError();
  return found;
}

/** The section with its linked and inherited blocks. Without a linked one it would go out without its credentials. */
export async function completeSection(
  run: RequestRun,
  { blocks, problem }: RequestSection,
): Promise<DocumentJson> {
  await run.filesSaved;
  const problems = problem ? [problem] : [];
  const [{ content }, inherited] = await Promise.all([
    expandLinkedBlocksInDoc(asDocument(blocks), linkOptions(run, problems)),
    inheritedDocuments(run),
  ]);
  problems.push(...inherited.problems);
  for (const { path, blocks } of [{ path: 'this section', blocks: content }, ...inherited.documents]) {
    const obstacle = blocks.map((block) => obstacleOf(block, run.schema)).find(Boolean);
    if (obstacle) problems.push(`A block of ${path} ${obstacle} first: the request would go out without it.`);
  }
  if (problems.length > 0) throw new RequestProblem(problems.join('\n'));
  const isRequest = (block: BlockNode) => isRequestBlock(block, run.schema);
  if (!content.some(isRequest)) return asDocument(mergeInheritedBlocks(content, inherited.documents));
  // An inherited request of another protocol gives way too.
  const others = inherited.documents.map(({ path, blocks }) => ({
    path,
    blocks: blocks.filter((block) => !isRequest(block)),
  }));
  return asDocument(mergeInheritedBlocks(content, others));
}

/** Why no plugin can read a block, and what helps. */
function obstacleOf(block: BlockNode, schema: DocumentSchema): string | undefined {
  if (isUnreadable(block)) return "can't be read, or is in a merge conflict. Mend it";
  if (block.type === 'missingPluginBlock')
    return `needs the plugin "${block.attrs?.pluginId}", which isn't installed. Install it`;
  // The parser keeps a block of a type that nobody knows as code.
  if (block.type === 'codeBlock' && block.attrs?.language === 'pelm')
    return 'has a type that no plugin reads. Correct it';
  if (!isPlaceholderType(schema, block.type)) return undefined;
  const plugin = blockOwnership.get(block.type)?.pluginName ?? block.type;
  return `needs the plugin "${plugin}", which is disabled. Enable it`;
}

/** The parser keeps such a block as a paragraph of its text. */
const isUnreadable = ({ content }: BlockNode): boolean =>
  content?.[0]?.marks?.some(({ type, attrs }) => type === 'source' && (attrs?.isBlock || attrs?.isPassage)) ??
  false;

interface Inherited {
  documents: InheritedDocument<BlockNode>[];
  problems: string[];
}

/** The same for all requests of a run. */
const known = new WeakMap<RequestRun, Promise<Inherited>>();

function inheritedDocuments(run: RequestRun): Promise<Inherited> {
  const found = known.get(run) ?? readInheritedDocuments(run);
  known.set(run, found);
  return found;
}

/** From the nearest folder on. One that can't be read is a problem: it may hold the credentials. */
async function readInheritedDocuments({ schema, filePath, projectFolder }: RequestRun): Promise<Inherited> {
  const problems: string[] = [];
  if (!filePath || !projectFolder) return { documents: [], problems };
  const note = (failure: unknown) => {
    problems.push(`What the folder hands down can't be read: ${messageOf(failure)}`);
    return [];
  };
  const chain = await bridge.files.resolveInheritedChain(filePath, projectFolder).catch(note);
  const read = async (path: string) => {
    const text = await bridge.pelmor.getBlockContent(path, projectFolder);
    return [{ path, blocks: parseMarkdown(text, schema).content }];
  };
  return {
    documents: (await Promise.all(chain.reverse().map((path) => read(path).catch(note)))).flat(),
    problems,
  };
}
