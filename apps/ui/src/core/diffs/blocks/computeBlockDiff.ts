import type { BlockNode } from '@pelmor/contract';
import {
  alike,
  diffSequences,
  isProse,
  meaningOf,
  type PairedBlock,
  pairBlocks,
  partsOf,
} from '@pelmor/document';
import { isRecord } from '@pelmor/engine';
import type { BlockParser } from './useBlockParser';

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

const sayingOf = oncePerBlock(meaningOf);
const partsOnce = oncePerBlock(partsOf);

export const uidOf = ({ attrs }: BlockNode): string | undefined =>
  typeof attrs?.uid === 'string' && attrs.uid ? attrs.uid : undefined;

/** A block of one list. In the other, the same key stands for the same block, and the same id for a version of it. */
interface Item {
  block: BlockNode;
  key: string;
  uid: string | undefined;
}

/** The index of the candidate that is an earlier version of a block, or -1. */
function findPartner({ block, uid }: Item, candidates: Item[], deadline: number): number {
  const sameId = uid ? candidates.findIndex((candidate) => candidate.uid === uid) : -1;
  if (sameId >= 0) return sameId;
  let best = { index: -1, similarity: LEAST_SIMILARITY };
  for (const [index, candidate] of candidates.entries()) {
    if (performance.now() > deadline) break;
    if (candidate.block.type !== block.type || (uid && candidate.uid)) continue;
    const similarity = alike(partsOnce(candidate.block), partsOnce(block));
    if (similarity >= best.similarity) best = { index, similarity };
  }
  return best.index;
}

const blocksOf = (items: Item[]) => items.map(({ block }) => block);

/** Partners are sought only behind the last one, so pairs never cross. */
function pairItems(removed: Item[], added: Item[], deadline: number): ChangedSection[] {
  const sections: ChangedSection[] = [];
  const candidates = [...removed];
  const waiting: BlockNode[] = [];
  const passOver = (count: number) => {
    if (count + waiting.length > 0)
      sections.push({
        kind: 'changed',
        removed: blocksOf(candidates.splice(0, count)),
        added: waiting.splice(0),
      });
  };
  for (const after of added) {
    const index = findPartner(after, candidates, deadline);
    const before = candidates[index];
    if (before) {
      passOver(index);
      candidates.shift();
      sections.push({ kind: 'modified', before: before.block, after: after.block });
    } else waiting.push(after.block);
  }
  passOver(candidates.length);
  return sections;
}

function diffItems(first: Item[], second: Item[]): BlockDiffSection[] {
  const [keys, others] = [first, second].map((items) => items.map(({ key }) => key)) as [string[], string[]];
  const stretches = diffSequences(keys, others, { timeout: TIME_LIMIT_MS });
  const deadline = performance.now() + TIME_LIMIT_MS;
  const sections: BlockDiffSection[] = [];
  for (const { isChanged, base, baseCount, compare, compareCount } of stretches) {
    const [olds, news] = [first.slice(base, base + baseCount), second.slice(compare, compare + compareCount)];
    if (isChanged) {
      sections.push(...pairItems(olds, news, deadline));
      continue;
    }
    for (const [place, { block: after }] of news.entries()) {
      const [{ block: before }, last] = [olds[place] as Item, sections.at(-1)];
      if (sayingOf(before) !== sayingOf(after)) sections.push({ kind: 'modified', before, after });
      else if (last?.kind === 'unchanged') last.blocks.push(after);
      else sections.push({ kind: 'unchanged', blocks: [after] });
    }
  }
  return sections;
}

const itemOf = (block: BlockNode): Item => ({ block, key: sayingOf(block), uid: uidOf(block) });

/** Blocks that differ only in what a save adds, or in the order of their keys, are unchanged. */
export const computeBlockDiff = (first: BlockNode[], second: BlockNode[]): BlockDiffSection[] =>
  diffItems(first.map(itemOf), second.map(itemOf));

/**
 * Two versions of a file, or sides of a conflict. A block is the later version of that which a merge takes for it; prose is
 * compared by its words.
 */
export function compareVersions(
  older: string,
  newer: string,
  parse: BlockParser,
  areSides = false,
): BlockDiffSection[] {
  const itemsOf = (text: string, paired: PairedBlock[]) => {
    // A block that can't be read shows as prose.
    const keys = paired.flatMap(({ key, text }) =>
      parse(text).flatMap(({ type }) => (isProse(type) ? [] : key)),
    );
    return parse(text).map((block) => {
      const key = isProse(block.type) ? undefined : keys.shift();
      return key ? { block, key, uid: key } : itemOf(block);
    });
  };
  const [olds, news] = pairBlocks(older, newer, areSides);
  return diffItems(itemsOf(older, olds), itemsOf(newer, news));
}

export const isChangedSection = (section: BlockDiffSection): section is ChangedSection =>
  section.kind !== 'unchanged';
