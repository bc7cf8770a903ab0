import type { Piece, Section } from './documentPieces';
import type { Versions } from './mergeChange';
import { type How, Pairs } from './Pairs';
import { PieceReader } from './PieceReader';

interface Pairing {
  sections: Pairs<Section>;
  pieces: Pairs<Piece>;
}

/** For two sections, it is asked about their separators. */
type MayPair = (before: Piece | undefined, after: Piece | undefined, how: How) => boolean;

const LEAST_ALIKE = 0.5;

const allOf = ({ head, pieces }: Section): Piece[] => (head ? [head, ...pieces] : pieces);
const piecesIn = (sections: Section[]): Piece[] => sections.flatMap(({ pieces }) => pieces);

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

/** Finds the earlier version of each section and block of a side. */
function pairSides(base: Section[], side: Section[], reader: PieceReader, mayPair: MayPair): Pairing {
  const sections = new Pairs<Section>((before, after, how) => mayPair(before.head, after.head, how));
  const pieces = new Pairs<Piece>(
    (before, after, how) => before.type === after.type && mayPair(before, after, how),
  );
  const all: [Piece[], Piece[]] = [piecesIn(base), piecesIn(side)];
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
  pairSections(base, side, { sections, pieces }, reader);
  for (const [after, before] of sections.oldOf) {
    const lists: typeof all = [before.pieces, after.pieces];
    pieces.addBeside('same', lists, reader.isSame);
    pieces.addBeside('same', [before.pieces.toReversed(), after.pieces.toReversed()], reader.isSame);
    pieces.addByKey('same', lists, reader.meaningOf, false);
    addAlike(lists, (score) => (score > LEAST_ALIKE ? 'alike' : 'guess'));
    pieces.addByPlace(lists);
    // The only two of their type that are left.
    pieces.addByKey('guess', lists, ({ type }) => (type === 'prose' ? undefined : type));
  }
  pieces.addByKey('guess', all, reader.meaningOf, false);
  addAlike(all, () => 'guess');
  return { sections, pieces };
}

const mayBeOne: MayPair = (before, after) => !before?.uid || !after?.uid || before.uid === after.uid;

function pairWithAncestor(base: Section[], side: Section[], reader: PieceReader): Pairing {
  // Where other blocks have ids, a block has not lost its own: it is another one.
  const hasIds = side.flatMap(allOf).some(({ uid }) => uid !== undefined);
  return pairSides(base, side, reader, (before, after, how) => {
    const hasLostId = before?.uid !== undefined && after?.uid === undefined;
    return mayBeOne(before, after, how) && !(hasLostId && (hasIds || how === 'place'));
  });
}

const HOW_SURE: readonly How[] = ['id', 'same', 'alike', 'place', 'guess'];

/**
 * A first save gives a block an id that follows from the text before it, so both sides have the same. The ancestor's block
 * gets it, too: else a copy that still says what it said would pass for it.
 */
function giveSavedIds([base, ...sides]: Versions<Section[]>, reader: PieceReader): void {
  const idsOf = (sections: Section[]) => new Set(sections.flatMap(allOf).flatMap(({ uid }) => uid ?? []));
  const [old, mine, others] = [base, ...sides].map(idsOf) as [Set<string>, Set<string>, Set<string>];
  const saved = new Set([...mine].filter((uid) => others.has(uid) && !old.has(uid)));
  if (saved.size === 0) return;
  const isOld = (piece?: Piece) => !piece?.uid || saved.has(piece.uid) || old.has(piece.uid);
  const found = sides.flatMap((side) => {
    const known = side.map(({ head, name, pieces }) => {
      const section: Section = { head: isOld(head) ? head : undefined, name, pieces: [] };
      section.pieces = pieces.filter(isOld).map((piece) => ({ ...piece, section }));
      return section;
    });
    const { sections, pieces } = pairSides(base, known, reader, mayBeOne);
    return [
      ...[...sections.oldOf].map(([after, { head }]) => [sections.how.get(after), head, after.head] as const),
      ...[...pieces.oldOf].map(([after, before]) => [pieces.how.get(after), before, after] as const),
    ];
  });
  for (const sure of HOW_SURE)
    for (const [how, before, after] of found)
      if (how === sure && before && !before.uid && after?.uid && saved.delete(after.uid))
        before.uid = after.uid;
}

