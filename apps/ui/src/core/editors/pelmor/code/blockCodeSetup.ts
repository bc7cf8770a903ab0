import { indentUnit, syntaxTree } from '@codemirror/language';
import { type Diagnostic, linter, lintGutter } from '@codemirror/lint';
import { highlightSelectionMatches } from '@codemirror/search';
import { EditorState, type Extension, Prec, type Text } from '@codemirror/state';
import {
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  keymap,
  tooltips,
  ViewPlugin,
} from '@codemirror/view';
import { formatJsonWithTemplates } from '@pelmor/engine';
import type { CodeProblem } from '@pelmor/sdk/ui';
import { basicEditing } from '../../code/basicEditing';
import { codeEditorTheme } from '../../code/codeEditorTheme';
import { lintTheme } from '../../code/lint';
import { codeEditorVariableHighlighter } from '../variables/codeEditorVariableHighlighter';
import { codeFindHighlightField } from './codeFindHighlights';
import { findJsonProblems } from './findJsonProblems';
import { isJson, jsonHint } from './jsonHint';

export const BLOCK_EDITOR_NO_LINT_SIZE = 150 * 1024;
export const BLOCK_EDITOR_NO_HIGHLIGHT_SIZE = 500 * 1024;
const MOST_PROBLEMS = 100;

let layer: HTMLElement | undefined;

/** A block clips what overflows it. The box has no height: each editor puts an element with its own styles into it. */
function tooltipLayer(): HTMLElement {
  layer ??= document.body.appendChild(document.createElement('div'));
  layer.className = 'fixed top-0 left-0 z-50 size-0';
  return layer;
}

/** Else a press on the scrollbar would take the focus from the text, and what is typed would go nowhere. */
const scrollWithoutFocus = ViewPlugin.define(({ scrollDOM }) => {
  scrollDOM.addEventListener('mousedown', (event) => {
    const isTyping = (document.activeElement as HTMLElement | null)?.isContentEditable;
    if (isTyping && event.target === scrollDOM) event.preventDefault();
  });
  return {};
});

/** What every code editor in a block has. */
export const blockCodeBasics = (hasHistory: boolean): Extension => [
  codeFindHighlightField,
  basicEditing({ isSmall: false, hasHistory }),
  codeEditorTheme,
  scrollWithoutFocus,
  indentUnit.of('  '),
  tooltips({ parent: tooltipLayer() }),
  // It sends the request, and must not add a line on the way.
  Prec.highest(keymap.of([{ key: 'Mod-Enter', run: () => true }])),
];

function toDiagnostics(problems: readonly CodeProblem[], doc: Text): Diagnostic[] {
  return problems.slice(0, MOST_PROBLEMS).flatMap(({ line, column, message, severity = 'error' }) => {
    if (!(line >= 1 && line <= doc.lines)) return [];
    const { from, to } = doc.line(line);
    return { from: Math.min(to, from + Math.max(0, column - 1)), to, message, severity };
  });
}

/** The formatter would break lines in the strings of a script, too, and a line break in one ends the script. */
const formatPastedJson = EditorView.clipboardInputFilter.of((text, state) => {
  const isInString = /String/.test(syntaxTree(state).resolve(state.selection.main.from).name);
  const isJson = /^\s*[{[]/.test(text) && findJsonProblems(text).length === 0;
  return isJson && !isInString ? formatJsonWithTemplates(text) : text;
});

export interface BlockCodeFeatures {
  lang: string;
  isReadOnly: boolean;
  isLarge: boolean;
  validate: ((text: string) => CodeProblem[]) | null;
}

/** What depends on the properties of an editor, and on the size of its text. */
export function blockCodeFeatures({ lang, isReadOnly, isLarge, validate }: BlockCodeFeatures): Extension {
  const lint = validate && linter(({ state: { doc } }) => toDiagnostics(validate(doc.toString()), doc));
  return [
    EditorState.readOnly.of(isReadOnly),
    isReadOnly ? [] : [highlightActiveLine(), highlightActiveLineGutter()],
    isReadOnly || isLarge ? [] : highlightSelectionMatches(),
    lint && !isLarge ? [lintTheme, lintGutter(), lint] : [],
    lang === 'javascript' ? formatPastedJson : [],
    isJson(lang) && !isReadOnly ? jsonHint : [],
    isLarge ? [] : codeEditorVariableHighlighter,
  ];
}
