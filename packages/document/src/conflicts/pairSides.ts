import { isSeparator, type Piece, type Section } from './documentPieces';
import { type How, type Lists, Pairs } from './Pairs';
import type { PieceReader } from './PieceReader';

export type MayPair = (before: Piece, after: Piece, how: How) => boolean;

const LEAST_ALIKE = 0.5;

export const nameOf = ([{ label }]: Section): string | undefined => label;

export const isTable = ({ text }: Piece): boolean => /^ *- type: table$/m.test(text);

/** What tells a section from others: its requests. A team's requests may share their tables, and their notes may be alike. */
export function coreOf([, ...pieces]: Piece[]): Piece[] {
  const own = pieces.filter((piece) => piece.type !== 'prose' && !isTable(piece));
  return own.filter(({ type }) => type === own[0]?.type);
}

/** The highest score first: for each block in common, for the same name, and for how much is alike. */
function pairSections([base, side]: Lists<Section>, pairs: Pairs<Piece>, reader: PieceReader): void {
  const scores = new Map<Section, Map<Section, number>>();
  const add = (before: Section, after: Section, score: number) => {
    const found = scores.get(before) ?? new Map<Section, number>();
    scores.set(before, found.set(after, (found.get(after) ?? 0) + score));
  };
  // Of what was copied, each copy counts; but requests of a team may have the same tables.
  const texts = new Map<string, Piece | undefined>();
  for (const piece of pairs
    .free([base.flat(), []])[0]
    .filter((piece) => !isSeparator(piece) && !isTable(piece)))
    texts.set(reader.textOf(piece), texts.has(reader.textOf(piece)) ? undefined : piece);
  const oldOf = (piece: Piece) => pairs.oldOf.get(piece) ?? texts.get(reader.textOf(piece));
  for (const piece of side.flat()) {
    const old = oldOf(piece);
    if (old) add(old.section, piece.section, piece.type === 'prose' ? 1 : 3);
  }
  const [olds, news] = pairs.free([
    base.map(([separator]) => separator),
    side.map(([separator]) => separator),
  ]);
  for (const before of olds)
    for (const after of news)
      if (before.label && before.label === after.label) add(before.section, after.section, 12);
  pairs.addByScore(
    [...scores].flatMap(([before, others]) =>
      [...others].flatMap(([after, score]) => {
        const likeness = 4 * reader.alike(before, after) + 2 * reader.nearness(coreOf(before), coreOf(after));
        return { before: before[0], after: after[0], score: score + likeness, how: 'alike' as const };
      }),
    ),
  );
}

/** What belongs to a piece: for a separator, its section. */
export const extentOf = (piece: Piece): Piece[] => (isSeparator(piece) ? piece.section : [piece]);

