import { parsePelmBlockYaml } from '../blocks/parsePelmBlocks';
import { splitBlock } from '../blocks/readBlock';
import { typesWithTopLevelUid } from '../schema/coreSchema';
import { readYaml } from '../yaml/readYaml';
import { writeYaml } from '../yaml/writeYaml';
import {
  type DividedDocument,
  divideDocument,
  gapBehind,
  meaningOf,
  type Piece,
  textOf,
} from './documentPieces';
import { mergeLines } from './mergeLines';
import { mergeMoves } from './mergeMoves';
import { mergeOrder } from './mergeOrder';
import { mergeValues, type OnConflict, settle, TrueConflict } from './mergeValues';
import { COPY, type MergedVersions, pairPieces } from './pairPieces';
import {
  type ConflictHunk,
  type ConflictSegment,
  hunksOf,
  parseConflictMarkers,
} from './parseConflictMarkers';
import { rebuildConflictText } from './resolveConflicts';

export interface MergeOptions {
  /** Without them, nothing tells a removed block from one that the other side has added. */
  versions?: MergedVersions | undefined;
  /** What pieces say, for many variants of one document. */
  cache?: Map<string, string> | undefined;
  /** Keeps both versions of a table's row too. */
  keepsVersions?: boolean;
}

export interface DocumentSides {
  current: DividedDocument;
  incoming: DividedDocument;
  /** By key, in their order. */
  old: Map<string, Piece>;
  ours: Map<string, Piece>;
  theirs: Map<string, Piece>;
  saysSame: (one: Piece | undefined, other: Piece | undefined) => boolean;
}

/** With the conflict style "diff3", a text holds what was there before the merge. */
function versionsIn(segments: ConflictSegment[]): MergedVersions | undefined {
  const hunks = hunksOf(segments);
  if (!hunks.every(({ base }) => base)) return undefined;
  const textOfSide = (side: (hunk: ConflictHunk) => string[]) =>
    segments.flatMap((segment) => (segment.kind === 'text' ? segment.lines : side(segment.hunk))).join('\n');
  return {
    base: textOfSide(({ base }) => base?.lines ?? []),
    ours: textOfSide(({ current }) => current),
    theirs: textOfSide(({ incoming }) => incoming),
  };
}

/** The two texts that result where some conflicts take one side or the other. */
export function readSides(
  segments: ConflictSegment[],
  isChosen: (index: number) => boolean,
  { versions = versionsIn(segments), cache = new Map() }: MergeOptions,
): DocumentSides {
  const textOfSide = (side: 'current' | 'incoming') =>
    rebuildConflictText(segments, (index) => (isChosen(index) ? side : undefined));
  return pairSides([textOfSide('current'), textOfSide('incoming')], versions, cache);
}

function pairSides(
  texts: [current: string, incoming: string],
  versions: MergedVersions | undefined,
  cache: Map<string, string>,
): DocumentSides {
  const [base, current, incoming] = [versions?.base ?? '', ...texts].map(divideDocument) as [
    DividedDocument,
    DividedDocument,
    DividedDocument,
  ];
  const pieces = { base: base.pieces, current: current.pieces, incoming: incoming.pieces };
  const keys = pairPieces(pieces, (piece) => meaningOf(piece, cache), versions);
  const byKey = (side: keyof typeof pieces) =>
    new Map(keys[side].map((key, place) => [key, pieces[side][place] as Piece]));
  return {
    current,
    incoming,
    old: byKey('base'),
    ours: byKey('current'),
    theirs: byKey('incoming'),
    saysSame: (one, other) =>
      Boolean(one && other) &&
      (textOf(one as Piece) === textOf(other as Piece) ||
        meaningOf(one as Piece, cache) === meaningOf(other as Piece, cache)),
  };
}

/** The two versions that were merged, with the line ends of the text that they led to. */
export function pairVersions(
  text: string,
  versions: MergedVersions,
  cache: Map<string, string>,
): DocumentSides {
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
  const withLineEnd = (version: string) => version.replace(/\r?\n/g, lineEnd);
  return pairSides([withLineEnd(versions.ours), withLineEnd(versions.theirs)], versions, cache);
}

/** Whether a side has changed the order of what all versions have. */
export function hasMovedPieces({ old, ours, theirs }: DocumentSides): boolean {
  const [before, ...after] = [old, ours, theirs].map((side) =>
    [...side.keys()].filter((key) => old.has(key) && ours.has(key) && theirs.has(key)).join('\n'),
  );
  return after.some((order) => order !== before);
}

