import { typesWithTopLevelUid } from '../schema/coreSchema';
import { type Piece, textOf } from './documentPieces';

/** What git keeps of a merge until its file is staged. */
export interface MergedVersions {
  base: string;
  ours: string;
  theirs: string;
  /** The text that git has left in the file. */
  left?: string | undefined;
}

export type Sides<Value> = { base: Value; current: Value; incoming: Value };
const SIDES = ['base', 'current', 'incoming'] as const;

/** Marks the other copy of a block that stands twice on one side: git takes a move for a deletion and an addition. */
export const COPY = 'copy ';

function placesBy<Key>(places: Iterable<number>, keyOf: (place: number) => Key): Map<Key, number[]> {
  const found = new Map<Key, number[]>();
  for (const place of places) found.set(keyOf(place), [...(found.get(keyOf(place)) ?? []), place]);
  return found;
}

/** Without an id, a piece is known by its text and its section: many requests have the same table. */
function keysOf(pieces: readonly Piece[]): string[] {
  const seen = new Map<string, number>();
  let section = '';
  return pieces.map((piece) => {
    if (piece.type === 'request-separator') section = piece.uid ?? '';
    if (piece.uid) return `#${piece.uid}`;
    const key = `${section} ${piece.kind === 'frontMatter' ? piece.kind : textOf(piece)}`;
    const count = seen.get(key) ?? 0;
    seen.set(key, count + 1);
    return `${count}/${key}`;
  });
}

/**
 * Of two blocks with one id, the one that the other side has too keeps it. Where both sides have two, as in a conflict that
 * isn't settled yet, neither is a copy.
 */
function setCopiesApart(
  [keys, pieces]: [string[], readonly Piece[]],
  [otherKeys, others]: [string[], readonly Piece[]],
): string[] {
  const places = placesBy(keys.keys(), (place) => keys[place]);
  if (places.size === keys.length) return keys;
  const shared = new Set(others.map(textOf));
  const kept = new Set(
    [...places.values()].map(
      (same) => same.find((place) => shared.has(textOf(pieces[place] as Piece))) ?? same[0],
    ),
  );
  const isTwiceThere = (key: string) => otherKeys.indexOf(key) !== otherKeys.lastIndexOf(key);
  return keys.map((key, place) => {
    if (kept.has(place)) return key;
    return isTwiceThere(key) ? `${places.get(key)?.indexOf(place)} ${key}` : `${COPY}${place} ${key}`;
  });
}

/** Two people who save a document for the first time give the same block two ids. What they say leads to one. */
function joinByMeaning(keys: Sides<string[]>, pieces: Sides<Piece[]>, meaningOf: (piece: Piece) => string) {
  const known = new Set([...keys.current, ...keys.incoming]);
  const lost = keys.base.flatMap((key, place) => (known.has(key) || key.startsWith('#') ? [] : place));
  if (lost.length === 0) return;
  const old = new Set(keys.base);
  const aliases = new Map<string, string>();
  for (const side of ['current', 'incoming'] as const) {
    const free = placesBy(lost, (place) => meaningOf(pieces.base[place] as Piece));
    for (const [place, key] of keys[side].entries()) {
      if (old.has(key)) continue;
      const same = free.get(meaningOf(pieces[side][place] as Piece))?.shift();
      if (same !== undefined) aliases.set(key, keys.base[same] ?? key);
    }
  }
  for (const side of ['current', 'incoming'] as const)
    keys[side] = keys[side].map((key) => aliases.get(key) ?? key);
}

