import { type Extension, RangeSetBuilder } from '@codemirror/state';
import { Decoration, type EditorView, ViewPlugin, type ViewUpdate } from '@codemirror/view';

export type Language = 'json' | 'xml' | 'headers' | 'text';

const mark = (color: string) => Decoration.mark({ attributes: { style: `color: var(--syntax-${color})` } });

/** Each group of a pattern has the colour at its place in the list. */
const RULES = {
  json: {
    pattern:
      /("[^"\\]*(?:\\.[^"\\]*)*"(?=\s*:))|("[^"\\]*(?:\\.[^"\\]*)*"?)|(-?\d[\d.eE+-]*)|\b(true|false|null)\b/g,
    marks: ['func', 'string', 'constant', 'entity'].map(mark),
  },
  xml: {
    pattern:
      /(<!--.*?(?:-->|$))|(<[/?!]?[^\s<>/]+|[/?]?>)|(?<=\s)([\w:.-]+(?==["']))|(?<==)("[^"<]*"|'[^'<]*')/g,
    marks: ['comment', 'tag', 'func', 'string'].map(mark),
  },
  headers: { pattern: /^([^:]+)/g, marks: [mark('func')] },
};

/** A line is read from its start at every scroll. */
const LONGEST_COLORED_LINE = 200_000;

/** Colours the visible lines, each by itself. A parser would take minutes to reach the end of a large body. */
export function colorLines(language: Language): Extension {
  if (language === 'text') return [];
  const { pattern, marks } = RULES[language];
  const color = ({ state, visibleRanges }: EditorView) => {
    const colored = new RangeSetBuilder<Decoration>();
    let done = 0;
    for (const { from, to } of visibleRanges) {
      for (let line = state.doc.lineAt(from); ; line = state.doc.line(line.number + 1)) {
        for (const match of line.length > LONGEST_COLORED_LINE ? [] : line.text.matchAll(pattern)) {
          const start = line.from + match.index;
          const end = start + match[0].length;
          if (start >= to) break;
          const decoration = end > from && start >= done && marks[match.indexOf(match[0], 1) - 1];
          if (!decoration) continue;
          colored.add(start, end, decoration);
          done = end;
        }
        if (line.to >= to) break;
      }
    }
    return colored.finish();
  };
  return ViewPlugin.define(
    (view) => ({
      decorations: color(view),
      update(update: ViewUpdate) {
        if (update.docChanged || update.viewportChanged) this.decorations = color(update.view);
      },
    }),
    { decorations: ({ decorations }) => decorations },
  );
}
