import { jsonParseLinter } from '@codemirror/lang-json';
import { syntaxTree } from '@codemirror/language';
import { type Diagnostic, linter, lintGutter } from '@codemirror/lint';
import type { EditorState, Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { lintOpenApiDocument } from './openApi/lintOpenApiDocument';

const OPENAPI_YAML_MAX_SIZE = 500 * 1024;
const QUIET = { delay: 1000 };

/** A problem shows as a mark in the gutter and as text when pointed at; the text itself stays as it is. */
export const lintTheme = EditorView.theme({
  '.cm-gutter-lint': { width: '18px', backgroundColor: 'var(--editor-bg)' },
  '.cm-gutter-lint .cm-gutterElement': {
    display: 'flex',
    justifyContent: 'center',
    // In the middle of the first row of a wrapped line.
    padding: 'calc(0.775em - 3.5px) 0 0',
  },
  '.cm-lint-marker': { content: 'none', width: '7px', height: '7px', borderRadius: '50%', cursor: 'pointer' },
  '.cm-lint-marker-error': { backgroundColor: '#ef4444' },
  '.cm-lint-marker-warning': { backgroundColor: '#f59e0b' },
  '.cm-lint-marker-info': { backgroundColor: '#3b82f6' },
  '.cm-lintRange': { backgroundImage: 'none', backgroundColor: 'transparent' },
  '.cm-lintPoint:after': { display: 'none' },
  '.cm-tooltip-lint': { maxWidth: '320px', margin: '0' },
  '.cm-diagnostic': {
    padding: '6px 10px',
    border: 'none',
    fontFamily: 'var(--font-family-ui)',
    fontSize: '12px',
    whiteSpace: 'pre-wrap',
    backgroundColor: 'var(--editor-bg)',
  },
  '.cm-diagnostic + .cm-diagnostic': { borderTop: '1px solid var(--border)' },
});

const jsonOpenApiLinter = linter((view) => lintOpenApiDocument(view, []), QUIET);
const yamlOpenApiLinter = linter(
  (view) => (view.state.doc.length > OPENAPI_YAML_MAX_SIZE ? [] : lintOpenApiDocument(view, [])),
  QUIET,
);

const syntaxErrorLinter = linter(({ state }) => {
  const problems: Diagnostic[] = [];
  syntaxTree(state).iterate({
    enter: ({ type, from, to }) => {
      if (!type.isError) return;
      problems.push({
        from,
        to: Math.min(Math.max(to, from + 1), state.doc.length),
        message: 'Syntax error',
        severity: 'error',
      });
    },
  });
  return problems;
});

/** Where the text stops being JSON: of some problems the browser's parser says only what they are. */
function jsonErrorPosition(state: EditorState): number {
  let first = state.doc.length;
  syntaxTree(state).iterate({
    enter: ({ type, from }) => {
      if (type.isError) first = Math.min(first, from);
    },
  });
  return first;
}

const parseJson = jsonParseLinter();
const jsonLinter = linter((view) =>
  parseJson(view).map((problem) => {
    if (/ at position \d/.test(problem.message)) return problem;
    const from = jsonErrorPosition(view.state);
    // Without the piece of the text that it repeats.
    const message = problem.message.replace(/, (?:\.{3})?".*" is not valid JSON$/s, '');
    return { ...problem, from, to: from, message };
  }),
);

/** What looks for problems in a file, by its extension. */
export function lintExtensionsForLanguage(extension: string): Extension {
  if (!extension) return [];
  const linters =
    extension === 'json'
      ? [jsonLinter, jsonOpenApiLinter]
      : ['yml', 'yaml'].includes(extension)
        ? yamlOpenApiLinter
        : syntaxErrorLinter;
  return [lintTheme, lintGutter(), linters];
}
