import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state';
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view';
import { SectionBands } from './SectionBands';
import { SectionTitle } from './SectionTitle';
import { withDistinctNeighbours } from './sectionColors';
import { publishSectionNumbers } from './sectionNumbers';
import { FIRST_SECTION_LABEL, isSeparator, sectionsOf } from './sections';

function createFirstSectionHeader(view: EditorView): HTMLElement {
  const title = new SectionTitle(
    view,
    FIRST_SECTION_LABEL,
    () => 0,
    (label) => view.dispatch(view.state.tr.insert(0, view.state.schema.node('request-separator', { label }))),
  );
  title.show(FIRST_SECTION_LABEL, 0);
  return title.dom;
}

const firstSectionHeader = Decoration.widget(0, createFirstSectionHeader, {
  key: 'first-section-header',
  side: -1,
  ignoreSelection: true,
  stopEvent: ({ target }) => target instanceof HTMLInputElement,
});

/** Names the blocks above the first separator. */
function buildFirstSectionHeader(doc: Node): DecorationSet | null {
  if (sectionsOf(doc).length === 1 || isSeparator(doc.firstChild)) return null;
  return DecorationSet.create(doc, [firstSectionHeader]);
}

/** It joins the undo step of the edit that brought two colours together, so that undo gives the old ones back. */
function fixSectionColors({ doc, tr }: EditorState): Transaction | null {
  const named = sectionsOf(doc).slice(1);
  const colors = withDistinctNeighbours(named.map(({ colorIndex }) => colorIndex));
  for (const [index, { from, colorIndex }] of named.entries()) {
    if (colors[index] !== colorIndex) tr.setNodeAttribute(from, 'colorIndex', colors[index]);
  }
  return tr.docChanged ? tr : null;
}

/** Shows a tab's sections, keeps their colours apart, and tells when their numbers change. */
export const sectionIndicator = Extension.create({
  name: 'sectionIndicator',
  addProseMirrorPlugins() {
    return [
      new Plugin({
        key: new PluginKey('sectionIndicator'),
        view: (view) => new SectionBands(view),
        props: { decorations: ({ doc }) => buildFirstSectionHeader(doc) },
        appendTransaction: (transactions, _before, state) =>
          transactions.some(({ docChanged }) => docChanged) ? fixSectionColors(state) : null,
      }),
    ];
  },
  // Loading a document passes no transaction: the responses of a tab outlive its editor.
  onTransaction({ editor, transaction, appendedTransactions }) {
    const { doc } = appendedTransactions.at(-1) ?? transaction;
    const { tabId } = editor.storage;
    if (tabId && transaction.docChanged) publishSectionNumbers(tabId, transaction, doc);
  },
});
