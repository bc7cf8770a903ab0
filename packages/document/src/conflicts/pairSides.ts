import { isSeparator, type Piece, type Section } from './documentPieces';
import { type How, Pairs } from './Pairs';
import type { PieceReader } from './PieceReader';
import { scorePairs } from './scorePairs';
import { claimedId, coreOf, isTable, traitsOfBlock, traitsOfSection } from './traits';

export type MayPair = (before: Piece, after: Piece, how: How) => boolean;

const LEAST_ALIKE = 0.5;
/** Every two requests have some words in common. A new one isn't the later version of one that has gone. */
const LEAST_IN_COMMON = 1;
/** What a section that was made in a window must have in common with one that had another id. */
const LEAST_FOR_NEW = 4;

/** Finds the earlier version of each section and block of a side: of each two, by all that they have in common. */
export function pairSides(
  base: Section[],
  side: Section[],
  reader: PieceReader,
  mayPair: MayPair,
): Pairs<Piece> {
  const isAtHome = (before: Piece, after: Piece) => pairs.oldOf.get(after.section[0]) === before.section[0];
  // Something is left of what has moved, and nothing moves from a section that has gone into a new one.
  const mayMove = (before: Piece, after: Piece) => {
    if (pairs.newOf.has(before.section[0])) return true;
    // The tables of a team's requests are the same, so one goes with its own.
    const isOwn = !isTable(before) || reader.alike(coreOf(before.section), coreOf(after.section)) > 0;
    return isOwn && pairs.oldOf.has(after.section[0]);
  };
  const pairs: Pairs<Piece> = new Pairs(
    (before, after, how) =>
      before.type === after.type &&
      mayPair(before, after, how) &&
      (how === 'id' || isSeparator(after) || isAtHome(before, after) || mayMove(before, after)),
  );

  const separators = [base.map(([separator]) => separator), side.map(([separator]) => separator)] as const;
  pairs.addByKey('same', [separators[0].slice(0, 1), separators[1].slice(0, 1)], () => 'start');
  const scores = scorePairs([base.slice(1), side.slice(1)], (section) =>
    traitsOfSection(section, reader),
  ).map(({ before: [before], after: [after], score }) => ({ before, after, score, how: 'alike' as const }));
  // What was made in a window has an id, and would have kept it.
  const olds = new Set(base.flat().map(({ uid }) => uid));
  const isNew = (piece: Piece) => ownId(piece) && !olds.has(piece.uid);
  const made = new Set(side.filter((all) => coreOf(all).length > 0 && coreOf(all).every(isNew)));
  pairs.addByScore(scores.filter(({ after, score }) => score > LEAST_IN_COMMON && !made.has(after.section)));
  pairs.addByScore(scores.filter(({ score }) => score > LEAST_FOR_NEW));
  pairs.addByPlace(separators);

  const blocksOf = (pieces: Piece[]) => pieces.filter((piece) => !isSeparator(piece));
  const all = [blocksOf(base.flat()), blocksOf(side.flat())] as const;
  const homes = [...pairs.oldOf].map(
    ([after, before]) => [blocksOf(before.section), blocksOf(after.section)] as const,
  );
  for (const lists of homes) {
    pairs.addByKey('id', lists, claimedId);
    // Of many equal notes, nothing but their order tells which is which.
    pairs.addBeside(lists, reader.isSame);
    pairs.addBeside([lists[0].toReversed(), lists[1].toReversed()], reader.isSame);
  }
  const places = new Map(separators[0].map((separator, place) => [separator, `${place}`]));
  const homeOf = ({ section: [separator] }: Piece) => places.get(pairs.oldOf.get(separator) ?? separator);
  const likely = scorePairs(pairs.free(all), (piece) => traitsOfBlock(piece, homeOf(piece), reader));
  pairs.addByScore(
    likely.flatMap(({ before, after, score }) => {
      const isSame = before.type === 'prose' && reader.isSame(before, after);
      const how: How = isSame || isAtHome(before, after) ? 'alike' : 'guess';
      const hasSameId = claimedId(before) !== undefined && claimedId(before) === claimedId(after);
      if (hasSameId) return { before, after, score, how: 'id' };
      return reader.alike([before], [after]) > LEAST_ALIKE ? { before, after, score, how } : [];
    }),
  );
  for (const lists of homes) pairs.addByPlace(lists);
  pairs.addByKey('guess', all, ({ type }) => (type === 'prose' ? undefined : type));
  return pairs;
}

/** A text without ids gets some when it is first opened (`stampIds`), of version 8: two people may give a block two. */
export const isStamped = ({ uid }: Piece): boolean => uid?.[14] === '8';
export const ownId = (piece: Piece): string | undefined => (isStamped(piece) ? undefined : piece.uid);

/** Two people may each have put a separator above a request. */
function haveSameRequest(one: Section, other: Section): boolean {
  const ids = coreOf(one).map(claimedId);
  return coreOf(other).some((piece) => ids.includes(claimedId(piece)));
}

export const mayBeOne: MayPair = (before, after) =>
  !(ownId(before) && ownId(after)) ||
  before.uid === after.uid ||
  (isSeparator(after) && haveSameRequest(before.section, after.section));
