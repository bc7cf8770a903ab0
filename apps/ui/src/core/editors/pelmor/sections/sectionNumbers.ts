import type { Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import { isRequest, type Section, sectionsOf } from './sections';

export interface SectionRenumbering {
  tabId: string;
  /** The new index of each section by its old one. A section that is missing here is gone. */
  numbers: ReadonlyMap<number, number>;
}

const isLink = ({ type }: Node) => type.name === 'linkedBlock' || type.name === 'linkedFile';

const firstOf = (matches: (node: Node) => boolean) => (section: Section) =>
  section.blocks.find(({ node }) => matches(node))?.node;

/**
 * What tells where a section went, the surest first. Its request comes before its separator: a separator that is put
 * above a request, or taken away, leaves the response with that request.
 */
const LANDMARKS: ((section: Section) => Node | null | undefined)[] = [
  firstOf(isRequest),
  (section) => section.separator,
  firstOf(isLink),
  (section) => (section.separator ? null : section.blocks[0]?.node),
];

type IdentityOf = (node: Node) => unknown;

function hasSameLandmarks(
  before: readonly Section[],
  after: readonly Section[],
  identityOf: IdentityOf,
): boolean {
  const isSame = (one?: Node | null, other?: Node | null) =>
    (one && identityOf(one)) === (other && identityOf(other));
  return (
    before.length === after.length &&
    before.every((section, index) =>
      LANDMARKS.every((of) => isSame(of(section), of(after[index] ?? section))),
    )
  );
}

/**
 * The new index of each old section, or null when every section has kept its own. `earlierIds` are those that blocks had
 * before, where a file has brought them others.
 */
export function renumberSections(
  before: Node,
  after: Node,
  earlierIds?: ReadonlyMap<unknown, unknown>,
): Map<number, number> | null {
  const identityOf: IdentityOf = (node) => earlierIds?.get(node.attrs.uid) ?? node.attrs.uid ?? node;
  const oldSections = sectionsOf(before);
  if (hasSameLandmarks(oldSections, sectionsOf(after), identityOf)) return null;

  const places = new Map<unknown, number>();
  for (const { index, separator, blocks } of sectionsOf(after)) {
    if (separator) places.set(identityOf(separator), index);
    for (const { node } of blocks) places.set(identityOf(node), index);
  }
  const numbers = new Map<number, number>();
  const taken = new Set<number>();
  const assign = (index: number, place: number | undefined) => {
    if (place === undefined || numbers.has(index) || taken.has(place)) return;
    numbers.set(index, place);
    taken.add(place);
  };
  for (const landmarkOf of LANDMARKS) {
    for (const section of oldSections) {
      const landmark = landmarkOf(section);
      if (landmark) assign(section.index, places.get(identityOf(landmark)));
    }
  }
  assign(0, 0);
  return oldSections.every(({ index }) => numbers.get(index) === index) ? null : numbers;
}

const listeners = new Set<(renumbering: SectionRenumbering) => void>();

/** Tells of every insert, move and delete that changes the numbers of sections, also by undo or a reload. */
export function onSectionsRenumbered(listener: (renumbering: SectionRenumbering) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function publishSectionNumbers(tabId: string, transaction: Transaction, after: Node): void {
  const numbers = renumberSections(transaction.before, after, transaction.getMeta('earlierIds'));
  if (numbers) for (const listener of listeners) listener({ tabId, numbers });
}
