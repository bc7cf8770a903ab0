import type { BlockNode } from '@pelmor/contract';
import { alike, diffSequences, isProse, meaningOf, partsOf } from '@pelmor/document';
import { isRecord } from '@pelmor/engine';

export type BlockDiffSection =
  | { kind: 'unchanged'; blocks: BlockNode[] }
  | { kind: 'modified'; before: BlockNode; after: BlockNode }
  | { kind: 'changed'; removed: BlockNode[]; added: BlockNode[] };

export type ChangedSection = Exclude<BlockDiffSection, { kind: 'unchanged' }>;

const LEAST_SIMILARITY = 0.5;
/** Every added block is held against every removed one. After this time, only ids pair blocks. */
const TIME_LIMIT_MS = 500;

export function stringsOf(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(stringsOf);
  if (!isRecord(value)) return [];
  return Object.entries(value).flatMap(([key, item]) => {
    if (key === 'uid' || key === 'type') return [];
    return typeof item === 'string' ? item : stringsOf(item);
  });
}

function oncePerBlock<Value>(make: (block: BlockNode) => Value): (block: BlockNode) => Value {
  const made = new WeakMap<BlockNode, Value>();
  return (block) => {
    const value = made.get(block) ?? make(block);
    made.set(block, value);
    return value;
  };
}

const sayingOf = oncePerBlock((block) => meaningOf(block));
const partsOnce = oncePerBlock(partsOf);

export const uidOf = ({ attrs }: BlockNode): string | undefined =>
  typeof attrs?.uid === 'string' && attrs.uid ? attrs.uid : undefined;

/** The index of the candidate that is an earlier version of a block, or -1. */
function findPartner(block: BlockNode, candidates: BlockNode[], deadline: number): number {
  const uid = uidOf(block);
  const sameId = uid ? candidates.findIndex((candidate) => uidOf(candidate) === uid) : -1;
  if (sameId >= 0) return sameId;
  let best = { index: -1, similarity: LEAST_SIMILARITY };
  for (const [index, candidate] of candidates.entries()) {
    if (performance.now() > deadline) break;
    if (candidate.type !== block.type || (uid && uidOf(candidate))) continue;
    const similarity = alike(partsOnce(candidate), partsOnce(block));
    if (similarity >= best.similarity) best = { index, similarity };
  }
  return best.index;
}

/** Partners are sought only behind the last one, so pairs never cross. */
function pairBlocks(removed: BlockNode[], added: BlockNode[], deadline: number): ChangedSection[] {
  const sections: ChangedSection[] = [];
  const candidates = [...removed];
  const waiting: BlockNode[] = [];
  const passOver = (count: number) => {
    if (count + waiting.length > 0)
      sections.push({ kind: 'changed', removed: candidates.splice(0, count), added: waiting.splice(0) });
  };
  for (const after of added) {
    const index = findPartner(after, candidates, deadline);
    const before = candidates[index];
    if (before) {
      passOver(index);
      candidates.shift();
      sections.push({ kind: 'modified', before, after });
    } else waiting.push(after);
  }
  passOver(candidates.length);
  return sections;
}

const colorOf = ({ attrs }: BlockNode) => attrs?.colorIndex ?? undefined;
/** The first save of a section gives it a colour. */
const isRecolored = (before: BlockNode, after: BlockNode) =>
  colorOf(before) !== undefined && colorOf(after) !== undefined && colorOf(before) !== colorOf(after);

/** Blocks that differ only in what a save adds, or in the order of their keys, are unchanged. */
export function computeBlockDiff(first: BlockNode[], second: BlockNode[]): BlockDiffSection[] {
  const stretches = diffSequences(first.map(sayingOf), second.map(sayingOf), { timeout: TIME_LIMIT_MS });
  const deadline = performance.now() + TIME_LIMIT_MS;
  const sections: BlockDiffSection[] = [];
  for (const { isChanged, base, baseCount, compare, compareCount } of stretches) {
    const [olds, news] = [first.slice(base, base + baseCount), second.slice(compare, compare + compareCount)];
    if (isChanged) {
      sections.push(...pairBlocks(olds, news, deadline));
      continue;
    }
    for (const [place, after] of news.entries()) {
      const [before, last] = [olds[place] as BlockNode, sections.at(-1)];
      if (isRecolored(before, after)) sections.push({ kind: 'modified', before, after });
      else if (last?.kind === 'unchanged') last.blocks.push(after);
      else sections.push({ kind: 'unchanged', blocks: [after] });
    }
  }
  return sections;
}

/**
 * Of two versions of a file, a block that stands alone where another one stood is its later version, as for a merge, unless one
 * of them has only moved. Prose is another text, and the sides of a conflict may both be new.
 */
export function compareVersions(older: BlockNode[], newer: BlockNode[]): BlockDiffSection[] {
  const hasMoved = (block: BlockNode) => {
    const countIn = (blocks: BlockNode[]) =>
      blocks.filter((other) => sayingOf(other) === sayingOf(block)).length;
    return countIn(older) === countIn(newer);
  };
  return computeBlockDiff(older, newer).map((section) => {
    if (section.kind !== 'changed') return section;
    const [[before, ...olds], [after, ...news]] = [section.removed, section.added];
    const isAlone = olds.length + news.length === 0 && before && before.type === after?.type;
    const isVersion = isAlone && !uidOf(before) && !isProse(before.type) && ![before, after].some(hasMoved);
    return isVersion ? { kind: 'modified', before, after } : section;
  });
}

export const isChangedSection = (section: BlockDiffSection): section is ChangedSection =>
  section.kind !== 'unchanged';
