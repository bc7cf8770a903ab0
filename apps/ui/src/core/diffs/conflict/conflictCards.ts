import {
  type ConflictGroup,
  conflictSideLabels,
  diffFrontMatter,
  type FrontMatterChange,
  groupConflictsByBlock,
  hunksOf,
  parseConflictMarkers,
  type SideLabels,
  textWithChoice,
  validatePelmFile,
} from '@pelmor/document';
import {
  type BlockDiffSection,
  type ChangedSection,
  computeBlockDiff,
  isChangedSection,
  uidOf,
} from '../blocks/computeBlockDiff';
import type { BlockParser } from '../blocks/useBlockParser';

/** What changes when only this group takes the incoming side. */
export interface ConflictCardView {
  sections: ChangedSection[];
  metadata: FrontMatterChange[];
  incomingValid: boolean;
  canKeepBoth: boolean;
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
}

const newBlocksOf = (sections: ChangedSection[]) =>
  sections.flatMap((section) => (section.kind === 'changed' ? section.added : section.after));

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

/** Null when the document's current side is broken, so that there is nothing to compare with. */
export function conflictCards(
  content: string,
  parse: BlockParser,
  validityCache?: Map<string, boolean>,
): ConflictCardModel[] | null {
  const isValid = (text: string) => validatePelmFile(text, validityCache).valid;
  const segments = parseConflictMarkers(content);
  const hunks = hunksOf(segments);
  if (hunks.length === 0) return [];
  const current = textWithChoice(segments, [], 'current');
  if (!isValid(current)) return null;
  const blocks = parse(current);
  const labels = conflictSideLabels(segments);
  const keepsBothWhole = ({ indices, fenced }: ConflictGroup, sections: ChangedSection[]) => {
    const both = textWithChoice(segments, indices, 'both');
    if (!fenced || !isValid(both)) return isValid(both);
    // Where two blocks share their first lines, the second would be left without them: valid, but as prose.
    const kept = computeBlockDiff(blocks, parse(both)).filter(isChangedSection);
    return !computeBlockDiff(newBlocksOf(sections), newBlocksOf(kept)).some(isChangedSection);
  };
  const seen = new Map<string, number>();
  return groupConflictsByBlock(content).map((group) => {
    const sides = JSON.stringify(
      group.indices.map((index) => [hunks[index]?.current, hunks[index]?.incoming]),
    );
    seen.set(sides, (seen.get(sides) ?? 0) + 1);
    const readView = () => {
      const incoming = textWithChoice(segments, group.indices, 'incoming');
      const all = computeBlockDiff(blocks, parse(incoming));
      const sections = all.filter(isChangedSection);
      const areUnrelated =
        !group.metadata && sections.length > 0 && sections.every(({ kind }) => kind === 'changed');
      return {
        sections,
        metadata: group.metadata ? diffFrontMatter(current, incoming) : [],
        incomingValid: isValid(incoming),
        canKeepBoth: areUnrelated && keepsBothWhole(group, sections),
        isMoved: hasMovedBlocks(all),
      };
    };
    return { key: `${seen.get(sides)} ${sides}`, group, labels, readView };
  });
}

const TITLES = new Map([
  ['paragraph', 'Text'],
  ['heading', 'Heading'],
  ['headers-table', 'Headers table'],
  ['blockquote', 'Quote'],
]);

export function conflictCardTitle([first]: ChangedSection[]): string {
  const type =
    (first?.kind === 'modified' ? first.before : (first?.removed[0] ?? first?.added[0]))?.type || 'Block';
  return TITLES.get(type) ?? type.charAt(0).toUpperCase() + type.slice(1).replace(/[-_]/g, ' ');
}
