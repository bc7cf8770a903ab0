import { divideDocument } from './documentPieces';
import { parseConflictMarkers } from './parseConflictMarkers';

/** The hunks of one block of a document: they are decided together, or the block would be half of each side. */
export interface ConflictGroup {
  indices: number[];
  /** It is the front matter. */
  metadata: boolean;
  fenced: boolean;
}

type Block = Omit<ConflictGroup, 'indices'>;

/** The block of each line; the lines of one block share the object, and blank lines between blocks have none. */
function blocksOfLines(lines: string[]): (Block | undefined)[] {
  const { frontMatter, sections } = divideDocument(lines.join('\n'));
  const header = { metadata: true, fenced: false };
  const blocks = sections.flat().flatMap(({ gap, lines, text }) => {
    const block = { metadata: false, fenced: text.startsWith('```') };
    return [...gap.map(() => undefined), ...lines.map(() => block)];
  });
  return [...frontMatter.map(() => header), ...blocks];
}

/** By the blocks of the text in which every hunk takes its current side. */
export function groupConflictsByBlock(text: string): ConflictGroup[] {
  const segments = parseConflictMarkers(text);
  const parts = segments.map((segment) => (segment.kind === 'text' ? segment.lines : segment.hunk.current));
  const blocks = blocksOfLines(parts.flat());
  const groups = new Map<Block, ConflictGroup>();
  let at = 0;
  for (const [place, segment] of segments.entries()) {
    const from = at;
    at += parts[place]?.length ?? 0;
    if (segment.kind === 'text') continue;
    // A hunk without current lines belongs to the block that follows it.
    const found = blocks.slice(from, Math.max(at, from + 1)).find(Boolean);
    const block = found ?? { metadata: false, fenced: false };
    const group = groups.get(block) ?? { ...block, indices: [] };
    group.indices.push(segment.hunk.index);
    groups.set(block, group);
  }
  return [...groups.values()];
}
