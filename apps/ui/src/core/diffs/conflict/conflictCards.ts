import type { BlockNode } from '@pelmor/contract';
import {
  type ConflictGroup,
  conflictSideLabels,
  diffFrontMatter,
  type FrontMatterChange,
  groupConflictsByBlock,
  hunksOf,
  type KeepBothOptions,
  keepBothWhereSafe,
  parseConflictMarkers,
  type SideLabels,
  textWithChoice,
  validatePelmFile,
} from '@pelmor/document';
import {
  type BlockDiffSection,
  type ChangedSection,
  canonicalString,
  computeBlockDiff,
  isChangedSection,
  stringsOf,
  uidOf,
} from '../blocks/computeBlockDiff';
import type { BlockParser } from '../blocks/useBlockParser';

/** What changes when only this group takes the incoming side. */
export interface ConflictCardView {
  sections: ChangedSection[];
  metadata: FrontMatterChange[];
  incomingValid: boolean;
  canKeepBoth: boolean;
  /** Blocks from before the merge that only the other side still has here. */
  deleted: Record<'current' | 'incoming', BlockNode[]>;
  /** Blocks that only one side has here also stand elsewhere: git takes a move for a deletion and an addition. */
  isMoved: boolean;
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

function hasMovedBlocks(sections: BlockDiffSection[]): boolean {
  const elsewhere = new Set(
    sections
      .flatMap((section) => (section.kind === 'unchanged' ? section.blocks : []))
      .flatMap((block) => uidOf(block) ?? []),
  );
  return sections
    .flatMap((section) => (section.kind === 'changed' ? [...section.removed, ...section.added] : []))
    .some((block) => elsewhere.has(uidOf(block) ?? ''));
}

/** Says which blocks were there before the merge; nobody misses an empty line. */
function findOld(blocks: BlockNode[]): (block: BlockNode) => boolean {
  const known = new Set(blocks.flatMap((block) => [uidOf(block) ?? '', canonicalString(block)]));
  const isEmptyLine = ({ type, content }: BlockNode) => type === 'paragraph' && !stringsOf(content).length;
  return (block) => !isEmptyLine(block) && known.has(uidOf(block) || canonicalString(block));
}

const PROSE = new Set(['paragraph', 'heading', 'blockquote']);
/** Two wordings of one text would stand below each other. */
const isReworded = (section: ChangedSection) =>
  section.kind === 'modified' &&
  PROSE.has(section.before.type) &&
  !(uidOf(section.before) && uidOf(section.before) === uidOf(section.after));

/** Null when the document's current side is broken, so that there is nothing to compare with. */
export function conflictCards(
  content: string,
  parse: BlockParser,
  options: KeepBothOptions = {},
): ConflictCardModel[] | null {
  const isValid = (text: string) => validatePelmFile(text, options.validityCache).valid;
  const segments = parseConflictMarkers(content);
  const hunks = hunksOf(segments);
  if (hunks.length === 0) return [];
  const current = textWithChoice(segments, [], 'current');
  if (!isValid(current)) return null;
  const blocks = parse(current);
  const labels = conflictSideLabels(segments);
  let known: ReturnType<typeof findOld> | undefined;
  const seen = new Map<string, number>();
  return groupConflictsByBlock(content).map((group) => {
    const sides = JSON.stringify(
      group.indices.map((index) => [hunks[index]?.current, hunks[index]?.incoming]),
    );
    seen.set(sides, (seen.get(sides) ?? 0) + 1);
    const keepBoth = () => (group.metadata ? undefined : keepBothWhereSafe(content, group.indices, options));
    const readView = () => {
      const incoming = textWithChoice(segments, group.indices, 'incoming');
      const all = computeBlockDiff(blocks, parse(incoming));
      const sections = all.filter(isChangedSection);
      const isMoved = hasMovedBlocks(all);
      known ??= findOld(parse(options.versions?.base ?? ''));
      const isOld = known;
      const oldOf = (side: 'removed' | 'added') =>
        sections
          .flatMap((section) => (section.kind === 'changed' && !isMoved ? section[side] : []))
          .filter(isOld);
      return {
        sections,
        metadata: group.metadata ? diffFrontMatter(current, incoming) : [],
        incomingValid: isValid(incoming),
        canKeepBoth: sections.length > 0 && !sections.every(isReworded) && keepBoth() !== undefined,
        deleted: { current: oldOf('added'), incoming: oldOf('removed') },
        isMoved,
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

export function conflictCardTitle([first]: ChangedSection[]): string {
  const block = first?.kind === 'modified' ? first.before : (first?.removed[0] ?? first?.added[0]);
  return titleOf(block?.type || 'Block');
}

const LONGEST_NAME = 60;

/** A block as a sentence names it: `Request "GET http://localhost"`. */
export function nameOfBlock(block: BlockNode): string {
  const words = String(block.attrs?.label ?? stringsOf(block.content).join(' '));
  const name = words.length > LONGEST_NAME ? `${words.slice(0, LONGEST_NAME)}…` : words;
  return name ? `${titleOf(block.type)} "${name}"` : titleOf(block.type);
}
