import { findPelmFences } from '../text/findPelmFences';
import { readFrontMatter } from '../text/frontMatter';
import { isBlankText } from '../text/isBlankText';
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
  const text = lines.join('\n');
  const frontMatterEnd = readFrontMatter(text)?.end ?? (lines[0]?.trim() === '---' ? 1 : 0);
  const spans = [
    { start: 0, end: frontMatterEnd, block: { metadata: true, fenced: false } },
    ...findPelmFences(text).map((fence) => ({ ...fence, block: { metadata: false, fenced: true } })),
  ].reverse();
  let open: Block | undefined;
  let next = 0;
  return lines.map((line) => {
    const start = next;
    next += line.length + 1;
    while ((spans.at(-1)?.end ?? Number.POSITIVE_INFINITY) <= start) spans.pop();
    const span = spans.at(-1);
    if (span && span.start < next) {
      open = undefined;
      return span.block;
    }
    const isFence = line.trim().startsWith('```');
    const code = open?.fenced ? open : undefined;
    if (code) open = isFence ? undefined : code;
    else if (isFence) open = { metadata: false, fenced: true };
    else open = isBlankText(line) ? undefined : (open ?? { metadata: false, fenced: false });
    return code ?? open;
  });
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
