import type { BlockNode } from '@pelmor/contract';
import {
  applyChoiceToAll,
  type ConflictGroup,
  conflictSideLabels,
  diffFrontMatter,
  type FrontMatterChange,
  groupConflictsByBlock,
  hunksOf,
  keepBothWhereSafe,
  meaningOf,
  parseConflictMarkers,
  resolveConflicts,
  type SideLabels,
  validatePelmFile,
} from '@pelmor/document';
import { shorten } from '@pelmor/engine';
import { requestTypes } from '../../../plugins/blockRegistries';
import {
  type BlockDiffSection,
  type ChangedSection,
  compareVersions,
  computeBlockDiff,
  isChangedSection,
  stringsOf,
  uidOf,
} from '../blocks/computeBlockDiff';
import type { BlockParser } from '../blocks/useBlockParser';

/** What changes when only this group takes the incoming side. */
export interface ConflictCardView {
  sections: ChangedSection[];
  /** Which request of the document it concerns: its section's name and its address. */
  request: string;
  metadata: FrontMatterChange[];
  incomingValid: boolean;
  canKeepBoth: boolean;
  /** Blocks from before the merge that only the other side still has, with none of their type in their place. */
  deleted: Record<'current' | 'incoming', BlockNode[]>;
}

export interface ConflictCardModel {
  /** Stays the same while other conflicts are resolved, unlike the indices. */
  key: string;
  group: ConflictGroup;
  labels: SideLabels;
  /** Goes through the whole document, so it waits until the card shows. */
  readView: () => ConflictCardView;
  /** The text in which both sides are kept, if they don't exclude each other. */
  keepBoth: () => string | undefined;
}

const isEmptyLine = ({ type, content }: BlockNode) => type === 'paragraph' && !stringsOf(content).length;

/** Tells which blocks a document has; nobody misses an empty line. */
function findKnown(blocks: BlockNode[]): (block: BlockNode) => boolean {
  const known = new Set(blocks.flatMap((block) => [uidOf(block) ?? '', meaningOf(block)]));
  return (block) => !isEmptyLine(block) && known.has(uidOf(block) || meaningOf(block));
}

/** Null when the document's current side is broken, so that there is nothing to compare with. */
export function conflictCards(
  content: string,
  parse: BlockParser,
  base = '',
  validityCache?: Map<string, boolean>,
): ConflictCardModel[] | null {
  const isValid = (text: string) => validatePelmFile(text, validityCache).valid;
  const segments = parseConflictMarkers(content);
  const hunks = hunksOf(segments);
  if (hunks.length === 0) return [];
  const current = applyChoiceToAll(content, 'current');
  if (!isValid(current)) return null;
  const blocks = parse(current);
  const labels = conflictSideLabels(segments);
  let isOld: ReturnType<typeof findKnown> | undefined;
  const seen = new Map<string, number>();
  return groupConflictsByBlock(content).map((group) => {
    const sides = JSON.stringify(
      group.indices.map((index) => [hunks[index]?.current, hunks[index]?.incoming]),
    );
    seen.set(sides, (seen.get(sides) ?? 0) + 1);
    const keepBoth = () =>
      group.metadata ? undefined : keepBothWhereSafe(content, group.indices, validityCache);
    const readView = () => {
      const text = resolveConflicts(content, (index) =>
        group.indices.includes(index) ? 'incoming' : 'current',
      );
      const incoming = parse(text);
      const differences = computeBlockDiff(blocks, incoming);
      // A request that only one side has may share its separator and its tables with the next one.
      const hasOwn = differences.some(({ kind }) => kind === 'changed');
      const compared = hasOwn ? compareVersions(current, text, parse, true) : differences;
      const sections = compared.filter(isChangedSection);
      const onlyIn = (side: 'removed' | 'added') =>
        sections.flatMap((section) => (section.kind === 'changed' ? section[side] : []));
      isOld ??= findKnown(parse(base));
      const [removed, added] = [onlyIn('removed'), onlyIn('added')];
      const deletedFrom = (others: BlockNode[], own: BlockNode[], beside: BlockNode[]) => {
        const isLeft = findKnown(others);
        const count = (blocks: BlockNode[], type: string) =>
          blocks.filter((block) => block.type === type).length;
        const hasOthers = ({ type }: BlockNode) => count(beside, type) >= count(own, type);
        return own.filter((block) => isOld?.(block) && !isLeft(block) && !hasOthers(block));
      };
      return {
        sections,
        request: requestOf(compared),
        metadata: group.metadata ? diffFrontMatter(current, text) : [],
        incomingValid: isValid(text),
        canKeepBoth: removed.length > 0 && added.length > 0 && keepBoth() !== undefined,
        deleted: {
          current: deletedFrom(blocks, added, removed),
          incoming: deletedFrom(incoming, removed, added),
        },
      };
    };
    return { key: `${seen.get(sides)} ${sides}`, group, labels, readView, keepBoth };
  });
}

const TITLES = new Map([
  ['paragraph', 'Text'],
  ['heading', 'Heading'],
  ['headers-table', 'Headers table'],
  ['blockquote', 'Quote'],
]);

const titleOf = (type = 'Block'): string =>
  TITLES.get(type) ?? type.charAt(0).toUpperCase() + type.slice(1).replace(/[-_]/g, ' ');

const blocksIn = (sections: BlockDiffSection[]): BlockNode[] =>
  sections.flatMap((section) => {
    if (section.kind === 'unchanged') return section.blocks;
    return section.kind === 'modified' ? section.before : [...section.removed, ...section.added];
  });

const LONGEST_NAME = 60;

const wordsOf = ({ attrs, content }: BlockNode): string =>
  shorten(String(attrs?.label ?? stringsOf(content).join(' ')), LONGEST_NAME);

/** A block as a sentence names it: `Request "GET http://localhost"`. */
export function nameOfBlock(block: BlockNode): string {
  const words = wordsOf(block);
  return words ? `${titleOf(block.type)} "${words}"` : titleOf(block.type);
}

/** The first block that differs. An empty line may end the section above. */
function firstOf(sections: ChangedSection[]): BlockNode | undefined {
  const blocks = blocksIn(sections);
  return blocks.find((block) => !isEmptyLine(block)) ?? blocks[0];
}

export const conflictCardTitle = (sections: ChangedSection[]): string => titleOf(firstOf(sections)?.type);

/** The section of the first difference. */
function requestOf(compared: BlockDiffSection[]): string {
  const first = firstOf(compared.filter(isChangedSection));
  if (!first) return '';
  const blocks = blocksIn(compared);
  const isSeparator = ({ type }: BlockNode) => type === 'request-separator';
  // Further up, the same block may stand unchanged.
  const unchanged = blocksIn(compared.slice(0, compared.findIndex(isChangedSection))).length;
  const start = blocks.slice(0, blocks.indexOf(first, unchanged) + 1).findLastIndex(isSeparator);
  const next = blocks.slice(start + 1).find((block) => isSeparator(block) || requestTypes.has(block.type));
  const named = [blocks[start], next && !isSeparator(next) ? next : undefined];
  return named.flatMap((block) => (block && wordsOf(block)) || []).join(' · ');
}
