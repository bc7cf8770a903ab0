/*
 * Runs whole documents through the reader without an editor schema, from finding the fences to the
 * finished nodes. Most tests wrap YAML with `fence` and look at which blocks survive, since
 * parsePelmBlocks drops an unreadable block silently, while checkPelmBlocks shows it as a
 * difference between two counts.
 */
import { describe, expect, test } from 'vitest';
import { checkPelmBlocks, parsePelmBlocks, readBlocks, splitSections } from '../index';

const fence = (yaml: string) => `\`\`\`pelm\n---\n${yaml}\n---\n\`\`\`\n`;

describe('the headless reader', () => {
  test('lists blocks in sections, skips what cannot be read, and takes both line ends', () => {
    // Just the first separator and the url block count here. The second fence is invalid YAML, the
    // third lacks its closing ---, and `pelm extra` is not taken for a block although its YAML is
    // fine. The last separator has no blocks after it, so it yields no section.
    const text = [
      '---\nversion: 1.0.0\n---\n\n',
      fence('type: request-separator\nattrs:\n  label: Login'),
      fence('type: broken: yaml'),
      '```pelm\n---\ntype: request\n```\n',
      '```pelm extra\n---\ntype: other\n---\n```\n',
      fence('type: url\ncontent: a%%EMPTY_LINE%%b'),
      fence('type: request-separator\nattrs:\n  label: Empty'),
    ].join('');
    const sections = [{ label: 'Login', blocks: [{ type: 'url', content: 'ab' }] }];
    expect(splitSections(parsePelmBlocks(text))).toEqual(sections);
    expect(splitSections(parsePelmBlocks(text.replaceAll('\n', '\r\n')))).toEqual(sections);
  });

  test('counts the blocks that do not parse, and none that is only shown', () => {
    const shown = `\`\`\`\`md\n${fence('type: "x')}\`\`\`\`\n`;
    // The fence inside the four backticks is left out, which makes three: the url block parses,
    // the open quote and the unquoted {{c}} don't.
    const text = `${shown}${fence('type: url')}${fence('type: "x')}${fence('type: a\nattrs: {b: {{c}}}')}`;
    expect(checkPelmBlocks(text)).toEqual({ valid: false, totalFences: 3, parsedBlocks: 1 });
    // Now the same fences stand between conflict markers, so none is counted, and 0 of 0 is valid.
    const conflict = `<<<<<<< a\n${text}=======\n>>>>>>> b\n`;
    expect(checkPelmBlocks(conflict)).toEqual({ valid: true, totalFences: 0, parsedBlocks: 0 });
  });

  // A count of 0 means that the rows were refused, so that nothing is silently read as empty.
  // Plain lists, empty rows and null are accepted.
  test.each([
    ['{type: table, rows: [{status: 404}]}', 0],
    ['{type: table, rows: [{row: status}]}', 0],
    ['{type: table, rows: [{attrs: {disabled: false}}]}', 0],
    ['{type: table, rows: [status]}', 0],
    ['{type: table, rows: {status: 404}}', 0],
    ['{type: assertions-table, rows: [{row: [status, 404]}]}', 0],
    ['{type: table, rows: [[status, 404], {row: []}, null]}', 1],
    ['{type: table, rows: null}', 1],
  ])('reads %s as %i blocks', (yaml, count) => {
    expect(parsePelmBlocks(fence(yaml))).toHaveLength(count);
  });

  test('turns rows into table nodes', () => {
    // The quotes keep the blank at the end of "a ", and the null cell must still become a cell
    // with an empty paragraph.
    const yaml = `type: headers-table
content:
  - type: table
    rows:
      - attrs:
          disabled: true
        row:
          - Accept
          - - "a "
            - type: fileLink
              attrs:
                filename: b
          - null`;
    const cell = (content?: unknown[]) => ({
      type: 'tableCell',
      attrs: { colspan: 1, rowspan: 1, colwidth: null },
      content: [content ? { type: 'paragraph', content } : { type: 'paragraph' }],
    });
    expect(parsePelmBlocks(fence(yaml))).toEqual([
      {
        type: 'headers-table',
        content: [
          {
            type: 'table',
            content: [
              {
                type: 'tableRow',
                attrs: { disabled: true },
                content: [
                  cell([{ type: 'text', text: 'Accept' }]),
                  cell([
                    { type: 'text', text: 'a ' },
                    { type: 'fileLink', attrs: { filename: 'b' } },
                  ]),
                  cell(),
                ],
              },
            ],
          },
        ],
      },
    ]);
  });

  test('reads a list of 50,000 empty items without looking through its rest for each', () => {
    // Searching the rest of the list again for each item would make the time grow with the square
    // of the length.
    const text = fence(`type: a\nattrs:\n  list:${'\n    -'.repeat(50_000)}`);
    expect(readBlocks(text).next().value?.attrs?.list).toEqual(Array(50_000).fill(null));
  });
});
