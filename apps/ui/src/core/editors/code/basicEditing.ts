import {
  acceptCompletion,
  autocompletion,
  closeBrackets,
  closeBracketsKeymap,
  completionKeymap,
  moveCompletionSelection,
} from '@codemirror/autocomplete';
import { defaultKeymap, history, historyKeymap, indentLess, indentMore } from '@codemirror/commands';
import {
  bracketMatching,
  foldCode,
  foldGutter,
  foldKeymap,
  indentOnInput,
  indentUnit,
  unfoldCode,
} from '@codemirror/language';
import { nextDiagnostic, previousDiagnostic } from '@codemirror/lint';
import { highlightSelectionMatches, selectNextOccurrence, selectSelectionMatches } from '@codemirror/search';
import {
  countColumn,
  EditorSelection,
  EditorState,
  type Extension,
  Prec,
  type StateCommand,
} from '@codemirror/state';
import {
  type Command,
  crosshairCursor,
  drawSelection,
  dropCursor,
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  highlightSpecialChars,
  keymap,
  lineNumbers,
  rectangularSelection,
  scrollPastEnd,
} from '@codemirror/view';
import { markedCharacters } from '@pelmor/engine';
import { asTyped } from './asTyped';
import { breakSlowLines } from './breakSlowLines';
import { ignoreDroppedFiles } from './ignoreDroppedFiles';

/** Indents what is selected; else the cursor goes on to the next stop. */
const pressTab: StateCommand = (target) => {
  const { state, dispatch } = target;
  if (state.selection.ranges.some(({ empty }) => !empty)) return indentMore(target);
  if (state.readOnly) return false;
  const unit = state.facet(indentUnit);
  const changes = state.changeByRange(({ head }) => {
    const { from, text } = state.doc.lineAt(head);
    const column = countColumn(text, state.tabSize, head - from);
    const insert = unit === '\t' ? unit : ' '.repeat(unit.length - (column % unit.length));
    return { changes: { from: head, insert }, range: EditorSelection.cursor(head + insert.length) };
  });
  dispatch(state.update(changes, { scrollIntoView: true, userEvent: 'input' }));
  return true;
};

/** Takes the list's first word, if no other is selected. */
const complete: Command = (view) =>
  acceptCompletion(view) || (moveCompletionSelection(true)(view) && acceptCompletion(view));

function foldMark(isOpen: boolean): HTMLElement {
  const mark = document.createElement('span');
  mark.textContent = isOpen ? '⌄' : '›';
  mark.title = isOpen ? 'Fold lines' : 'Unfold lines';
  mark.className = isOpen ? '' : 'cm-folded';
  return mark;
}

/** What looks at every line or at the whole text, so only small files have it. */
const forSmallFiles: Extension = [
  foldGutter({ markerDOM: foldMark }),
  highlightActiveLine(),
  highlightActiveLineGutter(),
  highlightSelectionMatches(),
  scrollPastEnd(),
];

/** With a plain value, the editor takes lines for wrapped before it has measured any. A wrong guess draws far too much. */
function wrappingBySettings(): Extension {
  const attributes = { class: 'cm-lineWrapping' };
  const isOn = document.documentElement.style.getPropertyValue('--cm-whitespace') !== '';
  return EditorView.contentAttributes.of(isOn ? attributes : () => attributes);
}

interface Editing {
  isSmall: boolean;
  /** Not for a text whose owner undoes its changes. */
  hasHistory?: boolean;
}

export const basicEditing = ({ isSmall, hasHistory = true }: Editing): Extension => [
  lineNumbers(),
  highlightSpecialChars({ specialChars: markedCharacters }),
  breakSlowLines,
  hasHistory ? history() : [],
  drawSelection(),
  dropCursor(),
  ignoreDroppedFiles,
  EditorState.allowMultipleSelections.of(true),
  indentOnInput(),
  bracketMatching(),
  closeBrackets(),
  asTyped,
  // Enter ends the line, and must not put the list's word in place of the typed one.
  autocompletion({ selectOnOpen: false }),
  rectangularSelection(),
  crosshairCursor(),
  wrappingBySettings(),
  isSmall ? forSmallFiles : [],
  Prec.highest(keymap.of([{ key: 'Tab', run: complete }])),
  keymap.of([
    ...closeBracketsKeymap,
    ...defaultKeymap,
    ...historyKeymap,
    ...foldKeymap,
    ...completionKeymap,
    { key: 'Mod-d', run: selectNextOccurrence, preventDefault: true },
    { key: 'Mod-Shift-l', run: selectSelectionMatches },
    // Ctrl+Shift+[ and ] change tabs.
    { key: 'Mod-k Mod-[', run: foldCode, preventDefault: true },
    { key: 'Mod-k Mod-]', run: unfoldCode, preventDefault: true },
    { key: 'F8', run: nextDiagnostic, shift: previousDiagnostic },
    // Escape lets the next Tab leave the editor.
    { key: 'Tab', run: pressTab, shift: indentLess },
  ]),
];
