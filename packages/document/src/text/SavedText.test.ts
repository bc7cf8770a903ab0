/*
 * Checks that a save leaves alone what the user didn't change. Most tests write a document against
 * a `savedText` and compare the result with text they put together themselves, down to comments,
 * key order and line ends. The last two turn to the cache, which may save work and split it into
 * turns but must not alter the text.
 */
import { expect, test, vi } from 'vitest';
import { documentJsonToMarkdown, parseMarkdown, WriteCache } from '../index';

/**
 * A fixed time, so that a new `generatedAt` can be compared.
 */
const now = new Date('2026-01-02T03:04:05.678Z');

test('keeps the time and the lines of the user from the document that it replaces', () => {
  const savedText =
    '---\r\ntitle: Mine # yes\r\ngeneratedAt: 2020-01-01T00:00:00.000Z\r\ntags: [a,  b]\r\n---\r\nx';
  // The new document is plain prose without front matter, so the header can only come from
  // `savedText`. Its 2020 time is expected back rather than `now`, and its `\r\n` too.
  const text = documentJsonToMarkdown(parseMarkdown('generatedAt: 1999'), undefined, {
    now,
    savedText,
  });
  expect(text).toContain(
    'generatedAt: 2020-01-01T00:00:00.000Z\r\ntitle: Mine # yes\r\ntags: [a,  b]\r\n---\r\n\r\n',
  );
  expect(documentJsonToMarkdown(parseMarkdown(text), undefined, { now, savedText: text })).toBe(text);

  // Neither side of the conflict has a `generatedAt`, so here `now` is written. The comparison
  // runs to the end of the text, so no conflict mark may be left after it.
  const merged = '---\n<<<<<<< HEAD\nversion: 1.0.0\n=======\nversion: 1.1.0\n>>>>>>> b\ntitle: Mine\n---\nx';
  const settled = documentJsonToMarkdown(parseMarkdown(merged), undefined, { now, savedText: merged });
  expect(settled.slice(settled.indexOf('generatedAt'))).toBe(
    `generatedAt: ${now.toISOString()}\ntitle: Mine\n---\n\nx`,
  );
});