/** Finds the earlier version of each section and block of a side. */
export function pairSides(
  base: Section[],
  side: Section[],
  reader: PieceReader,
  mayPair: MayPair,
): Pairs<Piece> {
  const isAtHome = (before: Piece, after: Piece) => pairs.oldOf.get(after.section[0]) === before.section[0];
  // Something is left of what has moved, and nothing moves from a section that has gone into a new one.
  const mayMove = (before: Piece, after: Piece) => {
    const isLeft = pairs.newOf.has(before.section[0]);
    if (!isLeft && !pairs.oldOf.has(after.section[0])) return false;
    // The tables of a team's requests are the same, so one goes with its own.
    const isOwn =
      isLeft || !isTable(before) || reader.alike(coreOf(before.section), coreOf(after.section)) > 0;
    return isOwn && reader.alike([before], [after]) > 0;
  };
  const pairs: Pairs<Piece> = new Pairs(
    (before, after, how) =>
      before.type === after.type &&
      mayPair(before, after, how) &&
      (how === 'id' || isSeparator(after) || isAtHome(before, after) || mayMove(before, after)),
  );
  const listsOf = (...versions: [Piece[], Piece[]]) =>
    versions.map((pieces) => pieces.filter((piece) => !isSeparator(piece))) as [Piece[], Piece[]];
  const addAlike = (lists: Lists<Piece>) => {
    const [olds, news] = pairs.free(lists);
    const scores = olds.flatMap((before) =>
      (reader.isTired ? [] : news).flatMap((after) => {
        const measure = isSeparator(after) ? reader.nearness : reader.alike;
        const [old, now] = [extentOf(before), extentOf(after)];
        const likeness = pairs.mayPair(before, after, 'alike') ? measure(old, now) : 0;
        if (likeness <= LEAST_ALIKE) return [];
        const how: How = isAtHome(before, after) ? 'alike' : 'guess';
        return { before, after, score: likeness + reader.addressScore(coreOf(old), coreOf(now)), how };
      }),
    );
    pairs.addByScore(scores);
  };

  const separators = [base, side].map((all) => all.map(([separator]) => separator)) as [Piece[], Piece[]];
  const all = listsOf(base.flat(), side.flat());
  // Whoever writes a request by hand above another one may leave it the old separator.
  const ownSeparators = separators.map(([, ...others]) => others) as [Piece[], Piece[]];
  pairs.addByKey('alike', ownSeparators, ({ section: [, ...pieces] }) =>
    pieces.map((piece) => piece.text).join('\n'),
  );
  // A copy by a text editor, or git's merge of lines, may give a request's id to another one. Then its name tells it, its request
  // line or its path, as in a text without ids.
  const news = new Map(side.flat().map((piece) => [idOf(piece), piece]));
  const names = new Map<string | undefined, number>();
  for (const section of side) names.set(nameOf(section), (names.get(nameOf(section)) ?? 0) + 1);
  const written = new Set(base.flat().flatMap(({ uid }) => uid ?? []));
  const hasOwnId = (piece: Piece) => ownId(piece) || (piece.uid && written.has(piece.uid));
  const addWithoutId = (keyOf: (section: Section) => string | undefined) => {
    const hasNoId = (piece: Piece) => {
      const found = news.get(idOf(piece));
      const key = found && keyOf(found.section);
      const name = nameOf(piece.section);
      // A copy has another name, or the same as its original.
      if (piece.uid && found && name && name === nameOf(found.section) && names.get(name) === 1) return false;
      return !piece.uid || (key && key !== keyOf(piece.section));
    };
    const lists = [
      ownSeparators[0].filter(({ section }) => [section[0], ...coreOf(section)].every(hasNoId)),
      ownSeparators[1].filter(({ section }) => !coreOf(section).some(hasOwnId)),
    ] as const;
    pairs.addByKey('alike', lists, ({ section }) => keyOf(section) || undefined);
  };
  addWithoutId(nameOf);
  addWithoutId((section) => coreOf(section).map(reader.meaningOf).join('\n'));
  addWithoutId((section) => reader.pathOf(coreOf(section), false));
  for (const [after, before] of [...pairs.oldOf]) {
    const lists = listsOf(before.section, after.section);
    const hadId = coreOf(before.section).filter(({ uid }) => uid);
    pairs.addByKey('id', lists, idOf);
    pairs.addByKey('alike', [hadId, coreOf(after.section)], ({ type }) => type);
    pairs.addBeside(lists, reader.isSame);
    addAlike(lists);
  }
  for (const lists of [separators, all]) pairs.addByKey('id', lists, idOf);
  pairs.addByKey('same', [separators[0].slice(0, 1), separators[1].slice(0, 1)], () => 'start');
  pairSections([base, side], pairs, reader);
  // A request that was made in a window would have been found by its id.
  addAlike([separators[0], separators[1].filter(({ section }) => !coreOf(section).some(ownId))]);
  pairs.addByPlace(separators);
  const homes = side.flatMap((after) => {
    const before = pairs.oldOf.get(after[0])?.section;
    return before ? [listsOf(before, after)] : [];
  });
  pairs.addByKey('same', all, (piece) => (piece.type === 'prose' ? reader.meaningOf(piece) : undefined));
  // Unlike notes, the tables of a team's requests are the same: the next version of one is sought in its own section first.
  for (const lists of homes) {
    // Likeness alone would take the next one of many equal notes. A copy stands behind its original, so the start goes first.
    pairs.addBeside(lists, reader.isSame);
    pairs.addBeside([lists[0].toReversed(), lists[1].toReversed()], reader.isSame);
    addAlike(lists);
  }
  addAlike(all);
  for (const lists of homes) pairs.addByPlace(lists);
  pairs.addByKey('guess', all, ({ type }) => (type === 'prose' ? undefined : type));
  return pairs;
}

/** A text without ids gets some when it is first opened (`stampIds`), of version 8: two people may give a block two. */
export const isStamped = ({ uid }: Piece): boolean => uid?.[14] === '8';
export const ownId = (piece: Piece): string | undefined => (isStamped(piece) ? undefined : piece.uid);
const idOf = ({ uid, firstId }: Piece): string | undefined => uid ?? firstId;

/** Two people may each have put a separator above a request. */
function haveSameRequest(one: Section, other: Section): boolean {
  const ids = coreOf(one).map(idOf);
  return coreOf(other).some((piece) => ids.includes(idOf(piece)));
}

export const mayBeOne: MayPair = (before, after) =>
  !(ownId(before) && ownId(after)) ||
  before.uid === after.uid ||
  (isSeparator(after) && haveSameRequest(before.section, after.section));
