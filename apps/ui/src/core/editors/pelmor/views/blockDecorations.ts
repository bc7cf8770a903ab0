import type { BlockDecorationsOptions } from '@pelmor/sdk/ui';
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state';
import { type Decoration, DecorationSet } from '@tiptap/pm/view';

/** From the first to the last top-level block that a transaction has made or touched. */
export function changedBlocks({ before, doc, mapping }: Transaction): { from: number; to: number } {
  let from = 0;
  let to = doc.content.size;
  let first = 0;
  const shared = Math.min(before.childCount, doc.childCount);
  for (; first < shared && before.child(first) === doc.child(first); first++)
    from += doc.child(first).nodeSize;
  for (let back = 1; back <= shared - first; back++) {
    const block = doc.child(doc.childCount - back);
    if (block !== before.child(before.childCount - back)) break;
    to -= block.nodeSize;
  }
  // A block that is put back in its place is the same node, but has lost its decorations.
  for (const [index, map] of mapping.maps.entries()) {
    const later = mapping.slice(index + 1);
    map.forEach((_oldFrom, _oldTo, newFrom, newTo) => {
      from = Math.min(from, later.map(newFrom, -1));
      to = Math.max(to, later.map(newTo, 1));
    });
  }
  const [$from, $to] = [doc.resolve(from), doc.resolve(to)];
  return { from: $from.depth ? $from.before(1) : from, to: $to.depth ? $to.after(1) : to };
}

/** Beyond this, following each step costs more than drawing everything. */
const MOST_STEPS = 50;

/** Decorations that are made anew only for the top-level blocks that an edit changed. */
export function blockDecorations({
  key,
  decorate,
  widen = (changed) => changed,
  redrawsAll,
}: BlockDecorationsOptions): Plugin<DecorationSet> {
  const between = (state: EditorState, from: number, to: number): Decoration[] => {
    const made: Decoration[][] = [];
    state.doc.forEach((block, pos) => {
      if (pos >= from && pos < to) made.push(decorate(block, pos, state));
    });
    return made.flat();
  };
  const all = (state: EditorState) =>
    DecorationSet.create(state.doc, between(state, 0, state.doc.content.size));
  return new Plugin({
    key,
    state: {
      init: (_config, state) => all(state),
      apply(transaction, decorations, _before, state) {
        if (redrawsAll?.(transaction) || transaction.steps.length > MOST_STEPS) return all(state);
        if (!transaction.docChanged) return decorations;
        const { from, to } = widen(changedBlocks(transaction), state.doc);
        const mapped = decorations.map(transaction.mapping, state.doc);
        const stale = mapped.find(from, to).filter((found) => found.from >= from && found.from < to);
        return mapped.remove(stale).add(state.doc, between(state, from, to));
      },
    },
    props: { decorations: (state) => key.getState(state) },
  });
}