/** Whether a block of one side of a conflict is a version of one of the other. */
export function haveSameBlocks(current: Section[], incoming: Section[]): boolean {
  const { sections, pieces } = pairSides(current, incoming, new PieceReader(), (one, other, how) => {
    // Two paragraphs at one place are two texts; two stretches of code may be versions of one.
    const isMarkdown = [one, other].some((piece) => piece && !piece.text.startsWith('```'));
    return mayBeOne(one, other, how) && !(isMarkdown && how === 'place');
  });
  const isOneSection = (one: Section, other: Section) => sections.oldOf.get(one) === other;
  const isSameName = [...sections.oldOf].some(([one, other]) => one.name && one.name === other.name);
  // Two new sections may have the same table.
  const areApart = (one: Section, other: Section) => one.head && other.head && !isOneSection(one, other);
  return isSameName || [...pieces.oldOf].some(([one, other]) => !areApart(one.section, other.section));
}

/** Takes back pairs that may be wrong, where that would put a change of the other side into the wrong block. */
function findDoubtful(
  { sections, pieces }: Pairing,
  other: Pairing,
  side: Section[],
  { alike, isSame }: PieceReader,
): { sections: Section[]; pieces: Piece[] } {
  const newSections = side.filter((section) => !sections.oldOf.has(section)).map(allOf);
  const newPieces = piecesIn(side).filter((piece) => !pieces.oldOf.has(piece));
  const places = new Map(side.flatMap(allOf).map((piece, place) => [piece, place]));
  const placeOf = ([first]: Piece[]) => places.get(first as Piece) ?? 0;
  const areSame = (one: Piece[], others: Piece[]) =>
    one.length === others.length && one.every((piece, place) => isSame(piece, others[place]));
  /** Whether something new may as well be the later version. A copy stands behind what it was made of. */
  const hasRival = (before: Piece[], after: Piece[], rivals: Piece[][], least: number) => {
    const isCopy = (rival: Piece[]) => placeOf(rival) > placeOf(after) || areSame(before, rival);
    const others = areSame(before, after) ? rivals.filter((rival) => !isCopy(rival)) : rivals;
    return others.some((rival) => alike(before, rival) > least);
  };
  const doubtful = [...sections.oldOf].filter(([after, before]) => {
    const others = other.sections.newOf.get(before);
    if (!before.head || sections.how.get(after) === 'id' || !others) return false;
    if (areSame(allOf(before), allOf(others))) return false;
    const isOther =
      sections.how.get(after) === 'place' &&
      after.pieces.length > 0 &&
      alike(allOf(before), allOf(after)) === 0;
    return isOther || hasRival(allOf(before), allOf(after), newSections, 0.6);
  });
  const doubtfulPieces = [...pieces.oldOf].filter(([after, before]) => {
    const others = other.pieces.newOf.get(before);
    if (pieces.how.get(after) === 'id' || !others || isSame(before, others)) return false;
    // A copy elsewhere takes nothing from a block that is still in its section.
    const isAtHome =
      sections.how.get(after.section) === 'id' && sections.oldOf.get(after.section) === before.section;
    const rivals = newPieces.filter(
      ({ type, section }) => type === after.type && (!isAtHome || section === after.section),
    );
    return hasRival(
      [before],
      [after],
      rivals.map((piece) => [piece]),
      0.8,
    );
  });
  return { sections: doubtful.map(([after]) => after), pieces: doubtfulPieces.map(([after]) => after) };
}

/** One version of a document. Sections and pieces with one key are versions of each other, and each version has its order. */
export interface Version {
  /** The separators of the sections. */
  heads: Map<string, Piece | undefined>;
  pieces: Map<string, Piece>;
  /** The section of each piece. */
  homes: Map<string, string>;
}

/** The signature tells what is the same on both sides; a copy behind its original has none, since each side has its own. */
type KeyOf = (item: Piece | Section, signature: () => string | undefined) => string;

