import { StreamLanguage } from '@codemirror/language';

/** The JSON of request bodies. The strict parser loses its way at a comment and at a bare `{{name}}`. */
export const jsonWithTemplates = StreamLanguage.define<{ depth: number; isInComment: boolean }>({
  name: 'json',
  startState: () => ({ depth: 0, isInComment: false }),
  token(stream, state) {
    if (state.isInComment || stream.match('/*')) {
      state.isInComment = !stream.match(/^.*?\*\//);
      if (state.isInComment) stream.skipToEnd();
      return 'comment';
    }
    if (stream.eatSpace() || stream.match(/^\{\{[^{}]*\}\}/)) return null;
    if (stream.match(/^\/\/.*/)) return 'comment';
    if (stream.match(/^"[^"\\]*(?:\\.[^"\\]*)*"?/))
      return stream.match(/^\s*:/, false) ? 'propertyName' : 'string';
    if (stream.match(/^-?\d+(?:\.\d+)?(?:e[-+]?\d+)?/i)) return 'number';
    if (stream.match(/^(?:true|false|null)\b/)) return 'atom';
    if (stream.match(/^\w+/)) return null;
    const sign = stream.next();
    if (sign === '{' || sign === '[') state.depth += 1;
    if (sign === '}' || sign === ']') state.depth = Math.max(0, state.depth - 1);
    return null;
  },
  indent: ({ depth }, textAfter, { unit }) =>
    Math.max(0, depth - (/^\s*[}\]]/.test(textAfter) ? 1 : 0)) * unit,
  languageData: {
    commentTokens: { line: '//' },
    closeBrackets: { brackets: ['[', '{', '"'] },
    indentOnInput: /^\s*[}\]]$/,
  },
});
