import type { Piece, Section } from './documentPieces';
import type { Versions } from './mergeChange';
import { PieceReader } from './PieceReader';
import { allOf, type IsNew, type MayPair, mayBeOne, type Pairing, pairSides, piecesIn } from './pairSides';
import { findNew, giveSavedIds } from './savedIds';

function pairWithAncestor(base: Section[], side: Section[], isNew: IsNew, reader: PieceReader): Pairing {
  // Where other blocks have ids, a block has not lost its own: it is another one.
  const hasIds = side.flatMap(allOf).some(({ uid }) => uid !== undefined);
  const mayPair: MayPair = (before, after, how) => {
    const hasLostId = before?.uid !== undefined && after?.uid === undefined;
    return mayBeOne(before, after, how) && !(hasLostId && (hasIds || how === 'place'));
  };
  return pairSides(base, side, reader, mayPair, isNew);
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
  isNew: IsNew,
  { alike, isSame }: PieceReader,
): { sections: Section[]; pieces: Piece[] } {
  const newSections = side
    .filter((section) => !sections.oldOf.has(section) && !(section.head && isNew(section.head)))
    .map(allOf);
  const newPieces = piecesIn(side).filter((piece) => !pieces.oldOf.has(piece) && !isNew(piece));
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

export function pairPieces([base, ours, theirs]: Versions<Section[]>, reader: PieceReader): PairedVersions {
  const areNew = [findNew(base, ours), findNew(base, theirs)] as const;
  giveSavedIds(
    base,
    [
      [ours, areNew[0]],
      [theirs, areNew[1]],
    ],
    reader,
  );
  const pairings = [
    pairWithAncestor(base, ours, areNew[0], reader),
    pairWithAncestor(base, theirs, areNew[1], reader),
  ] as const;
  const doubtful = [
    findDoubtful(pairings[0], pairings[1], ours, areNew[0], reader),
    findDoubtful(pairings[1], pairings[0], theirs, areNew[1], reader),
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