test('leaves the text of what did not change, and adds the ids that it lacks', () => {
  const savedText = `---
title: Mine
---

\`\`\`pelm
---
type: request-separator # the first
attrs: { label: 'A', later: 1 }
---
\`\`\`

- one
- two


\`\`\`pelm
---
type: codeBlock
attrs: # of the second
  body: old
  uid: c
---
\`\`\`
***
`;
  const edit = (body: string) => {
    const { content } = parseMarkdown(savedText);
    const [separator, , , code] = content;
    // Leaves out `later`, which the saved text has; it must stay there nevertheless.
    if (separator) separator.attrs = { uid: 's', label: 'A' };
    if (code) code.attrs = { ...code.attrs, body };
    return documentJsonToMarkdown({ type: 'doc', content }, undefined, { savedText });
  };
  const kept = savedText.slice(savedText.indexOf('```')).replace('{ label', '{ uid: s, label');
  // The two extra characters take in the blank line above the first fence.
  expect(edit('old').slice(-kept.length - 2)).toBe(`\n\n${kept}`);
  // A changed block loses its comment and gets its default language, but `body` stays before `uid`
  // as saved. The pattern below stops at the first hyphen, which is the closing `---`, so all else
  // has to match `kept`.
  const changed = 'attrs:\n  body: new\n  uid: c\n  language: plaintext\n';
  expect(edit('new')).toContain(kept.replace(/attrs: # of[^-]+/, changed));
});

test.each([
  ['', '      - row:'],
  [
    '  importedFrom: ""\n',
    '      - attrs:\n          disabled: false\n          omitIfUnresolved: false\n        row:',
  ],
])('a changed block has empty attributes only where its text had them: %j', (imported, row) => {
  const text = (value: string) =>
    `\`\`\`pelm\n---\ntype: runtime-variables\nattrs:\n  uid: t\n${imported}content:\n  - type: table\n    rows:\n${row}\n          - a\n          - ${value}\n---\n\`\`\`\n`;
  // The two texts differ in one cell only, which makes the block count as changed and be written
  // anew.
  const written = documentJsonToMarkdown(parseMarkdown(text('new')), undefined, { savedText: text('old') });
  expect(written).toContain(text('new'));
});

test.each(['  colorIndex: 2\n', '  colorIndex: 0\n', ''])(
  'a section that has been coloured anew is saved with its old colour: %j',
  (color) => {
    const text = (colorLine: string, label = 'A') =>
      `\`\`\`pelm\n---\ntype: request-separator\nattrs:\n  uid: s\n  label: ${label}\n${colorLine}---\n\`\`\`\n`;
    const save = (label: string) =>
      documentJsonToMarkdown(parseMarkdown(text('  colorIndex: 5\n', label)), undefined, {
        savedText: text(color),
      });
    expect(save('A')).toContain(text(color));
    // A block written anew still takes the saved colour, even 0. Only where the saved text has
    // none is the editor's 5 written.
    expect(save('Renamed')).toContain(text(color || '  colorIndex: 5\n', 'Renamed'));
  },
);

test.each(['|-', '>-'])(
  'a body of several lines stays as it was written when one of them becomes long: %s',
  (sign) => {
    const text = (lines: string[]) => {
      // In a folded body a single line break reads as a space, so its lines need a blank line
      // between them.
      const all = lines.join(sign === '|-' ? '\n    ' : '\n\n    ');
      return `\`\`\`pelm\n---\ntype: codeBlock\nattrs:\n  uid: c\n  language: json\n  body: ${sign}\n    ${all}\n---\n\`\`\`\n`;
    };
    const lines = ['a short', 'b'.repeat(90), 'c'];
    const written = documentJsonToMarkdown(parseMarkdown(text(lines)), undefined, {
      savedText: text(['a', 'b', 'c']),
    });
    expect(written).toContain(text(lines));
  },
);

test('a cache changes no text, whichever nodes stand together and whatever was saved', () => {
  const code = '```pelm\n---\ntype: codeBlock # mine\nattrs: { uid: c, body: a }\n---\n```';
  const first = `- one\n- two\n\n${code}\n\nSee[^1]\n\n***\n\n${code.replace('c,', 'd,')}\n\n[^1]: Note`;
  const nodes = parseMarkdown(first).content;
  const cache = new WriteCache();
  // The same cache meets a second saved text, so results kept from the first would show up as a
  // difference.
  for (const savedText of [first, first.replace('- two', '- three').replace('body: a', 'body: b')]) {
    // -1 leaves out nothing; each other turn drops one node, which gives the nodes around it new
    // neighbours while the objects stay the same.
    for (const left of [-1, ...nodes.keys()]) {
      const document = { type: 'doc' as const, content: nodes.filter((_, index) => index !== left) };
      const write = (options: object) =>
        documentJsonToMarkdown(document, undefined, { now, savedText, ...options });
      expect(write({ cache }), `without node ${left}`).toBe(write({}));
    }
  }
});

test('a text that is written in turns comes out whole', () => {
  const savedText = Array.from({ length: 5 }, (_, index) =>
    ['```pelm\n---\ntype: codeBlock # mine', `attrs: { body: ${index} }\n---\n\`\`\``, 'Text\n'].join('\n'),
  ).join('\n');
  // One of the five blocks is changed, so the turns cover both kept and rewritten text.
  const document = parseMarkdown(savedText.replace('body: 1', 'body: 9'));
  const cache = new WriteCache();
  const write = () => documentJsonToMarkdown(document, undefined, { now, savedText, cache });
  let clock = 0;
  // Each look at the clock takes a millisecond. In the first turn, the first new result sets the
  // end to 1 + 1 = 2, the second reads 2 and passes, and the third reads 3 and stops the turn.
  const watch = vi.spyOn(Date, 'now').mockImplementation(() => ++clock);
  const turns = Array.from({ length: 50 }, () => cache.tryWithin(1, write));
  watch.mockRestore();
  expect(turns[0]).toBeUndefined();
  // Later turns start from the results already kept, so they get further until one finishes.
  expect(turns.at(-1)).toBe(documentJsonToMarkdown(document, undefined, { now, savedText }));
});