function yamlOf({ lines }: Piece): unknown {
  const body = lines.slice(1, -1).join('\n');
  if (!parsePelmBlockYaml(body)) throw new TrueConflict();
  const { yaml } = splitBlock(body);
  const value = readYaml(yaml);
  // Comments can't be merged, and would be lost.
  const written = writeYaml(value);
  if (yaml.match(/^ *#.*/gm)?.some((comment) => !written.includes(comment.trim()))) throw new TrueConflict();
  return value;
}

function mergeInside(
  base: Piece | undefined,
  current: Piece,
  incoming: Piece,
  onConflict: OnConflict,
): Piece {
  if (current.kind !== 'block' || incoming.kind !== 'block') {
    const lines = base && mergeLines([base.lines, current.lines, incoming.lines]);
    return lines ? { ...current, lines } : settle(onConflict, current, incoming);
  }
  try {
    const old = base?.kind === 'block' ? yamlOf(base) : undefined;
    const yaml = writeYaml(mergeValues([old, yamlOf(current), yamlOf(incoming)], onConflict));
    const lineEnd = current.lines[0]?.endsWith('\r') ? '\r' : '';
    const lines = `\`\`\`pelm\n---\n${yaml}---\n\`\`\``.split('\n').map((line) => line + lineEnd);
    return { ...current, lines };
  } catch (error) {
    if (error instanceof TrueConflict) return settle(onConflict, current, incoming);
    throw error;
  }
}

/** A side's own version of a block that it has twice, as it does after the other side has moved it. */
function copiesIn(side: Map<string, Piece>): Map<string, Piece> {
  const copies = [...side].filter(([key]) => key.startsWith(COPY));
  return new Map(copies.map(([key, piece]) => [key.slice(key.indexOf('#')), piece]));
}

/**
 * A section's blocks that one side has removed, where the other has edited one of them or added another: they stay or go
 * together.
 */
export function findContested({ old, ours, theirs, saysSame }: DocumentSides): Set<string> {
  const contested = new Set<string>();
  for (const [side, other] of [
    [ours, theirs],
    [theirs, ours],
  ] as const) {
    let run: string[] = [];
    const endRun = () => {
      const isGone = side.get(run[0] ?? '')?.type === 'request-separator';
      const isEdited = (key: string) => (old.has(key) ? !saysSame(side.get(key), old.get(key)) : isGone);
      if (run.some(isEdited)) for (const key of run) if (isGone || old.has(key)) contested.add(key);
      run = [];
    };
    for (const [key, { type }] of side) {
      if (other.has(key) || type === 'request-separator') endRun();
      if (!other.has(key) && (old.has(key) || run.length > 0)) run.push(key);
    }
    endRun();
  }
  return contested;
}

function mergePieces(
  sides: DocumentSides,
  contested: Set<string>,
  onConflict: OnConflict,
): Map<string, Piece> {
  const { old, ours, theirs, saysSame } = sides;
  const [ourCopies, theirCopies] = [copiesIn(ours), copiesIn(theirs)];
  const merged = new Map<string, Piece>();
  for (const key of new Set([...ours.keys(), ...theirs.keys()])) {
    if (key.startsWith(COPY)) continue;
    const base = old.get(key);
    const current = ourCopies.get(key) ?? ours.get(key);
    const incoming = theirCopies.get(key) ?? theirs.get(key);
    if (current && incoming) {
      const isOurs = saysSame(current, incoming) || saysSame(base, incoming);
      const other = saysSame(base, current) ? incoming : undefined;
      merged.set(key, isOurs ? current : (other ?? mergeInside(base, current, incoming, onConflict)));
    } else {
      const added = base ? undefined : (current ?? incoming);
      const kept = contested.has(key) ? settle(onConflict, current, incoming) : added;
      if (kept) merged.set(key, kept);
    }
  }
  return merged;
}

function joinPieces(pieces: readonly Piece[], rest: string[]): string {
  const lines: string[] = [];
  for (const piece of pieces) {
    const last = lines.at(-1);
    // Two paragraphs would become one.
    const isTouching =
      last !== undefined && piece.kind === 'prose' && piece.gap.length === 0 && !piece.isFirst;
    if (isTouching && !last.startsWith('```')) lines.push(last.endsWith('\r') ? '\r' : '');
    for (const line of [...gapBehind(lines, piece), ...piece.lines]) lines.push(line);
  }
  return [...lines, ...rest].join('\n');
}

const isProse = (piece: Piece | undefined): boolean =>
  piece?.kind === 'prose' || typesWithTopLevelUid.has(piece?.type ?? '');

export interface MergedDocument {
  pieces: Map<string, Piece>;
  /** The keys of the pieces, and of those that only the other side still has. */
  order: string[];
}

export function mergeSides(sides: DocumentSides, onConflict: OnConflict): MergedDocument {
  const contested = findContested(sides);
  const pieces = mergePieces(sides, contested, onConflict);
  const { old, ours, theirs } = sides;
  const keysOf = (side: Map<string, Piece>) => [...side.keys()].filter((key) => !key.startsWith(COPY));
  // What may stay keeps its place.
  const settled = keysOf(old).filter((key) => !contested.has(key));
  // A new table belongs to the section that it was added to, not to a new section of the other side.
  const startOfSection = (added: string[]) => {
    const separator = added.findIndex((key) => pieces.get(key)?.type === 'request-separator');
    const before = added.slice(0, Math.max(separator, 0));
    return separator < 0 ? added.length : before.findLastIndex((key) => !isProse(pieces.get(key))) + 1;
  };
  const versions = [settled, keysOf(ours), keysOf(theirs)] as const;
  const order = mergeOrder(...versions, startOfSection);
  const isSeparator = (key: string) => (ours.get(key) ?? theirs.get(key))?.type === 'request-separator';
  return { pieces, order: mergeMoves(order, versions, isSeparator) };
}

/** Both sides in one text; nothing where they exclude each other. */
export function joinSides(sides: DocumentSides, onConflict: OnConflict = 'refuse'): string | undefined {
  try {
    const { pieces, order } = mergeSides(sides, onConflict);
    return joinPieces(
      order.flatMap((key) => pieces.get(key) ?? []),
      sides.current.rest,
    );
  } catch (error) {
    if (error instanceof TrueConflict) return undefined;
    throw error;
  }
}

/** Both sides of some conflicts in one text, and all others as they stand. */
export const keepBothSides = (
  text: string,
  indices: readonly number[],
  options: MergeOptions = {},
): string | undefined =>
  joinSides(
    readSides(parseConflictMarkers(text), (index) => indices.includes(index), options),
    options.keepsVersions ? 'keepRows' : 'refuse',
  );
