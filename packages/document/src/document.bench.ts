import type { BlockNode, DocumentJson } from '@pelmor/contract';
import { median } from '../../../tests/median';
import { createDocumentSchema, documentJsonToMarkdown, parseMarkdown, readBlocks } from './index';
import { haveSameContent } from './markdown/haveSameContent';
import { hostileTexts, longTexts } from './scripts/hostileTexts';

const schema = createDocumentSchema({
  json_body: { group: 'block', attrs: { uid: { default: null }, body: { default: '' } } },
  'headers-table': {
    group: 'block',
    content: 'table',
    attrs: { uid: { default: null }, importedFrom: { default: '' } },
  },
});

const cell = (text: string): BlockNode => ({
  type: 'tableCell',
  attrs: { colspan: 1, rowspan: 1, colwidth: null },
  content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
});

/** Blocks as a real document mixes them: separators, prose, header tables, bodies and lists. */
const makers: ((index: number) => BlockNode)[] = [
  (index) => ({ type: 'request-separator', attrs: { uid: `s${index}`, label: `Request ${index}` } }),
  (index) => ({
    type: 'paragraph',
    attrs: { uid: `p${index}` },
    content: [
      { type: 'text', text: `Number ${index}: what this request does, and ` },
      { type: 'text', marks: [{ type: 'bold' }], text: 'what it needs' },
      { type: 'text', text: `. ${'More about it, for whoever reads on. '.repeat(22)}` },
    ],
  }),
  (index) => ({
    type: 'headers-table',
    attrs: { uid: `h${index}` },
    content: [
      {
        type: 'table',
        content: ['Accept', 'Authorization', 'X-Request-Id', 'User-Agent'].map((name) => ({
          type: 'tableRow',
          attrs: {},
          content: [cell(name), cell(`{{${name}}}: ${index}`)],
        })),
      },
    ],
  }),
  (index) => ({
    type: 'json_body',
    attrs: { uid: `b${index}`, body: JSON.stringify({ index, names: Array(24).fill('a name') }, null, 2) },
  }),
  (index) => ({
    type: 'bulletList',
    content: ['first', 'second'].map((text) => ({
      type: 'listItem',
      content: [{ type: 'paragraph', content: [{ type: 'text', text: `The ${text} of ${index}` }] }],
    })),
  }),
];

function makeDocument(blocks: number): DocumentJson {
  return {
    type: 'doc',
    content: Array.from(
      { length: blocks },
      (_, index) => makers[index % makers.length]?.(index) ?? { type: 'paragraph' },
    ),
  };
}

/** The fastest of several runs: what the code needs, whatever else the machine does. */
function measure(task: () => unknown): number {
  const times = Array.from({ length: 15 }, () => {
    const start = performance.now();
    task();
    return performance.now() - start;
  });
  return Math.min(...times);
}

/** How much longer four times the text takes, each the median of runs that take turns. */
function measureGrowth(textOf: (scale: number) => string): number {
  const texts = [textOf(0.25), textOf(1)];
  const times: number[][] = [[], []];
  for (let run = 0; run < 5; run++) {
    for (const [index, text] of texts.entries()) {
      const start = performance.now();
      parseMarkdown(text, schema);
      for (const _ of readBlocks(text));
      times[index]?.push(performance.now() - start);
    }
  }
  const [once = 0, fourTimes = 0] = times.map(median);
  // A millisecond more or less says nothing of what takes hardly any.
  return fourTimes / Math.max(once, 20);
}

export default async function measureDocuments() {
  const document = makeDocument(2000);
  const text = documentJsonToMarkdown(document, schema);
  if (!haveSameContent(parseMarkdown(text, schema).content, document.content)) {
    throw new Error('The document does not read back, so its times say nothing.');
  }
  const large = documentJsonToMarkdown(makeDocument(8000), schema);
  const size = `${(text.length / 1e6).toFixed(2)} MB with 2,000 blocks`;
  const read = measure(() => parseMarkdown(text, schema));
  const write = measure(() => documentJsonToMarkdown(document, schema));
  return [
    { what: `reading ${size}`, measured: read, limit: 300, unit: 'ms' },
    { what: `writing ${size}`, measured: write, limit: 300, unit: 'ms' },
    {
      what: 'reading four times as much',
      measured: measure(() => parseMarkdown(large, schema)) / read,
      // Time that grows with the square of the length would be 16.
      limit: 8,
      unit: 'times as long',
    },
    ...Object.entries(longTexts).map(([what, textOf]) => ({
      what: `reading ${what}, against a quarter of them`,
      measured: measureGrowth(textOf),
      limit: 5,
      unit: 'times as long',
    })),
    ...Object.entries(hostileTexts).map(([what, savedText]) => ({
      what: `reading and saving ${what}`,
      measured: measure(() =>
        documentJsonToMarkdown(parseMarkdown(savedText, schema), schema, { savedText }),
      ),
      // The window has 500 ms for opening and saving.
      limit: 250,
      unit: 'ms',
    })),
  ];
}
