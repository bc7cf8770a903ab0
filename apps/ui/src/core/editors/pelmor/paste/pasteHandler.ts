import { Extension } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model';
import { NodeSelection, Plugin, PluginKey } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { selectPlaceOfDeleted } from '../selection/BlockGap';
import { copiesSliceAsJson } from './copiedSlice';
import { copiedText } from './copiedText';
import { handlePaste } from './handlePaste';
import { leaveRoomToType } from './insertBlocks';

const BLOCK_TAG = /^(?:P|DIV|BR|H[1-6]|UL|OL|LI|BLOCKQUOTE|PRE|TABLE|TD|TH)$/;

/** Paragraphs keep their line ends, so those that only lay out a web page's HTML must go before it is read. */
function collapseWhiteSpace(html: string): string {
  if (html.includes('data-pm-slice') || !html.includes('\n')) return html;
  const template = document.createElement('template');
  template.innerHTML = html;
  const texts = document.createTreeWalker(template.content, NodeFilter.SHOW_TEXT);
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    if (text.parentElement?.closest('pre, td[style*="white-space: pre"]')) continue;
    const words = text.textContent?.replace(/[ \t\r\n]+/g, ' ') ?? '';
    const endsLine = BLOCK_TAG.test((text.nextSibling ?? text.parentElement)?.nodeName ?? 'DIV');
    text.textContent = endsLine ? words.replace(/ $/, '') : words;
  }
  return template.innerHTML;
}

/** The tasks of a web page are done or not; their boxes would go. */
const keepTasks = (html: string): string =>
  html.replace(/(<li\b[^>]*>\s*)<input\b([^>]*\btype="checkbox"[^>]*)>/gi, (_, start, box) =>
    /\schecked\b/i.test(box) ? `${start}[x]` : `${start}[ ]`,
  );

/** A paragraph for each line. Through HTML, as by default, a text would lose its indentation and runs of blanks. */
function readPlainText(text: string, $context: ResolvedPos): Slice {
  const { schema } = $context.doc.type;
  const lines = text.split(/[\r\n]+/);
  const paragraphs = lines.map((line) =>
    schema.node('paragraph', null, line ? schema.text(line, $context.marks()) : []),
  );
  return Slice.maxOpen(Fragment.from(paragraphs));
}

/** Behind a text, the first item of a list would become a part of that text. */
function keepFirstItem(slice: Slice, { state }: EditorView): Slice {
  const { $from } = state.selection;
  const isBehindText = $from.depth === 1 && $from.parent.isTextblock && $from.parent.content.size > 0;
  const isList = /List$/.test(slice.content.firstChild?.type.name ?? '');
  return isBehindText && isList ? new Slice(slice.content, 0, 0) : slice;
}

/** While the framework makes a paste. Its lists don't mark what they insert as pasted. */
let isLeftToFramework = false;

const endUndoStep = (view: EditorView) => view.isDestroyed || view.dispatch(closeHistory(view.state.tr));

export const pasteHandler = Extension.create({
  name: 'pasteHandler',
  addProseMirrorPlugins: () => [
    copiesSliceAsJson(),
    new Plugin({
      key: new PluginKey('pasteHandler'),
      appendTransaction(transactions, before, { tr, selection }) {
        if (isLeftToFramework && !transactions[0]?.getMeta('appendedTransaction'))
          leaveRoomToType(tr, before);
        const isCut = transactions.some((made) => made.getMeta('uiEvent') === 'cut');
        const block = [before.selection, selection].find(
          (selected) => selected instanceof NodeSelection && selected.$from.depth === 0,
        );
        if (isCut && block) selectPlaceOfDeleted(tr, block.from);
        return tr.selectionSet ? tr : null;
      },
      props: {
        transformPastedHTML: (html) => collapseWhiteSpace(keepTasks(html)),
        clipboardTextParser: readPlainText,
        transformPasted: keepFirstItem,
        clipboardTextSerializer: copiedText,
        handlePaste(view, { clipboardData }) {
          // A paste is an undo step of its own, whoever makes it.
          endUndoStep(view);
          queueMicrotask(() => {
            isLeftToFramework = false;
            endUndoStep(view);
          });
          isLeftToFramework = !(clipboardData && handlePaste(view, clipboardData));
          return !isLeftToFramework;
        },
      },
    }),
  ],
});
