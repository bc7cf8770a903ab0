/*
 * Extends the code mark so that it combines with other marks, starts once typed backticks close,
 * and ends at the caret on a backtick or Enter.
 */
import { markInputRule } from '@tiptap/core';
import { Code } from '@tiptap/extension-code';

export const inlineCode = Code.extend({
  excludes: '',
  addInputRules() {
    return [markInputRule({ find: /(?:^|\s)(`([^`]+)`)$/, type: this.type })];
  },
  addKeyboardShortcuts() {
    const leave = (): boolean => {
      const { state, view } = this.editor;
      // Stored marks come first: once a backtick has left the code, they lack it, and the next
      // backtick is typed as text.
      if (!this.type.isInSet(state.storedMarks ?? state.selection.$from.marks())) return false;
      view.dispatch(state.tr.removeStoredMark(this.type));
      return true;
    };
    return {
      ...this.parent?.(),
      '`': leave,
      Enter: () => {
        leave();
        return false;
      },
    };
  },
});
