import { Mark } from '@tiptap/core';
import type { ResolvedPos } from '@tiptap/pm/model';
import { coreAttributes } from '../schema/coreAttributes';

/** Whether a position lies in a paragraph that is source text from end to end, and so has lines of its own. */
export const isInSourceParagraph = ({ parent }: ResolvedPos): boolean =>
  parent.childCount > 0 &&
  parent.children.every(({ marks }) => marks.some(({ type }) => type.name === 'source'));

const flag = (name: string) => ({
  parseHTML: (element: HTMLElement) => element.hasAttribute(`data-${name}`),
  renderHTML: (attrs: Record<string, unknown>) => (attrs[name] ? { [`data-${name}`]: '' } : {}),
});

/** Text that is saved as it stands: HTML, a block that can't be read, a merge conflict. */
export const sourceText = Mark.create({
  name: 'source',
  excludes: '',
  // Keeps the markdown shortcuts out.
  code: true,
  keepOnSplit: false,
  addAttributes: () => coreAttributes('source', { isBlock: flag('isBlock'), isPassage: flag('isPassage') }),
  parseHTML: () => [{ tag: 'span.pelmor-source' }],
  renderHTML: ({ HTMLAttributes }) => ['span', { ...HTMLAttributes, class: 'pelmor-source' }, 0],
  addKeyboardShortcuts() {
    const breakLine = (): boolean => {
      const { state, view } = this.editor;
      const { $from, empty } = state.selection;
      if (!isInSourceParagraph($from)) return false;
      // Enter on an empty last line leaves the text.
      if (empty && $from.pos === $from.end() && $from.nodeBefore?.text?.endsWith('\n')) {
        const range = { from: $from.pos - 1, to: $from.pos };
        return this.editor.chain().deleteRange(range).splitBlock({ keepMarks: false }).run();
      }
      view.dispatch(state.tr.insertText('\n').scrollIntoView());
      return true;
    };
    return { Enter: breakLine, 'Shift-Enter': breakLine };
  },
});
