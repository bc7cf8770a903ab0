import { closeHistory } from '@tiptap/pm/history';
import { NodeSelection, Selection, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { placeToType } from '../schema/placeToType';
import { scrollToCursor, scrollUntilStill } from './scrollPlace';

const ROOM_ABOVE = 80;

/** Puts the cursor at the start of a section; false when the document has none of that number. */
function goToSection(view: EditorView, sectionIndex: number): boolean {
  const { doc, tr } = view.state;
  const starts = [0];
  doc.forEach((block, pos) => {
    if (block.type.name === 'request-separator') starts.push(pos + block.nodeSize);
  });
  const start = starts[sectionIndex];
  if (start === undefined) return false;
  const $start = doc.resolve(start);
  const text = Selection.findFrom($start, 1, true);
  // A text beyond the next separator would send another request.
  const isInSection = text && text.from < (starts[sectionIndex + 1] ?? Infinity);
  view.focus();
  view.dispatch(tr.setSelection(isInSection ? text : Selection.near($start, $start.nodeAfter ? 1 : -1)));
  scrollToCursor(view);
  return true;
}

function goToBlock(view: EditorView, wanted: number): void {
  const { doc, tr } = view.state;
  const pos = Math.max(0, Math.min(wanted, doc.content.size - 1));
  const node = doc.nodeAt(pos);
  const isAtom = node?.isAtom && !node.isText;
  view.focus();
  view.dispatch(
    tr.setSelection(isAtom ? NodeSelection.create(doc, pos) : Selection.near(doc.resolve(pos + 1))),
  );
  scrollUntilStill(view, ({ top }) => {
    const dom = view.nodeDOM(pos);
    const rect =
      dom instanceof Element ? dom.getBoundingClientRect() : view.coordsAtPos(view.state.selection.from);
    return rect.top - top - ROOM_ABOVE;
  });
}

/** For a click below the document: there is always a paragraph to type in. */
export function goToEnd(view: EditorView): void {
  if (!view.editable) return;
  // It ends the naming of a section, which changes the document.
  view.focus();
  const { tr, doc, schema } = view.state;
  if (doc.lastChild?.type.name !== 'paragraph') tr.insert(doc.content.size, placeToType(schema));
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, tr.doc.content.size - 1)).scrollIntoView());
  // An undo of what is typed there would otherwise take the cursor back to where it was before the click.
  view.dispatch(closeHistory(view.state.tr));
}

/** Lets the outline and the response panel move the cursor, until `signal` ends it. */
export function listenForJumps(view: EditorView, signal: AbortSignal): void {
  const numberOf = (event: Event, name: string): unknown => (event as CustomEvent).detail?.[name];
  const toSection = (event: Event) => {
    const index = numberOf(event, 'sectionIndex');
    if (typeof index === 'number' && goToSection(view, index)) event.stopImmediatePropagation();
  };
  const toBlock = (event: Event) => {
    const pos = numberOf(event, 'pos');
    if (typeof pos === 'number') goToBlock(view, pos);
  };
  window.addEventListener('pelmor:scroll-to-section', toSection, { signal });
  window.addEventListener('pelmor:scroll-to-block-pos', toBlock, { signal });
}
