import type { Piece, Section } from './documentPieces';
import { type How, Pairs } from './Pairs';
import type { PieceReader } from './PieceReader';

export interface Pairing {
  sections: Pairs<Section>;
  pieces: Pairs<Piece>;
}

/** Tells what a side has surely added. */
export type IsNew = (piece: Piece) => boolean;

/** For two sections, it is asked about their separators. */
export type MayPair = (before: Piece | undefined, after: Piece | undefined, how: How) => boolean;

const LEAST_ALIKE = 0.5;

export const allOf = ({ head, pieces }: Section): Piece[] => (head ? [head, ...pieces] : pieces);
export const piecesIn = (sections: Section[]): Piece[] => sections.flatMap(({ pieces }) => pieces);

/** The highest score first: for each block in common, for the same name, for how much is alike, and for an introduction. */
function pairSections(
  base: Section[],
  side: Section[],
  { sections, pieces }: Pairing,
  { alike }: PieceReader,
): void {
  sections.addByKey('id', [base, side], ({ head }) => head?.uid);
  const scores = new Map<Section, Map<Section, number>>();
  const add = (before: Section, after: Section, score: number) => {
    if (sections.newOf.has(before) || sections.oldOf.has(after)) return;
    const found = scores.get(before) ?? new Map<Section, number>();
    scores.set(before, found.set(after, (found.get(after) ?? 0) + score));
  };
  for (const [piece, old] of pieces.oldOf) add(old.section, piece.section, piece.type === 'prose' ? 1 : 2);
  const [olds, news] = sections.free([base, side]);
  for (const before of olds)
    for (const after of news) if (before.name && before.name === after.name) add(before, after, 3);
  const [first, other] = [base[0], side[0]];
  const isIntroduction = first?.pieces.every(({ type }) => type === 'prose');
  if (first && other) add(first, other, isIntroduction ? 9 : 0);
  sections.addByScore(
    [...scores].flatMap(([before, others]) =>
      [...others].map(([after, score]) => {
        const isSameKind = Boolean(before.head) === Boolean(after.head);
        const likeness = alike(allOf(before), allOf(after)) * 4;
        return { before, after, score: score + (isSameKind ? 3 : 0) + likeness, how: 'alike' as const };
      }),
    ),
  );
  sections.addByPlace([base, side]);
}

/** Pairs the only two of their type that are left. */
const typeOfBlock = ({ type }: Piece): string | undefined => (type === 'prose' ? undefined : type);

/** Finds the earlier version of each section and block of a side, but for what is known to be new. */
export function pairSides(
  base: Section[],
  side: Section[],
  reader: PieceReader,
  mayPair: MayPair,
  isNew: IsNew = () => false,
): Pairing {
  const withoutNew = (all: Piece[]) => all.filter((piece) => !isNew(piece));
  const sections = new Pairs<Section>((before, after, how) => mayPair(before.head, after.head, how));
  const pieces = new Pairs<Piece>(
    (before, after, how) => before.type === after.type && mayPair(before, after, how),
  );
  const all: [Piece[], Piece[]] = [piecesIn(base), withoutNew(piecesIn(side))];
  const addAlike = (lists: typeof all, howOf: (score: number) => How) => {
    const [olds, news] = pieces.free(lists);
    const scores = olds.flatMap((before) =>
      (reader.isTired ? [] : news).flatMap((after) => {
        const score = pieces.mayPair(before, after, 'alike') ? reader.alike([before], [after]) : 0;
        return score < LEAST_ALIKE ? [] : { before, after, score, how: howOf(score) };
      }),
    );
    pieces.addByScore(scores);
  };

  pieces.addByKey('id', all, ({ uid }) => uid);
  pieces.addByKey('same', all, ({ text }) => text);
  pieces.addByKey('same', all, reader.meaningOf);
  pairSections(
    base,
    side.filter(({ head }) => !head || !isNew(head)),
    { sections, pieces },
    reader,
  );
  for (const [after, before] of sections.oldOf) {
    const lists: typeof all = [before.pieces, withoutNew(after.pieces)];
    pieces.addBeside('same', lists, reader.isSame);
    const [olds, news] = lists;
    pieces.addBeside('same', [olds.toReversed(), news.toReversed()], reader.isSame);
    pieces.addByKey('same', lists, reader.meaningOf, false);
    addAlike(lists, (score) => (score > LEAST_ALIKE ? 'alike' : 'guess'));
    pieces.addByPlace(lists);
    pieces.addByKey('guess', lists, typeOfBlock);
  }
  pieces.addByKey('guess', all, reader.meaningOf, false);
  addAlike(all, () => 'guess');
  pieces.addByKey('guess', all, typeOfBlock);
  return { sections, pieces };
}

export const mayBeOne: MayPair = (before, after) => !before?.uid || !after?.uid || before.uid === after.uid;
