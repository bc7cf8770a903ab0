import { StateEffect, StateField } from '@codemirror/state';
import { Decoration, type DecorationSet, EditorView } from '@codemirror/view';
import '../find/find.css';

export interface CodeFindHighlights {
  ranges: readonly { from: number; to: number }[];
  /** The place of the current match in `ranges`; -1 for none. */
  currentIndex: number;
}

/** Shows the matches of a search that runs over several editors. No ranges clear them. */
export const setCodeFindHighlights = StateEffect.define<CodeFindHighlights>();

const match = Decoration.mark({ class: 'find-match' });
const currentMatch = Decoration.mark({ class: 'find-match find-current-match' });

export const codeFindHighlightField = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(marks, { effects, changes, newDoc }) {
    const given = effects.find((effect) => effect.is(setCodeFindHighlights))?.value;
    if (!given) return marks.map(changes);
    return Decoration.set(
      given.ranges.flatMap(({ from, to }, index) =>
        from < to && to <= newDoc.length
          ? (index === given.currentIndex ? currentMatch : match).range(from, to)
          : [],
      ),
      true,
    );
  },
  provide: (field) => EditorView.decorations.from(field),
});
