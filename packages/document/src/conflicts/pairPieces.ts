import { isSeparator, type Piece, type Section } from './documentPieces';
import { mapVersions, type Versions } from './mergeChange';
import { type How, type Lists, Pairs } from './Pairs';
import { PieceReader } from './PieceReader';
import { type MayPair, mayBeOne, ownId, pairSides } from './pairSides';
import { coreOf, extentOf, isTable, nameOf } from './traits';

export function pairWithAncestor(
  [base, side, other]: Versions<Section[]>,
  reader: PieceReader,
): Pairs<Piece> {
  const left = new Set(other.flat().map(({ text }) => text));
  const mayPair: MayPair = (before, after, how) => {
    // Whoever copies a block and deletes the original still has it.
    if (how === 'same' && left.has(before.text)) return true;
    // Among blocks with ids, one without is another block; but whoever writes by hand may put a separator above old ones.
    const isOther =
      before.uid &&
      after.isBlock &&
      !after.uid &&
      !isSeparator(after) &&
      before.text !== after.text &&
      after.section.some(({ uid }) => uid);
    return !isOther && mayBeOne(before, after, how);
  };
  return pairSides(base, side, reader, mayPair);
}

/** Whether a block of one side of a conflict is a version of one of the other. */
export function haveSameBlocks(current: Section[], incoming: Section[]): boolean {
  const reader = new PieceReader();
  const { oldOf } = pairSides(current, incoming, reader, (one, other, how) => {
    // Two paragraphs at one place are two texts; two stretches of code may be versions of one.
    const isMarkdown = [one, other].some(({ text }) => !text.startsWith('```'));
    return mayBeOne(one, other, how) && !(isMarkdown && how === 'place');
  });
  return [...oldOf].some(([after, before]) => {
    const [one, other] = [after.section, before.section];
    if (isSeparator(after)) return nameOf(one) !== undefined && nameOf(one) === nameOf(other);
    // Two requests may share their team's tables, but no request and no note.
    const isVersion = oldOf.get(one[0]) === other[0] && reader.alike(coreOf(one), coreOf(other)) > 0;
    const isOwn = !isTable(after) && reader.alike([before], [after]) > 0;
    return isOwn || isVersion || !one[0].text || !other[0].text;
  });
}

interface Doubt {
  before: Piece;
  after: Piece;
  /** Whether the other side has changed it, too, so that a choice leaves only one of them. */
  isDisputed: boolean;
}

/** Finds what may be paired wrongly: a change of the other side, or an id, would get into the wrong block. */
function findDoubtful(pairs: Pairs<Piece>, other: Pairs<Piece>, reader: PieceReader): Doubt[] {
  return [...pairs.oldOf].flatMap(([after, before]) => {
    const others = other.newOf.get(before);
    if (!others || (after.uid && after.uid === others.uid)) return [];
    const [old, now] = [extentOf(before), extentOf(after)];
    const hasChanged = !reader.areSame(old, extentOf(others));
    if (!hasChanged && !extentOf(others).some(({ uid }) => uid)) return [];
    const isKept = (piece: Piece) => {
      const later = pairs.newOf.get(piece);
      const isOwn = later?.section === after.section && !isTable(piece);
      return isOwn && (pairs.how.get(later) === 'id' || reader.isSame(piece, later));
    };
    const hasName = before.label !== undefined && before.label === after.label;
    // A name allows for more changes of the path, but a copy may have kept that of its original.
    const isShort = hasName && ownId(before) === ownId(after);
    const paths = [old, now].map((pieces) => reader.pathOf(coreOf(pieces), isShort));
    // If only tables are left, that may be another request.
    const isOther = !paths.includes(undefined) && paths[0] !== paths[1] && !old.slice(1).some(isKept);
    // With another name it is another request, and stays beside the old one.
    const hasOtherName = before.label && after.label && !hasName;
    return isOther ? { before, after, isDisputed: hasChanged && !hasOtherName } : [];
  });
}

