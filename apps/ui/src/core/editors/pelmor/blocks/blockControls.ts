import { type Editor, Extension } from '@tiptap/core';
import { NodeSelection, Plugin } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { findAncestor, isInLiteralBlock } from '../selection/findAncestor';
import { drawBlockNow } from '../views/blockView';

const CONTROL = ':is(.pelmor-block-header, .pelmor-block-body) :is(button, select):enabled';

/** What Tab stops at in a block. In code it would indent. */
const TAB_STOP = `:is(.pelmor-block-header, .pelmor-block-body)
  :is(button, select, input, textarea, a[href], [tabindex]):enabled:not([tabindex="-1"], .cm-editor *)`;

/** Gives the focus to the first button of the block at a position; to its help only when it has no other. */
export function focusFirstControl(view: EditorView, pos: number): boolean {
  const dom = view.nodeDOM(pos);
  if (!(dom instanceof Element)) return false;
  drawBlockNow(dom);
  const controls = [...dom.querySelectorAll<HTMLElement>(CONTROL)];
  const first = controls.find(({ ariaLabel }) => ariaLabel !== 'Help') ?? controls[0];
  first?.focus();
  return first !== undefined;
}

function enterControls({ editor: { state, view } }: { editor: Editor }): boolean {
  const { $from } = state.selection;
  const isWhole = state.selection instanceof NodeSelection && $from.depth === 0;
  const hasControls = isWhole || isInLiteralBlock($from);
  return hasControls && focusFirstControl(view, isWhole ? $from.pos : $from.before(1));
}

/** The next stop of Tab is then the first one behind the document, or the last before it. */
function leaveDocument(view: EditorView, isBackward: boolean): void {
  // The browser goes on from where the focus was last, though that is gone.
  const edge = document.createElement('span');
  edge.tabIndex = -1;
  if (isBackward) view.dom.before(edge);
  else view.dom.after(edge);
  edge.focus({ preventScroll: true });
  edge.remove();
}

/** From a text, the browser would go to the document's first button, where the next typed blank sends a request. */
function tabFromText(context: { editor: Editor }): boolean {
  if (enterControls(context)) return true;
  const { state, view } = context.editor;
  // An item that can't go deeper stays, and is typed on.
  if (findAncestor(state.selection.$from, ({ type }) => type.name === 'listItem')) return true;
  leaveDocument(view, false);
  return false;
}

/** Tab leads through a block's controls, and past the last or the first of them out of the document. */
function tabOn(view: EditorView, event: KeyboardEvent): void {
  const block = [...view.dom.children].find((child) => child.contains(event.target as Node));
  const stops = [...(block?.querySelectorAll<HTMLElement>(TAB_STOP) ?? [])].filter((stop) =>
    stop.checkVisibility(),
  );
  const place = stops.indexOf(event.target as HTMLElement);
  if (place < 0) return;
  const next = stops[place + (event.shiftKey ? -1 : 1)];
  if (next) {
    event.preventDefault();
    next.focus();
    return;
  }
  leaveDocument(view, event.shiftKey);
}

/** Arrows lead on from a button as from its block, and Escape leads back to the cursor. */
function leaveControl(view: EditorView, event: KeyboardEvent): void {
  const { key, target, defaultPrevented } = event;
  if (defaultPrevented || !view.editable || !(target instanceof Element)) return;
  if (key === 'Tab') tabOn(view, event);
  if (!target.matches(CONTROL)) return;
  if (key !== 'Escape' && key !== 'ArrowUp' && key !== 'ArrowDown') return;
  if (key === 'ArrowDown' && target.hasAttribute('aria-haspopup')) return;
  view.focus();
  if (key !== 'Escape' && view.someProp('handleKeyDown', (handle) => handle(view, event)))
    event.preventDefault();
}

/** Where Tab and Shift+Tab have nothing else to do, they go to the buttons of the cursor's block, or on. */
export const blockControls = Extension.create({
  name: 'blockControls',
  priority: 50,
  addKeyboardShortcuts: () => ({ Tab: tabFromText, 'Shift-Tab': enterControls }),
  addProseMirrorPlugins: () => [
    new Plugin({
      view(view) {
        // The views of blocks keep the events of their controls from the editor.
        const listener = (event: KeyboardEvent) => leaveControl(view, event);
        view.dom.addEventListener('keydown', listener);
        return { destroy: () => view.dom.removeEventListener('keydown', listener) };
      },
    }),
  ],
});
