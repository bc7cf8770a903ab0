/*
 * Checks what reading a document yields, mostly through a table of sources and expected nodes. The
 * helpers build `pelm` fences on one side and editor nodes on the other. Further tests cover deep
 * nesting, the upgrade of an older block form and agreement between `parseMarkdown` and
 * `parsePelmBlocks`.
 */
import type { BlockNode } from '@pelmor/contract';
import { describe, expect, test } from 'vitest';
import { createDocumentSchema, parseMarkdown, parsePelmBlocks } from './index';

/**
 * Takes the raw inside of a fence, so that cases can also leave out or break the header that
 * `block` adds.
 */
const fence = (body: string) => `\`\`\`pelm\n${body}\n\`\`\`\n`;
const block = (yaml: string) => fence(`---\n${yaml}\n---`);
/**
 * Marks are given by type alone; a mark with attributes, such as a link, has to be written out in
 * the case.
 */
const text = (value: string, ...marks: string[]): BlockNode => ({
  type: 'text',
  ...(marks.length > 0 ? { marks: marks.map((type) => ({ type })) } : {}),
  text: value,
});
/**
 * Leaves `content` out when empty, like `withContent`, so that both sides have the same shape.
 */
const paragraph = (...content: BlockNode[]): BlockNode => ({
  type: 'paragraph',
  ...(content.length > 0 ? { content } : {}),
});
/**
 * These are the attributes that `readLink` sets for a link without a title.
 */
const link = (href: string) => ({
  type: 'link',
  attrs: { href, target: '_blank', rel: 'noopener noreferrer nofollow', class: null },
});
/**
 * The expected form of a block that can't be read: its whole body as one text, marked as the
 * source of a block.
 */
const unreadable = (body: string) => ({
  type: 'paragraph',
  content: [{ type: 'text', marks: [{ type: 'source', attrs: { isBlock: true } }], text: body }],
});

/**
 * Each line is a list of nine aliases to the line before, so the values multiply: 9 in `a0`, 81 in
 * `a1` and 9 to the power of 12, about 282 billion, in `a11`. Expanding them would never finish in
 * practice, so the block is expected back as source.
 */
const endless = Array.from({ length: 12 }, (_, index) => {
  const before = index === 0 ? 'x' : `*a${index - 1}`;
  return `a${index}: &a${index} [${Array(9).fill(before).join(', ')}]`;
}).join('\n');

/**
 * Blank lines follow the rule of one separator: four line breaks between "a" and "b" leave two
 * empty paragraphs, and three at the end leave one. A line of a no-break space is not blank and
 * stays a paragraph. In the file link case the second link has one field too many, so it remains
 * plain text. The nested `pelm` fence remains a code block, as only the top level holds blocks.
 */
const cases: [what: string, source: string, content: BlockNode[]][] = [
  ['an empty text', '', [paragraph()]],
  ['millions of blank lines', `${'\n'.repeat(4_000_000)}a`, [paragraph(text('a'))]],
  ['front matter alone', '---\nversion: 1.0.0\n---\n', [paragraph()]],
  [
    'front matter that holds dashes, before a text that does',
    '---\ntitle: a --- b\n---\nx --- y',
    [paragraph(text('x --- y'))],
  ],
  ['a rule and prose at the start', '---\n\nHello\n', [{ type: 'horizontalRule' }, paragraph(text('Hello'))]],
  [
    'blank lines',
    'a\n\n\n\n**b**\n\n\n',
    [paragraph(text('a')), paragraph(), paragraph(), paragraph(text('b', 'bold')), paragraph()],
  ],
  [
    'a line of a no-break space',
    'a\n\n\u00a0\n\nb',
    [paragraph(text('a')), paragraph(text('\u00a0')), paragraph(text('b'))],
  ],
  [
    'markers',
    'a\n\n%%EMPTY_LINE%%\n**b**',
    [paragraph(text('a')), paragraph(), paragraph(text('b', 'bold'))],
  ],
  [
    'a block without and with a closing header',
    fence('hello') + fence('---\ntype: heading'),
    [unreadable('hello'), unreadable('---\ntype: heading')],
  ],
  ['an empty block', '```pelm\n```', [paragraph()]],
  [
    'broken YAML and a mistyped key',
    block('type: "x') + block('type: paragraph\ncontnet: lost?'),
    [unreadable('---\ntype: "x\n---'), unreadable('---\ntype: paragraph\ncontnet: lost?\n---')],
  ],
  [
    'aliases that stand for billions of values, and one in itself',
    block(endless) + block('type: &a [*a]'),
    [unreadable(`---\n${endless}\n---`), unreadable('---\ntype: &a [*a]\n---')],
  ],
  [
    'a block of a missing plugin, and one of nobody',
    block('type: chart\nattrs:\n  pluginId: charts') + block('type: chart'),
    [
      {
        type: 'missingPluginBlock',
        attrs: {
          pluginId: 'charts',
          pluginVersion: null,
          blockType: 'chart',
          rawText: '---\ntype: chart\nattrs:\n  pluginId: charts\n---',
        },
      },
      { type: 'codeBlock', attrs: { language: 'pelm', body: '---\ntype: chart\n---' } },
    ],
  ],
  [
    'an inline type as a block',
    block('type: fileLink\nattrs:\n  filename: a'),
    [paragraph({ type: 'fileLink', attrs: { filename: 'a' } })],
  ],
  [
    'texts and names that look like numbers',
    block('type: paragraph\nattrs:\n  uid: 7\ncontent: 1.10'),
    [{ ...paragraph(text('1.10')), attrs: { uid: '7' } }],
  ],
  [
    'file links',
    '{{fileLink|a_b*c.txt|c|false}} {{fileLink|a|b|c|true}}',
    [
      paragraph(
        { type: 'fileLink', attrs: { filePath: 'a_b*c.txt', filename: 'c', isExternal: false } },
        text(' {{fileLink|a|b|c|true}}'),
      ),
    ],
  ],
  [
    'pictures in their place, with their link',
    'see [![badge](i.svg)](http://x.y) here',
    [
      paragraph(
        text('see '),
        { type: 'image', attrs: { src: 'i.svg', alt: 'badge', title: null }, marks: [link('http://x.y')] },
        text(' here'),
      ),
    ],
  ],
  [
    'references with and without a definition',
    '[one][a] [two][b]\n\n[a]: http://a.b\n',
    [paragraph({ type: 'text', marks: [link('http://a.b')], text: 'one' }, text(' [two][b]'))],
  ],
  [
    'marks inside links, and HTML',
    '[**a**](b) <br>',
    [
      paragraph(
        { type: 'text', marks: [link('b'), { type: 'bold' }], text: 'a' },
        text(' '),
        text('<br>', 'source'),
      ),
    ],
  ],
  [
    'lists with their start, looseness and nested code',
    '3. a\n4. b\n\n   ```pelm\n   x\n   ```\n',
    [
      {
        type: 'orderedList',
        attrs: { start: 3 },
        content: [
          { type: 'listItem', content: [paragraph(text('a'))] },
          {
            type: 'listItem',
            content: [paragraph(text('b')), { type: 'codeBlock', attrs: { language: 'pelm', body: 'x' } }],
          },
        ],
      },
    ],
  ],
];

