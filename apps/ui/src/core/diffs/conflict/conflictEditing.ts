import { type EditorState, type Extension, type Range, StateField } from '@codemirror/state';
import { Decoration, type DecorationSet, EditorView, WidgetType } from '@codemirror/view';
import {
  type ConflictChoice,
  findConflicts,
  findOpenMarkers,
  markerOf,
  resolveConflictHunk,
} from '@pelmor/document';
import { changesBetween } from '../../editors/code/changesBetween';

/** Replaces only what differs: the view keeps its place, and other lines their ends. */
export const replaceText = (view: EditorView, text: string): void =>
  view.dispatch({ changes: changesBetween(view.state.doc.toString(), text), userEvent: 'resolve' });

/** Without an index, every conflict. */
export function applySourceChoice(
  view: EditorView,
  choice: ConflictChoice,
  separateBoth = false,
  index?: number,
): void {
  const { doc } = view.state;
  const conflicts = findConflicts(doc.toString()).filter(({ hunk }) => (index ?? hunk.index) === hunk.index);
  const changes = conflicts.map(({ hunk, start, end }) => {
    const lines = resolveConflictHunk(hunk, choice, separateBoth);
    return {
      from: start,
      to: lines.length > 0 ? end : Math.min(end + 1, doc.length),
      insert: lines.join('\n'),
    };
  });
  view.dispatch({ changes, userEvent: 'resolve' });
}

export function jumpToConflict(view: EditorView, which: 'first' | 'next' | 'previous'): void {
  const places = findOpenMarkers(view.state.doc.toString());
  const { head } = view.state.selection.main;
  const anchor = {
    first: places[0],
    next: places.find((place) => place > head) ?? places[0],
    previous: places.findLast((place) => place < head) ?? places.at(-1),
  }[which];
  if (anchor !== undefined)
    view.dispatch({ selection: { anchor }, effects: EditorView.scrollIntoView(anchor, { y: 'center' }) });
}

const ACTIONS = [
  ['current', 'Accept Current Change', 'text-vcs-added'],
  ['incoming', 'Accept Incoming Change', 'text-info'],
  ['both', 'Accept Both Changes', 'text-text-muted'],
] as const;

class ConflictActionsWidget extends WidgetType {
  constructor(
    private readonly index: number,
    private readonly separateBoth: boolean,
  ) {
    super();
  }

  override eq(other: ConflictActionsWidget): boolean {
    return other.index === this.index;
  }

  toDOM(view: EditorView): HTMLElement {
    const strip = document.createElement('div');
    strip.className = 'flex flex-wrap gap-x-2 px-2 py-0.5 font-sans text-xs text-text-muted select-none';
    strip.onmousedown = (event) => event.preventDefault();
    for (const [choice, textContent, color] of ACTIONS) {
      const button = document.createElement('button');
      Object.assign(button, { type: 'button', textContent, className: `hover:underline ${color}` });
      button.onclick = () => {
        // The button goes with its conflict.
        if (document.activeElement === button) view.focus();
        applySourceChoice(view, choice, this.separateBoth, this.index);
      };
      if (strip.firstChild) strip.append('|');
      strip.append(button);
    }
    return strip;
  }
}

const tintOf = (color: string, style = '') =>
  Decoration.line({
    attributes: { style: `background: color-mix(in srgb, var(${color}) 14%, transparent); ${style}` },
  });
const TINTS = {
  current: tintOf('--vcs-added'),
  incoming: tintOf('--info'),
  marker: tintOf('--fg-secondary', 'color: var(--fg-secondary)'),
};

/** A conflict that has lost a marker keeps its tints, but gets no buttons. */
function buildConflictDecorations({ doc }: EditorState, separateBoth: boolean): DecorationSet {
  const ranges: Range<Decoration>[] = findConflicts(doc.toString()).map(({ hunk, start }) =>
    Decoration.widget({
      widget: new ConflictActionsWidget(hunk.index, separateBoth),
      block: true,
      side: -1,
    }).range(start),
  );
  let side: 'current' | 'incoming' | undefined;
  let at = 0;
  for (const line of doc.iterLines()) {
    const marker = markerOf(line);
    if (marker === '<') side ??= 'current';
    if (side || marker === '>') ranges.push(TINTS[marker || !side ? 'marker' : side].range(at));
    if (side && marker === '=') side = 'incoming';
    if (marker === '>') side = undefined;
    at += line.length + 1;
  }
  return Decoration.set(ranges, true);
}

export const conflictEditing = (separateBoth: boolean): Extension =>
  StateField.define<DecorationSet>({
    create: (state) => buildConflictDecorations(state, separateBoth),
    update: (before, change) =>
      change.docChanged ? buildConflictDecorations(change.state, separateBoth) : before,
    provide: (field) => EditorView.decorations.from(field),
  });
