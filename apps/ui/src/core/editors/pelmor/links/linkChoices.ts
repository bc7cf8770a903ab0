/*
 * Turns a document's nodes into entries to choose from, and a chosen entry back into nodes to
 * insert. An entry for a linked section holds just a uid, so nodesForEntry needs the same nodes
 * again to look the section up. Blocks become links one by one, while a file or linked section
 * becomes a separator followed by one import. Both ways shorten chains: a link or a lone import
 * hands on its own target.
 */
import type { BlockNode } from '@pelmor/contract';
import { getSectionBlocksByUid, withoutLeadingSeparator } from '@pelmor/document';
import { getLinkableNodeTypes, getNodeDisplayName } from '../../../../plugins/blockRegistries';
import { fileName } from '../../../helpers/paths';

// What the link picker offers of a document, and the nodes that each choice inserts. `file` is the document's path in
// the project, with a leading "/".

export type BlockEntry =
  | { kind: 'file' }
  | { kind: 'linked-section'; sectionUid: string; label: string }
  | { kind: 'section'; label: string; blocks: BlockNode[] }
  | { kind: 'block'; block: BlockNode };

const isSeparator = ({ type }: BlockNode): boolean => type === 'request-separator';

/**
 * A link counts by the block it names, other blocks by their own uid, because a new link finds its
 * source by that id. An import is left out even if its type is registered.
 */
export function getLinkableBlocks(nodes: BlockNode[]): BlockNode[] {
  const types = getLinkableNodeTypes();
  return nodes.filter(({ type, attrs }) =>
    type === 'linkedBlock' ? attrs?.blockUid : type !== 'linkedFile' && types.includes(type) && attrs?.uid,
  );
}

export function listBlockEntries(nodes: BlockNode[]): BlockEntry[] {
  const asEntries = (blocks: BlockNode[]) => blocks.map((block): BlockEntry => ({ kind: 'block', block }));
  // Without separators the document is a single request. Two linkable blocks give file, section,
  // block, block; none gives just the file.
  if (!nodes.some(isSeparator)) {
    const blocks = getLinkableBlocks(nodes);
    const section: BlockEntry[] = blocks.length > 0 ? [{ kind: 'section', label: 'Request', blocks }] : [];
    return [{ kind: 'file' }, ...section, ...asEntries(blocks)];
  }
  const entries = nodes.filter(isSeparator).flatMap(({ attrs: { uid, label } = {} }): BlockEntry[] => {
    // Drops the blocks behind this separator as well, even those that have ids.
    if (typeof uid !== 'string') return [];
    const blocks = getLinkableBlocks(getSectionBlocksByUid(nodes, uid));
    return [
      { kind: 'linked-section', sectionUid: uid, label: String(label || 'Request') },
      ...asEntries(blocks),
    ];
  });
  // Sections without ids can't be linked one by one.
  return entries.length > 0 ? entries : [{ kind: 'file' }];
}

export function blockName({ type, attrs }: BlockNode): string {
  // An empty title falls through to the display name, and that to the raw type.
  const shownType = type === 'linkedBlock' && attrs?.type ? String(attrs.type) : type;
  return String(attrs?.title || getNodeDisplayName(shownType) || shownType || 'Unnamed');
}

/** A link made from a link points at the original source. */
export function toLinkedBlockAttrs({ type, attrs = {} }: BlockNode, file: string): Record<string, unknown> {
  return type === 'linkedBlock'
    ? { blockUid: attrs.blockUid, originalFile: attrs.originalFile }
    : { blockUid: attrs.uid, originalFile: file };
}

/** Importing what is nothing but an import takes that import's target. */
export function resolveLinkTarget(nodes: BlockNode[], file: string, sectionUid: string | null) {
  // The separator at the top is taken off first, so a document of one separator and one import
  // still counts as nothing but an import.
  const [only, ...others] = sectionUid
    ? getSectionBlocksByUid(nodes, sectionUid)
    : withoutLeadingSeparator(nodes);
  if (only?.type !== 'linkedFile' || others.length > 0) return { originalFile: file, sectionUid };
  return {
    originalFile: String(only.attrs?.originalFile ?? file),
    sectionUid: only.attrs?.sectionUid ?? null,
  };
}

export const linksToBlocks = (blocks: BlockNode[], file: string): BlockNode[] =>
  blocks.map((block) => ({ type: 'linkedBlock', attrs: toLinkedBlockAttrs(block, file) }));

export function nodesForEntry(entry: BlockEntry, nodes: BlockNode[], file: string): BlockNode[] {
  if (entry.kind === 'block') return linksToBlocks([entry.block], file);
  if (entry.kind === 'section') return linksToBlocks(entry.blocks, file);
  const target = resolveLinkTarget(nodes, file, entry.kind === 'file' ? null : entry.sectionUid);
  // Named after the resolved target: importing a document that just imports "/far.pelm" gives
  // "far". A section keeps its own label.
  const label = entry.kind === 'file' ? fileName(target.originalFile).replace(/\.pelm$/i, '') : entry.label;
  // Fresh ids keep two insertions of the same entry apart.
  return [
    { type: 'request-separator', attrs: { uid: crypto.randomUUID(), colorIndex: 0, label } },
    { type: 'linkedFile', attrs: { uid: crypto.randomUUID(), ...target } },
  ];
}