describe('reading a document', () => {
  test.each(cases)('%s', (_, source, content) => {
    expect(parseMarkdown(source).content).toEqual(content);
    // The same source with Windows line breaks must give the same nodes. The expected bodies hold
    // bare "\n", so a "\r" left in a text or a wrongly counted blank line fails here.
    expect(parseMarkdown(source.replaceAll('\n', '\r\n')).content).toEqual(content);
  });

  test('keeps the text of what is nested too deep to be read', () => {
    // Only the survival of the text is checked, not its shape: 3000 nested quotes may come back in
    // another form than as quotes.
    expect(JSON.stringify(parseMarkdown(`${'> '.repeat(3000)}deep`))).toContain('deep');
  });

  test('upgrades a flat GraphQL block', () => {
    // The upgraded form uses child nodes of its own, so the schema has to know all three types.
    const schema = createDocumentSchema({
      gqlquery: { group: 'block' },
      gqlurl: { group: 'block' },
      gqlbody: { group: 'block' },
    });
    const source = block('type: gqlquery\nattrs:\n  uid: q\n  body: "{ me }"\n  endpoint: http://a.b');
    // The flat `endpoint` becomes the text of `gqlurl` and the flat `body` an attribute of
    // `gqlbody`, while `uid` stays on the outer node. The schema fields weren't in the source and
    // are expected as null.
    const upgraded = {
      type: 'gqlquery',
      attrs: { uid: 'q' },
      content: [
        { type: 'gqlurl', content: [text('http://a.b')] },
        {
          type: 'gqlbody',
          attrs: {
            body: '{ me }',
            operationType: 'query',
            schemaFileName: null,
            schemaFilePath: null,
            schemaUrl: null,
          },
        },
      ],
    };
    expect(parseMarkdown(source, schema).content).toEqual([upgraded]);
    // The headless reader gets no schema and still has to return the same upgraded block.
    expect(parsePelmBlocks(source)).toEqual([upgraded]);
  });

  test('sees the same blocks as the headless reader', () => {
    // The body doubles as a label, by which the assertions below tell the blocks apart.
    const code = (body: string) => block(`type: codeBlock\nattrs:\n  body: ${body}`);
    // Mixes fences that count as blocks with ones that are only shown, commented out or nested in
    // an item. In CommonMark the HTML opened by `<div>` runs on to the next blank line, yet the
    // fence right after it is expected as a block. Backticks indented by four blanks can't close a
    // fence, so that body goes on past them.
    const source = [
      code('first'),
      `\`\`\`\`md\n${code('shown in a longer fence')}\`\`\`\`\n`,
      `~~~\n${code('shown between tildes')}~~~\n`,
      `<!--\n${code('commented out')}-->\n\n`,
      `* item\n\n  \`\`\`js\n  x\n  \`\`\`\n${code('after a list')}`,
      `* item\n\n  ${code('in a list').trimEnd().replaceAll('\n', '\n  ')}\n\n`,
      `<div>\n${code('right after a tag')}</div>\n\n`,
      code('|-\n    a line of backticks:\n    ```\n\n\n    and more'),
      code('last'),
    ].join('');
    // Five of the nine pieces count, in the order of the source.
    const read = [
      'first',
      'after a list',
      'right after a tag',
      'a line of backticks:\n```\n\n\nand more',
      'last',
    ];
    expect(parsePelmBlocks(source).map(({ attrs }) => attrs?.body)).toEqual(read);
    // `parseMarkdown` also returns the prose, lists and code in between, so the result is narrowed
    // to the expected bodies first. A block that is lost, doubled or out of order still fails the
    // comparison.
    const blocks = parseMarkdown(source).content.filter(({ attrs }) => read.includes(String(attrs?.body)));
    expect(blocks.map(({ attrs }) => attrs?.body)).toEqual(read);
  });
});
