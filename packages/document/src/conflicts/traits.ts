import { isSeparator, type Piece, type Section } from './documentPieces';
import type { PieceReader } from './PieceReader';
import type { Traits } from './scorePairs';

export const nameOf = ([{ label }]: Section): string | undefined => label;

export const isTable = ({ text }: Piece): boolean => /^ *- type: table$/m.test(text);

/** What tells a section from others: its requests. A team's requests may share their tables, and their notes may be alike. */
export function coreOf([, ...pieces]: Piece[]): Piece[] {
  const own = pieces.filter((piece) => piece.type !== 'prose' && !isTable(piece));
  return own.filter(({ type }) => type === own[0]?.type);
}

/** What belongs to a piece: for a separator, its section. */
export const extentOf = (piece: Piece): Piece[] => (isSeparator(piece) ? piece.section : [piece]);

/** The id that a piece claims: a copy made in another editor has that of its original. */
export const claimedId = ({ writtenId, firstId }: Piece): string | undefined => writtenId ?? firstId;

type Trait = [kind: string, value: string | undefined, weight: number];

/** With the words of the pieces, which weigh so much together. */
function join(traits: Trait[], pieces: Piece[], weight: number, reader: PieceReader): Traits {
  const joined = new Map(
    traits.flatMap(([kind, value, weight]) => (value ? [[`${kind} ${value}`, weight] as const] : [])),
  );
  const words = pieces.flatMap(reader.wordsOf);
  const length = words.join('').length;
  for (const word of words)
    joined.set(`word ${word}`, (joined.get(`word ${word}`) ?? 0) + (weight * word.length) / length);
  return joined;
}

export function traitsOfSection(section: Section, reader: PieceReader): Traits {
  const [separator, ...pieces] = section;
  const core = coreOf(section);
  const path = reader.pathOf(core, false);
  const traits: Trait[] = [
    ['name', nameOf(section), 12],
    ['separator', claimedId(separator), 6],
    ['requests', core.map(reader.meaningOf).join('\n'), 4],
    ...core.map((piece): Trait => ['id', claimedId(piece), 2]),
    ['method and path', path && reader.methodOf(core) + path, 2],
    ['start of the path', reader.pathOf(core, true), 1],
    ...pieces.map((piece): Trait => ['block', reader.meaningOf(piece), 1]),
  ];
  return join(traits, pieces, 4, reader);
}

/** `home` is the earlier version of the section that the block stands in. */
export function traitsOfBlock(piece: Piece, home: string | undefined, reader: PieceReader): Traits {
  const traits: Trait[] = [
    // The tables of a team's requests are the same, so one is sought in its own section; a note may be anywhere.
    ['home', home && piece.type + home, piece.type === 'prose' ? 1 : 6],
    ['id', claimedId(piece), 3],
  ];
  return join(traits, [piece], 2, reader);
}
