import { ownKeys } from '../text/addFrontMatter';
import { diffSequences } from '../text/diffSequences';
import { isPoint } from '../text/findPelmFences';
import { addTo } from './addTo';
import { divideVersions } from './divideVersions';
import type { Piece, Section } from './documentPieces';
import { mapVersions, mergeChange, type Versions, type Winner } from './mergeChange';
import { mergeKeyed } from './mergeValues';
import { PieceReader } from './PieceReader';
import { type PairedVersions, pairPieces } from './pairPieces';
import {
  conflictSideLabels,
  findOpenMarkers,
  linesOfHunk,
  parseConflictMarkers,
  type SideLabels,
} from './parseConflictMarkers';
import { resolveAllKeepBoth } from './resolveAllKeepBoth';
import { joinSections, resolveDocument } from './resolveDocument';
import { coreOf } from './traits';

/** What git keeps of a merge until its file is staged. */
export interface MergedVersions {
  base: string;
  ours: string;
  theirs: string;
  /** The text that git has left in the file. */
  left?: string | undefined;
}

const isSameText = (one: readonly string[] = [], other: readonly string[] = []) =>
  one.join('\n') === other.join('\n');

/** The lines of a front matter by the key that they belong to. */
function entriesOf(frontMatter: string[]): Map<string, string[]> {
  const entries = new Map<string, string[]>();
  let key = '';
  for (const line of frontMatter.slice(1, -1)) {
    key = /^[^\s#-][^:]*(?=:)/.exec(line)?.[0] ?? key;
    addTo(entries, key, line);
  }
  return entries;
}

function mergeFrontMatter(versions: Versions<string[]>, winner: Winner): string[] {
  const merged = mergeKeyed(mapVersions(versions, entriesOf), 'ours', (values, name) =>
    mergeChange(values, ownKeys.includes(name) ? 'ours' : winner, isSameText),
  );
  return merged.size > 0 ? ['---', ...[...merged.values()].flat(), '---'] : [];
}

/** A piece with the blank lines before it. */
interface Chunk {
  key: string;
  gap: string[];
  lines: string[];
}

function chunksOf(pieces: Map<string, Piece>, frontMatter: string[]): Chunk[] {
  const chunks: Chunk[] = [{ key: '', gap: [], lines: frontMatter }];
  for (const [key, { before, gap, lines }] of pieces) {
    if (lines.length === 0) continue;
    const [first = '', previous = []] = [lines[0], chunks.at(-1)?.lines];
    const last = previous.at(-1);
    // What touched its neighbour may touch no other: two paragraphs would become one.
    const isApart = gap.length > 0 || last === before || isPoint(first);
    // Where a save has given a list another mark, the other side's points get it, too.
    const isRemarked = isPoint(first) && previous[0]?.startsWith('* ') && before?.trimStart()[0] === first[0];
    const saved = isRemarked ? lines.with(0, `*${first.slice(1)}`) : lines;
    const isStart = last === undefined && before !== undefined;
    chunks.push({ key, gap: isStart ? [] : isApart ? gap : [''], lines: saved });
  }
  return chunks;
}

/** What stands at one place of both results. */
interface Stretch {
  current: Chunk[];
  incoming: Chunk[];
  isConflict: boolean;
}

function alignResults(current: Chunk[], incoming: Chunk[]): Stretch[] {
  const keysOf = (chunks: Chunk[]) => chunks.map(({ key }) => key);
  const stretches = diffSequences(keysOf(current), keysOf(incoming), {
    maxEditLength: Number.POSITIVE_INFINITY,
  });
  return stretches.flatMap(({ isChanged, base, baseCount, compare, compareCount }) => {
    const [mine, others] = [
      current.slice(base, base + baseCount),
      incoming.slice(compare, compare + compareCount),
    ];
    if (isChanged) return { current: mine, incoming: others, isConflict: true };
    return mine.map((chunk, place) => {
      const other = others[place] as Chunk;
      return { current: [chunk], incoming: [other], isConflict: !isSameText(chunk.lines, other.lines) };
    });
  });
}

/** What has moved from one conflict to another is decided once: else it could vanish, or stand twice. */
function joinConflicts(stretches: Stretch[], disputed: ReadonlyMap<string, string>): Stretch[] {
  const joined: Stretch[] = [];
  const places = new Map<string, number>();
  for (const stretch of stretches) {
    const keysOf = (chunks: Chunk[]) => chunks.map(({ key }) => disputed.get(key) ?? key);
    const keys = stretch.isConflict ? keysOf([...stretch.current, ...stretch.incoming]) : [];
    const into = Math.min(joined.length, ...keys.map((key) => places.get(key) ?? joined.length));
    const together = [...joined.splice(into), stretch];
    const current = together.flatMap((each) => each.current);
    const incoming = together.flatMap((each) => each.incoming);
    joined.push({ current, incoming, isConflict: stretch.isConflict });
    for (const key of keysOf([...current, ...incoming])) places.set(key, into);
  }
  return joined;
}

function writeStretches(stretches: Stretch[], labels: SideLabels): string[] {
  const linesOf = (chunks: Chunk[]) => chunks.flatMap(({ gap, lines }) => [...gap, ...lines]);
  return stretches.flatMap(({ current, incoming, isConflict }, place) => {
    if (!isConflict) return linesOf(current);
    const sides = [linesOf(current), linesOf(incoming)] as const;
    const next = stretches[place + 1];
    const [mine, others] = [next?.current[0], next?.incoming[0]] as [Chunk, Chunk];
    if (next && !next.isConflict && mine.gap.length !== others.gap.length) {
      // Without what stands before, this would be the start of the document.
      sides[0].push(...mine.gap);
      sides[1].push(...others.gap);
      mine.gap = [];
    }
    let gap = 0;
    while (sides.every((lines) => lines[gap] === '')) gap += 1;
    const hunk = {
      index: 0,
      open: `<<<<<<< ${labels.current}`,
      current: sides[0].slice(gap),
      base: null,
      separator: '=======',
      incoming: sides[1].slice(gap),
      close: `>>>>>>> ${labels.incoming}`,
    };
    return [...sides[0].slice(0, gap), ...linesOfHunk(hunk)];
  });
}

/** Whether each side has written its own into an empty document. If both have the same request, both have added one document. */
function haveOwnRequests(ours: Section[], theirs: Section[], { meaningOf }: PieceReader): boolean {
  const requestsOf = (sections: Section[]) => sections.flatMap(coreOf).map(meaningOf);
  const [mine, others] = [requestsOf(ours), requestsOf(theirs)];
  return mine.length + others.length > 0 && !mine.some((request) => others.includes(request));
}

/** Without an ancestor, nothing tells what is new: each side stays as it is, but of what says the same, ours does. */
function keepSide({ versions: [, ours, theirs] }: PairedVersions, winner: Winner, { isSame }: PieceReader) {
  const keep = ([key, piece]: [string, Piece]) => {
    const own = ours.pieces.get(key);
    return [key, own && isSame(own, piece) ? own : piece] as const;
  };
  return new Map([...(winner === 'ours' ? ours : theirs).pieces].map(keep));
}

/**
 * Merges two versions of a document by its blocks: it is resolved for either side, and where the results differ, that is a
 * conflict. With `asks`, what both sides have added at one place is one, too. Conflicts that a version holds already would
 * become one with those of the merge.
 */
export function mergeDocuments(
  { base: ancestor, ours, theirs }: MergedVersions,
  labels: SideLabels,
  asks = false,
): { text: string; conflicts: number } | undefined {
  if ([ancestor, ours, theirs].some((text) => findOpenMarkers(text).length > 0)) return undefined;
  // Of several ancestors git makes one, with longer markers where they disagree. These cut through blocks.
  const base = /^<{7,} /m.test(ancestor) ? '' : ancestor;
  const texts: Versions<string> = [base, ours, theirs];
  const { documents, sections, isWindows } = divideVersions(texts);
  const [old, mine, others] = sections;
  const hasMark = mapVersions(texts, (text) => text.startsWith('\uFEFF'));
  const reader = new PieceReader();
  const hasAncestor = base || (!ancestor && haveOwnRequests(mine, others, reader));
  // Two people who import the same collection give it different ids.
  if (!hasAncestor) for (const piece of others.flat()) piece.uid = undefined;
  const paired = pairPieces([hasAncestor ? old : mine, mine, others], reader);
  if (hasAncestor) joinSections(paired, reader);
  const resultOf = (winner: Winner) =>
    chunksOf(
      hasAncestor ? resolveDocument(paired, winner, reader, asks) : keepSide(paired, winner, reader),
      mergeFrontMatter(
        mapVersions(documents, ({ frontMatter }) => frontMatter),
        winner,
      ),
    );
  const stretches = joinConflicts(alignResults(resultOf('ours'), resultOf('theirs')), paired.disputed);
  const rest = mergeChange(
    mapVersions(documents, (document) => document.rest),
    'ours',
    isSameText,
  );
  const lines = [...writeStretches(stretches, labels), ...rest];
  return {
    text: (mergeChange(hasMark, 'ours') ? '\uFEFF' : '') + lines.join(isWindows ? '\r\n' : '\n'),
    conflicts: stretches.filter(({ isConflict }) => isConflict).length,
  };
}

/**
 * The conflicts of a text as they are shown. After a merge in a terminal, it holds git's merge of lines, which may cut through
 * blocks or put one's lines into another. For as long as nobody has begun to settle it, the merge by blocks stands in for it.
 */
export function shownConflicts(text: string, versions: MergedVersions | undefined): string {
  const plain = text.replaceAll('\r', '');
  if (versions?.left?.replaceAll('\r', '') !== plain || findOpenMarkers(text).length === 0) return text;
  const labels = conflictSideLabels(parseConflictMarkers(plain));
  const settled = mergeDocuments(versions, labels);
  if (!settled || settled.text.replaceAll('\r', '') === plain) return text;
  const asking = mergeDocuments(versions, labels, true)?.text ?? '';
  // Otherwise a choice would drop something that one side has added, and that nobody disagrees about.
  const merged = resolveAllKeepBoth(asking).content === settled.text ? asking : settled.text;
  return merged.replace(/\r?\n/g, text.includes('\r\n') ? '\r\n' : '\n');
}
