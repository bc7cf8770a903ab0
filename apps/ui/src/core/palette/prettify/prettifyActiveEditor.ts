import { isolateHistory } from '@codemirror/commands';
import { EditorView } from '@codemirror/view';
import { formatJsonWithTemplates } from '@pelmor/engine';
import { cachedActiveTab } from '../../cache/cachedTabs';
import { changesBetween } from '../../editors/code/changesBetween';
import { useActiveEditorStore } from '../../editors/useActiveEditorStore';
import { indentMarkup } from './indentMarkup';

function formatXml(text: string): string {
  // The parser only checks: what it would write lacks the entities that the text declares.
  const parsed = new DOMParser().parseFromString(text.trimStart(), 'application/xml');
  const problem = parsed.getElementsByTagNameNS('http://www.w3.org/1999/xhtml', 'parsererror')[0];
  if (problem)
    throw new Error(`The text is not well-formed XML: ${problem.querySelector('div')?.textContent ?? ''}`);
  return indentMarkup(text, 'xml');
}

const FORMATTERS = {
  json: formatJsonWithTemplates,
  xml: formatXml,
  html: (text: string) => indentMarkup(text, 'html'),
};

export type PrettifyKind = keyof typeof FORMATTERS;

/** The one with the cursor, which may be a block's, else that of the tab that shows. Never one of a hidden tab. */
function activeCodeEditor(): EditorView | undefined {
  const focused = document.activeElement?.closest<HTMLElement>('.cm-editor');
  const tab = cachedActiveTab('main');
  return (
    (focused && EditorView.findFromDOM(focused)) ?? useActiveEditorStore.getState().editorViews[tab?.id ?? '']
  );
}

export function prettifyActiveEditor(kind: PrettifyKind): void {
  const editor = activeCodeEditor();
  if (!editor) throw new Error('Put the cursor into a code editor first.');
  const { state } = editor;
  if (state.readOnly || !state.facet(EditorView.editable)) throw new Error('This text is read-only.');
  const text = state.doc.toString();
  editor.dispatch({
    changes: changesBetween(text, FORMATTERS[kind](text)),
    annotations: isolateHistory.of('full'),
    scrollIntoView: true,
  });
}
