import { type Editor, Extension } from '@tiptap/core';
import { Plugin, PluginKey } from '@tiptap/pm/state';
import { isMac } from '../../../helpers/isMac';
import { isInLiteralBlock } from '../selection/findAncestor';

/** The length of the last run of word characters or of other signs, with the white space after it. */
function lastWordLength(text: string): number {
  const reversed = [...text].reverse().join('');
  return /^\s*(?:[\p{L}\p{M}\p{N}_]+|[^\p{L}\p{M}\p{N}_\s]+)?/u.exec(reversed)?.[0].length ?? 0;
}

const deleteBack =
  (lengthIn: (before: string) => number) =>
  ({ editor: { state, view } }: { editor: Editor }): boolean => {
    const { $from, empty } = state.selection;
    if (!empty || $from.parentOffset === 0 || !isInLiteralBlock($from)) return false;
    const length = lengthIn($from.parent.textBetween(0, $from.parentOffset, undefined, '\uFFFC'));
    view.dispatch(state.tr.delete($from.pos - length, $from.pos));
    return true;
  };

/** They make headings, lists and quotes, which a cell doesn't keep. */
const BLOCK_KEYS = [
  ...[0, 1, 2, 3, 4, 5, 6].map((level) => `Mod-Alt-${level}`),
  ...['7', '8', '9', 'b'].map((key) => `Mod-Shift-${key}`),
  'Mod-Alt-c',
];

const isInField = ({ editor }: { editor: Editor }): boolean => isInLiteralBlock(editor.state.selection.$from);

/** In cells and in the blocks of plugins, what is typed stays as it is: no markdown shortcut fires. */
export const disableMarkdownInTables = Extension.create({
  name: 'disableMarkdownInTables',
  priority: 10000,
  addKeyboardShortcuts: () => ({
    ...Object.fromEntries(BLOCK_KEYS.map((key) => [key, isInField])),
    'Mod-Backspace': deleteBack(isMac ? (before) => before.length : lastWordLength),
    'Alt-Backspace': deleteBack(isMac ? lastWordLength : () => 0),
  }),
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('disableMarkdownInTables'),
      props: {
        handleTextInput(view, _from, _to, _text, insertAsTyped) {
          if (!isInLiteralBlock(view.state.selection.$from)) return false;
          view.dispatch(insertAsTyped());
          return true;
        },
      },
    }),
  ],
});