/** Without an id, a block is known by its type and by what stands around it; prose gets its id with the first save. */
function joinByPlace(keys: Sides<string[]>, pieces: Sides<Piece[]>) {
  const old = new Map(keys.base.map((key, place) => [key, place]));
  const kindOf = (piece: Piece | undefined) => `${piece?.kind} ${piece?.type} ${piece?.uid}`;
  for (const side of ['current', 'incoming'] as const) {
    const own = keys[side];
    const known = new Set(own);
    let place = 0;
    for (const [index, key] of own.entries()) {
      const same = old.get(key);
      if (same !== undefined) place = same + 1;
      const piece = pieces[side][index];
      const isProse = typesWithTopLevelUid.has(piece?.type ?? '');
      if (same !== undefined || (key.startsWith('#') && !isProse)) continue;
      const isLost = (lost: number) => lost < keys.base.length && !known.has(keys.base[lost] ?? '');
      for (let lost = place; isLost(lost); lost += 1) {
        const isBesideSame = own[index - 1] === keys.base[lost - 1] || own[index + 1] === keys.base[lost + 1];
        const before = pieces.base[lost];
        const isSameKind = kindOf(before) === kindOf(piece) || (isProse && before?.kind === 'prose');
        if (!isBesideSame || !isSameKind) continue;
        own[index] = keys.base[lost] ?? key;
        place = lost + 1;
        break;
      }
    }
  }
}

/** As `joinByPlace`, where the ancestor isn't known. */
function joinTornBlocks(keys: Sides<string[]>, pieces: Sides<Piece[]>) {
  const [ours, theirs] = [new Set(keys.current), new Set(keys.incoming)];
  const free = keys.current.filter(
    (key, index) => !theirs.has(key) && pieces.current[index]?.kind === 'block' && !key.startsWith('#'),
  );
  keys.incoming = keys.incoming.map((key, index) => {
    const piece = pieces.incoming[index];
    if (ours.has(key) || piece?.kind !== 'block' || key.startsWith('#')) return key;
    const isSameBlock = pieces.current[keys.current.indexOf(free[0] ?? '')]?.type === piece.type;
    return (isSameBlock && free.shift()) || key;
  });
}

/** The new pieces beside each new piece. */
function runsOf(keys: string[], old: ReadonlySet<string>): Map<string, string[]> {
  const runs = new Map<string, string[]>();
  let run: string[] = [];
  for (const key of keys) {
    if (old.has(key)) run = [];
    else {
      run.push(key);
      runs.set(key, run);
    }
  }
  return runs;
}

/** Two people may both add the same table, each to a section of their own. */
function partTwins(keys: Sides<string[]>, isFromBoth: (key: string) => boolean) {
  // Without an ancestor, all that the sides share would be new.
  if (keys.base.length === 0) return;
  const old = new Set(keys.base);
  const [ours, theirs] = [runsOf(keys.current, old), runsOf(keys.incoming, old)];
  const twins = new Set(
    [...ours].flatMap(([key, run]) => {
      const other = theirs.get(key);
      const isApart =
        !key.startsWith('#') &&
        other?.some((beside) => !ours.has(beside)) &&
        run.some((beside) => !theirs.has(beside)) &&
        isFromBoth(key);
      return isApart ? [key] : [];
    }),
  );
  keys.incoming = keys.incoming.map((key) => (twins.has(key) ? `twin ${key}` : key));
}

/** Gives each piece a key; pieces with one key are versions of each other. */
export function pairPieces(
  pieces: Sides<Piece[]>,
  meaningOf: (piece: Piece) => string,
  versions?: MergedVersions,
): Sides<string[]> {
  const [base, current, incoming] = SIDES.map((side) => keysOf(pieces[side])) as [
    string[],
    string[],
    string[],
  ];
  const keys = {
    base: setCopiesApart([base, pieces.base], [[], []]),
    current: setCopiesApart([current, pieces.current], [incoming, pieces.incoming]),
    incoming: setCopiesApart([incoming, pieces.incoming], [current, pieces.current]),
  };
  if (pieces.base.length === 0) joinTornBlocks(keys, pieces);
  joinByMeaning(keys, pieces, meaningOf);
  joinByPlace(keys, pieces);
  const sides = versions && [versions.ours, versions.theirs].map((text) => text.replaceAll('\r', ''));
  partTwins(keys, (key) => !sides || sides.every((text) => text.includes(key.slice(key.indexOf(' ') + 1))));
  return keys;
}