function nameVersion(side: Section[], keyOf: KeyOf, { meaningOf }: PieceReader): Version {
  const version: Version = { heads: new Map(), pieces: new Map(), homes: new Map() };
  const signatureOf = (last: string, pieces: Piece[], before: Piece[] = []) => {
    const [saying, sayingBefore] = [pieces, before].map((all) => all.map(meaningOf).join());
    return saying === sayingBefore ? undefined : `${last} ${saying}`;
  };
  let lastSection: Section | undefined;
  let lastHome = '';
  for (const section of side) {
    const before = lastSection && allOf(lastSection);
    const home = keyOf(section, () => section.head?.uid ?? signatureOf(lastHome, allOf(section), before));
    version.heads.set(home, section.head);
    let last = home;
    for (const [place, piece] of section.pieces.entries()) {
      const beside = section.pieces.slice(Math.max(0, place - 1), place);
      last = keyOf(piece, () => piece.uid ?? signatureOf(last, [piece], beside));
      version.pieces.set(last, piece);
      version.homes.set(last, home);
    }
    [lastSection, lastHome] = [section, home];
  }
  return version;
}

export interface PairedVersions {
  versions: Versions<Version>;
  /** The keys of blocks that can be merged inside. */
  sure: Set<string>;
  /** The keys of sections that one side has changed, and of which the other may have only a copy. */
  disputed: Set<string>;
}

export function pairPieces(versions: Versions<Section[]>, reader: PieceReader): PairedVersions {
  giveSavedIds(versions, reader);
  const [base, ours, theirs] = versions;
  const pairings = [ours, theirs].map((side) => pairWithAncestor(base, side, reader)) as [Pairing, Pairing];
  const doubtful = [
    findDoubtful(pairings[0], pairings[1], ours, reader),
    findDoubtful(pairings[1], pairings[0], theirs, reader),
  ];
  // If both sides were in doubt about one section, each would have it as a new one.
  const isOnlyMine = (section: Section, place: number) => {
    const others = pairings[1 - place]?.sections.newOf.get(
      pairings[place]?.sections.oldOf.get(section) as Section,
    );
    return !doubtful[1 - place]?.sections.includes(others as Section);
  };
  const doubts = doubtful.map(({ sections, pieces }, place) => {
    const own = sections.filter((section) => isOnlyMine(section, place));
    const pairing = pairings[place] as Pairing;
    // What has come from another section is in no doubt.
    const inside = piecesIn(own).filter(
      (piece) =>
        pairing.pieces.how.get(piece) !== 'id' &&
        pairing.pieces.oldOf.get(piece)?.section === pairing.sections.oldOf.get(piece.section),
    );
    return { sections: own, pieces: [...inside, ...pieces] };
  });
  const disputed = doubts.flatMap(({ sections }, place) =>
    sections.flatMap((section) => pairings[place]?.sections.oldOf.get(section) ?? []),
  );
  for (const [place, { sections, pieces }] of pairings.entries()) {
    doubts[place]?.sections.forEach((section) => {
      sections.remove(section);
    });
    doubts[place]?.pieces.forEach((piece) => {
      pieces.remove(piece);
    });
  }
  const keys = new Map<Piece | Section, string>();
  const newKey = (item: Piece | Section) => {
    const key = `${keys.size}`;
    keys.set(item, key);
    return key;
  };
  const old = nameVersion(base, newKey, reader);
  // What both sides have added is one thing if it has one id, or says the same behind the same block.
  const added = new Map<string, string>();
  const [mine, others] = pairings.map(({ sections, pieces }, place) => {
    const taken = new Set<string>();
    const keyOf: KeyOf = (item, signature) => {
      const before = sections.oldOf.get(item as Section) ?? pieces.oldOf.get(item as Piece);
      if (before) return keys.get(before) ?? '';
      const sign = signature();
      if (!sign || taken.has(sign)) return newKey(item);
      taken.add(sign);
      const key = added.get(sign) ?? newKey(item);
      added.set(sign, key);
      return key;
    };
    return nameVersion(place === 0 ? ours : theirs, keyOf, reader);
  }) as [Version, Version];
  const isSure = (key: string) =>
    [mine, others].every(({ pieces }, place) => {
      const piece = pieces.get(key);
      return piece && pairings[place]?.pieces.isSure(piece);
    });
  return {
    versions: [old, mine, others],
    sure: new Set([...old.pieces.keys()].filter(isSure)),
    disputed: new Set(disputed.map((section) => keys.get(section) ?? '')),
  };
}
