import type { Section } from './documentPieces';
import { mapVersions, type Versions } from './mergeChange';
import type { PieceReader } from './PieceReader';
import { type IsNew, mayBeOne, pairSides } from './pairSides';

export const idsOf = (sections: Section[]): Set<string> =>
  new Set(sections.flat().flatMap(({ uid }) => uid ?? []));

/**
 * The first save of a document without ids gives it ids that follow from its text (`stampIds`), of version 8: two people get
 * the same. What was added or copied in the editor has random ones: a copy that still says what it said is not the original.
 */
export function findNew(old: ReadonlySet<string>, side: Section[]): IsNew {
  const added = [...idsOf(side)].filter((uid) => !old.has(uid));
  const random = new Set(added.filter((uid) => uid[14] !== '8'));
  return ({ uid = '' }) => random.size < added.length && random.has(uid);
}

/** Gives the ancestor's blocks the ids that both sides have given them, so that they are found by these. */
export function giveSavedIds(versions: Versions<Section[]>, reader: PieceReader): void {
  const [base, ...sides] = versions;
  const [old, mine, others] = mapVersions(versions, idsOf);
  const shared = new Set([...mine].filter((uid) => others.has(uid) && !old.has(uid)));
  if (shared.size === 0) return;
  const found = sides.map((side) => pairSides(base, side, reader, mayBeOne, findNew(old, side)));
  for (const surest of ['same', 'alike', 'place', 'guess'])
    for (const { oldOf, how } of found)
      for (const [after, before] of oldOf)
        if (how.get(after) === surest && before.text && !before.uid && after.uid && shared.delete(after.uid))
          before.uid = after.uid;
}
