import { jsonParseLinter } from '@codemirror/lang-json';
import { syntaxTree, syntaxTreeAvailable } from '@codemirror/language';
import { type Diagnostic, linter, lintGutter } from '@codemirror/lint';
import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { visit } from 'jsonc-parser';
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

const reportSyntaxErrors = ({ state }: EditorView): Diagnostic[] => {
  const { length } = state.doc;
  const problems: Diagnostic[] = [];
  syntaxTree(state).iterate({
    enter: ({ type, from, to }) => {
      // A long text is parsed as far as it has been shown, and the tree has an error where that ends.
      if (!type.isError || !syntaxTreeAvailable(state, Math.min(from + 1, length))) return;
      problems.push({
        from,
        to: Math.min(Math.max(to, from + 1), length),
        message: 'Syntax error',
        severity: 'error',
      });
    },
  });
  return problems;
};
const syntaxErrorLinter = linter(reportSyntaxErrors, {
  needsRefresh: ({ startState, state }) => syntaxTree(startState) !== syntaxTree(state),
});

/** Where the text stops being JSON: of some problems the browser's parser says only what they are. */
function jsonErrorPosition(text: string): number {
  let first = text.length;
  const onError = (_code: number, offset: number) => {
    first = Math.min(first, offset);
  };
  visit(text, { onError }, { disallowComments: true });
  return first;
}

const parseJson = jsonParseLinter();
const jsonLinter = linter((view) =>
  parseJson(view).map((problem) => {
    if (/ at position \d/.test(problem.message)) return problem;
    const from = jsonErrorPosition(view.state.doc.toString());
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
