import { flip, offset, shift } from '@floating-ui/dom';
import { Extension } from '@tiptap/core';
import { type EditorState, PluginKey } from '@tiptap/pm/state';
import { suggestionPlugin } from '../suggestions/suggestionPlugin';
import { MenuList } from './MenuList';

function isInOwnParagraph({ selection: { $from } }: EditorState): boolean {
  return (
    $from.parent.type.name === 'paragraph' && ($from.depth === 1 || $from.node(-1).type.name === 'column')
  );
}

/** The menu that a "/" at the start of a paragraph opens. Two blanks end it. */
export const slashCommand = Extension.create({
  name: 'slashCommand',
  addProseMirrorPlugins() {
    return [
      suggestionPlugin({
        editor: this.editor,
        key: new PluginKey('slashCommand'),
        trigger: /^\/(.*)(?<! {2})$/,
        allow: isInOwnParagraph,
        returnsAfterEscape: true,
        List: MenuList,
        middleware: [
          offset({ mainAxis: 8, crossAxis: 16 }),
          flip({ padding: { top: 8, bottom: 40 } }),
          shift({ padding: 8 }),
        ],
      }),
    ];
  },
});