/** Takes back the pairs in doubt, and tells which are disputed: the later version, and the ancestor's. */
function removeDoubtful(
  [mine, others]: [Pairs<Piece>, Pairs<Piece>],
  reader: PieceReader,
): Map<Piece, Piece> {
  const removed = new Map<Piece, Piece>();
  for (const [pairs, doubts] of [
    [mine, findDoubtful(mine, others, reader)],
    [others, findDoubtful(others, mine, reader)],
  ] as const) {
    for (const { before, after, isDisputed } of doubts) {
      if (isDisputed) removed.set(after, before);
      pairs.remove(after);
    }
    // What has come from another section is in no doubt, unless that has gone.
    for (const [after, before] of pairs.oldOf)
      if (!pairs.mayPair(before, after, pairs.how.get(after) as How)) pairs.remove(after);
  }
  return removed;
}

/** What both sides have added is one thing if it has one id, or says the same behind the same block. */
function pairAdded(
  all: Lists<Piece>,
  earlier: (piece: Piece) => Piece | undefined,
  reader: PieceReader,
): Pairs<Piece> {
  const twins = new Pairs<Piece>(
    (one, other, how) => earlier(one) === earlier(other) && (how === 'id' || !(ownId(one) ?? ownId(other))),
  );
  twins.addByKey('id', all, (piece) => earlier(piece) ?? ownId(piece));
  const areSame = (one: Piece, other: Piece) => reader.areSame(extentOf(one), extentOf(other));
  const lasts = new Map(all.flatMap((pieces) => pieces.map((piece, place) => [piece, pieces[place - 1]])));
  // Of what both have copied, each has its own.
  const isCopy = (piece: Piece) => {
    const last = lasts.get(piece);
    return last !== undefined && areSame(isSeparator(piece) ? last.section[0] : last, piece);
  };
  twins.addBeside(all, (one, other) => areSame(one, other) && !isCopy(one));
  return twins;
}

/** One version of a document. Pieces with one key are versions of each other, and each version has its order. */
export interface Version {
  pieces: Map<string, Piece>;
  /** The key of the separator above each piece; for a separator, its own. */
  homes: Map<string, string>;
}

export interface PairedVersions {
  versions: Versions<Version>;
  /** The keys of blocks that can be merged inside. */
  sure: Set<string>;
  /** The keys of what may be the later version of something, and of that: a choice leaves only one of them. */
  disputed: Map<string, string>;
}

export const sureWays: ReadonlySet<How | undefined> = new Set(['id', 'same', 'alike']);

export function pairPieces(documents: Versions<Section[]>, reader: PieceReader): PairedVersions {
  const [base, ours, theirs] = documents;
  const sides: [Pairs<Piece>, Pairs<Piece>] = [
    pairWithAncestor([base, ours, theirs], reader),
    pairWithAncestor([base, theirs, ours], reader),
  ];
  const disputed = removeDoubtful(sides, reader);
  const earlier = (piece: Piece) => sides[0].oldOf.get(piece) ?? sides[1].oldOf.get(piece);
  const twins = pairAdded([ours.flat(), theirs.flat()], earlier, reader);
  const keys = new Map<Piece | undefined, string>();
  const keyOf = (piece: Piece) => keys.get(piece) as string;
  // The first request goes with the title above it, unless a side has put something between them.
  const isTogether = sides.every((pairs) => pairs.newOf.get(base[1]?.[0] as Piece)?.text === '');
  const versions = mapVersions(documents, (side) => {
    const version: Version = { pieces: new Map(), homes: new Map() };
    for (const piece of side.flat()) {
      const own = isTogether && !piece.text ? base[0]?.[0] : (earlier(piece) ?? twins.oldOf.get(piece));
      const key = keys.get(own) ?? `${keys.size}`;
      keys.set(piece, key);
      version.pieces.set(key, piece);
      version.homes.set(key, keyOf(piece.section[0]));
    }
    return version;
  });
  const isSure = (piece: Piece) =>
    sides.every((pairs) => sureWays.has(pairs.how.get(pairs.newOf.get(piece) as Piece)));
  return {
    versions,
    sure: new Set(base.flat().filter(isSure).map(keyOf)),
    disputed: new Map([...disputed].map(([after, before]) => [keyOf(after), keyOf(before)])),
  };
}
