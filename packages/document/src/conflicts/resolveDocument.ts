import { parsePelmBlockYaml } from '../blocks/parsePelmBlocks';
import { splitBlock } from '../blocks/readBlock';
import { writeBlock } from '../blocks/writeBlock';
import { parseMarkdown } from '../parseMarkdown';
import { coreSchema } from '../schema/coreSchema';
import { readYaml } from '../yaml/readYaml';
import { writeYaml } from '../yaml/writeYaml';
import { addTo } from './addTo';
import { newSeparator, type Piece } from './documentPieces';
import { mapVersions, mergeChange, type Versions, type Winner } from './mergeChange';
import { mergeLines } from './mergeLines';
import { mergeOrder } from './mergeOrder';
import { mergeValues } from './mergeValues';
import type { PieceReader } from './PieceReader';
import type { PairedVersions, Version } from './pairPieces';
import { isStamped, ownId } from './pairSides';

/** A passage of markdown as a save writes it, if it makes a block of it. A missing separator is none. */
function blockOf({ text }: Piece): string {
  const [node, ...others] = parseMarkdown(text).content;
  return text && node && others.length === 0 ? writeBlock(node, coreSchema) : '';
}

/** Nothing where the block can't be read, or holds comments, which would be lost. */
function yamlOf(piece: Piece): unknown {
  const lines = piece.isBlock ? piece.lines : blockOf(piece).trimEnd().split('\n');
  const body = lines.slice(1, -1).join('\n');
  if (!parsePelmBlockYaml(body)) return undefined;
  const { yaml } = splitBlock(body);
  const value = readYaml(yaml);
  const written = writeYaml(value);
  return yaml.match(/^ *#.*/gm)?.some((comment) => !written.includes(comment.trim())) ? undefined : value;
}

function mergeInside(versions: Versions<Piece>, winner: Winner): string[] | undefined {
  if (!versions.some(({ isBlock }) => isBlock))
    return mergeLines(mapVersions(versions, ({ lines }) => lines));
  const values = mapVersions(versions, yamlOf);
  if (!values.every(Boolean)) return undefined;
  return `\`\`\`pelm\n---\n${writeYaml(mergeValues(values, winner))}---\n\`\`\``.split('\n');
}

/** A piece as its side wrote it; it is written anew only if both have changed it, or one has given it an id. */
function mergePiece(
  versions: Versions<Piece | undefined>,
  winner: Winner,
  isSure: boolean,
  isShared: (uid: string | undefined) => boolean,
  { isSame }: PieceReader,
): Piece | undefined {
  const [old, ours, theirs] = versions;
  if (!ours || !theirs) return ours ?? theirs;
  const isSettled = isSame(ours, theirs) || isSame(old, ours) || isSame(old, theirs);
  // Where both say the same, one of them may have changed how it is written, or moved a request to the start, without a separator.
  const isTheirs = ours.text === old?.text || (old?.text && !theirs.text && isSame(ours, theirs));
  const chosen = (isTheirs ? theirs : mergeChange(versions, winner, isSame)) as Piece;
  const { before, gap } = mergeChange(
    versions,
    'ours',
    (one, other) => one?.gap.length === other?.gap.length,
  ) as Piece;
  // An id that both sides have already stands where the chosen one has it.
  const lacksId = chosen.text && !chosen.uid && !isShared(ours.uid ?? theirs.uid);
  const merged = old && (isSettled ? lacksId : isSure) && mergeInside([old, ours, theirs], winner);
  const last = before && (chosen.before ?? before);
  // An id of a first opening gives way to one that others may have already.
  const [own, first] = [ownId(ours) ?? ownId(theirs), [ours, theirs].find(isStamped)?.uid];
  const lines = merged || chosen.lines;
  const saved = own && first ? lines.map((line) => line.replace(first, own)) : lines;
  return { ...chosen, before: last, gap, lines: saved };
}

const sectionsOf = ({ homes }: Version): string[] =>
  [...homes].flatMap(([key, home]) => (key === home ? key : []));

/** The keys of each section, its own first. */
function keysBySection(version: Version): Map<string, string[]> {
  const keys = new Map(sectionsOf(version).map((key) => [key, [key]]));
  for (const [key, home] of version.homes) if (key !== home) addTo(keys, home, key);
  return keys;
}

/** Where a side has deleted only a separator, its blocks, and what was added to them, belong to the section above. */
export function joinSections(
  { versions: [base, ours, theirs], disputed }: PairedVersions,
  { isSame }: PieceReader,
): void {
  const originals = new Set(disputed.values());
  const hasDeleted = ({ pieces }: Version, home: string) => base.pieces.has(home) && !pieces.has(home);
  for (const [side, other] of [
    [ours, theirs],
    [theirs, ours],
  ] as const) {
    for (const [section, [, ...keys]] of keysBySection(base)) {
      const isJoined =
        !side.pieces.has(section) &&
        !originals.has(section) &&
        isSame(base.pieces.get(section), other.pieces.get(section)) &&
        keys.every((key) => side.pieces.has(key) && !hasDeleted(other, side.homes.get(key) as string));
      if (!isJoined) continue;
      const here = new Set(keys);
      for (const version of [base, other]) {
        const own = keysBySection(version);
        const sections = [...own.keys()];
        const place = sections.indexOf(section);
        let home = sections[place - 1] as string;
        for (const key of own.get(section) as string[]) {
          if (here.has(key)) home = side.homes.get(key) as string;
          version.homes.set(key, home);
        }
        version.pieces.delete(section);
        version.homes.delete(section);
      }
    }
  }
}

/**
 * A whole document: what one side has changed holds, and of what both have changed differently, the winner's version. With
 * `asks`, what both have added at one place counts as that, too.
 */
export function resolveDocument(
  { versions, sure, disputed }: PairedVersions,
  winner: Winner,
  reader: PieceReader,
  asks: boolean,
): Map<string, Piece> {
  const [base, ours, theirs] = versions;
  const isAsked = (key: string) => asks && !base.pieces.has(key);
  const [winning, losing] = winner === 'ours' ? [ours, theirs] : [theirs, ours];
  const keys = mapVersions(versions, keysBySection);
  const winningKeys = winner === 'ours' ? keys[1] : keys[2];
  const hasOther = (side: Version, key: string) => !reader.isSame(side.pieces.get(key), base.pieces.get(key));
  const hasChanged = (side: Version, key: string) =>
    side.homes.get(key) !== base.homes.get(key) || hasOther(side, key);
  /** A block that may be another one is taken whole, with its place, if both sides have changed it. */
  const isTakenWhole = (key: string) =>
    !sure.has(key) &&
    versions.every(({ pieces }) => pieces.has(key)) &&
    hasChanged(ours, key) &&
    hasChanged(theirs, key);

  /** A deleted section stays or goes as a whole. */
  const isChanged = (section: string) => {
    const inside = winningKeys.get(section) as string[];
    const here = new Set(inside);
    const before = keys[0].get(section)?.filter((key) => here.has(key)) ?? [];
    return !inside.every((key, place) => key === before[place]);
  };
  const originals = new Set(disputed.values());
  const held = new Set(
    sectionsOf(winning).filter((key) => !losing.pieces.has(key) && (originals.has(key) || isChanged(key))),
  );
  const isLeft = (section: string) =>
    held.has(section) ||
    (!base.pieces.has(section) && (!disputed.has(section) || winning.pieces.has(section))) ||
    (ours.pieces.has(section) && theirs.pieces.has(section));

  const homeOf = (key: string, sections: ReadonlySet<string>): string | undefined => {
    const homes = mapVersions(versions, (version) => version.homes.get(key));
    const won = winning.homes.get(key);
    if (held.has(won as string) || isTakenWhole(key)) return won;
    if (homes[1] && homes[2]) {
      const home = mergeChange(homes, winner) as string;
      return sections.has(home) ? home : won;
    }
    const isKept = !homes[0] || (won && hasChanged(winning, key));
    return isKept ? (homes[1] ?? homes[2]) : undefined;
  };
  const place = (): { sections: Set<string>; homes: Map<string, string | undefined> } => {
    const left = mapVersions(versions, (version) => sectionsOf(version).filter(isLeft));
    const sections = new Set(mergeOrder(left, winner, isAsked));
    const all = new Set([...ours.pieces.keys(), ...theirs.pieces.keys()]);
    const homes = new Map([...all].map((key) => [key, homeOf(key, sections)]));
    // Each side has deleted the section where the other has a block.
    const lost = [...homes].flatMap(([key, home]) =>
      home && !sections.has(home) && home === winning.homes.get(key) ? home : [],
    );
    if (lost.length === 0) return { sections, homes };
    for (const section of lost) held.add(section);
    return place();
  };
  const { sections, homes } = place();

  const uids = [ours, theirs].map(({ pieces }) => new Set([...pieces.values()].map(({ uid }) => uid)));
  const isShared = (uid: string | undefined) => uids.every((all) => all.has(uid));
  const merged = new Map<string, Piece>();
  for (const section of sections) {
    const inside = mapVersions(keys, (each) =>
      (each.get(section) ?? []).filter((key) => homes.get(key) === section),
    );
    for (const key of mergeOrder(inside, winner, isAsked)) {
      const sides = isTakenWhole(key) ? ([losing, winning, losing] as const) : versions;
      const pieces = mapVersions(sides, (version) => version.pieces.get(key));
      const piece = mergePiece(pieces, winner, sure.has(key), isShared, reader) as Piece;
      // Only the first request can do without a separator.
      const isWritten = piece.text || [...merged.values()].every(({ type }) => type === 'prose');
      const left = isWritten ? piece : { ...piece, ...newSeparator };
      if (left.text) merged.set(key, left);
    }
  }
  return merged;
}
