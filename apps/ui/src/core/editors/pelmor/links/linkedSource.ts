import type { BlockNode } from '@pelmor/contract';
import { findBlockByUid, getSectionBlocksByUid, normalizeProjectPath, parseMarkdown } from '@pelmor/document';
import { useQuery } from '@tanstack/react-query';
import type { Node, Schema } from '@tiptap/pm/model';
import { bridge } from '../../../bridge';
import { cacheKeys } from '../../../cache/cacheKeys';
import { getQueryClient } from '../../../cache/queryClient';
import { cachedProject, useActiveProject } from '../../../project/useAppState';

/** The text of a document that links point to. All links to one document share one read and one parse. */
interface LinkedSource {
  text: string;
}

export async function readLinkedText(project: string | null, originalFile: unknown): Promise<string> {
  const file = normalizeProjectPath(String(originalFile ?? ''));
  if (!project || !file) throw new Error(`No active project for linked file: ${originalFile}`);
  return bridge.pelmor.getBlockContent(await bridge.utils.pathJoin(project, file));
}

export const linkedSourceQuery = (project: string | null, originalFile: unknown) => ({
  queryKey: cacheKeys.linkedBlock(project, normalizeProjectPath(String(originalFile ?? '')) ?? null),
  queryFn: async (): Promise<LinkedSource> => ({ text: await readLinkedText(project, originalFile) }),
  staleTime: 0,
  gcTime: 10 * 60_000,
  retry: false,
  retryOnMount: true,
});

const parsed = new WeakMap<
  LinkedSource,
  { schema: Schema; nodes: BlockNode[]; picked: Map<string, BlockNode[]> }
>();

function parse(source: LinkedSource, schema: Schema) {
  const known = parsed.get(source);
  if (known?.schema === schema) return known;
  const nodes = source.text.trim() ? parseMarkdown(source.text, schema).content : [];
  const made = { schema, nodes, picked: new Map<string, BlockNode[]>() };
  parsed.set(source, made);
  return made;
}

export const blocksOfSource = (source: LinkedSource, schema: Schema): BlockNode[] =>
  parse(source, schema).nodes;

/** What a link shows of its source: the same array while the source's text is the same. */
function blocksOfLink({ type, attrs }: Node, source: LinkedSource): BlockNode[] {
  const { nodes, picked } = parse(source, type.schema);
  const isBlock = type.name === 'linkedBlock';
  const uid: string | null = isBlock ? (attrs.blockUid ?? '') : attrs.sectionUid;
  if (uid === null) return nodes;
  const key = `${type.name} ${uid}`;
  const found =
    picked.get(key) ??
    (isBlock ? [findBlockByUid(nodes, uid) ?? []].flat() : getSectionBlocksByUid(nodes, uid));
  picked.set(key, found);
  return found;
}

/** The blocks of a `linkedBlock` or `linkedFile`; none while they load, or when the source can't be read. */
export function useLinkedContent(link: Node): { blocks: BlockNode[] | undefined; isLoading: boolean } {
  const { data, error, isPending } = useQuery(linkedSourceQuery(useActiveProject(), link.attrs.originalFile));
  return { blocks: data && !error ? blocksOfLink(link, data) : undefined, isLoading: isPending };
}

/** As `useLinkedContent`, from the cache alone. */
export function cachedLinkedContent(link: Node): BlockNode[] | undefined {
  const { queryKey } = linkedSourceQuery(cachedProject(), link.attrs.originalFile);
  const state = getQueryClient().getQueryState<LinkedSource>(queryKey);
  return state?.data && !state.error ? blocksOfLink(link, state.data) : undefined;
}
