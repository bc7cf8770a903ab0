/*
 * Builds the nodes of imported documents as plain objects: headings, paragraphs, lists, code,
 * tables, and blocks with a fresh `uid`. Text of headings and paragraphs goes through `words`,
 * which marks address-like pieces as code, while table cells take theirs unchanged through `line`.
 * Markdown isn't parsed here: `prose` only wraps it in a placeholder node.
 */
import type { BlockNode } from '@pelmor/sdk';
import type { Row } from '../Collection';

/** Stands for the nodes of its `text`, which only the page's markdown reader can make. */
export const PROSE = 'importedProse';

export const line = (type: string, text: string, attrs?: BlockNode['attrs']): BlockNode => ({
  type,
  attrs,
  content: text ? [{ type: 'text', text }] : [],
});

/** Markdown would read an address as a link, so that the writer would have to make a block of its line. */
const words = (text: string): BlockNode[] =>
  text
    .split(/((?<!\S)\S{0,200}(?:www\.|:\/\/|@)\S*)/i)
    .flatMap((piece, index) =>
      piece ? { type: 'text', text: piece, ...(index % 2 === 1 && { marks: [{ type: 'code' }] }) } : [],
    );

export const paragraph = (text: string): BlockNode => ({ type: 'paragraph', content: words(text) });

export const heading = (level: number, text: string): BlockNode => ({
  type: 'heading',
  attrs: { level },
  content: words(text),
});

export const prose = (text = ''): BlockNode[] => (text.trim() ? [{ type: PROSE, text }] : []);

export const list = (entries: BlockNode[]): BlockNode => ({
  type: 'bulletList',
  attrs: { tight: true },
  content: entries.map((entry) => ({ type: 'listItem', content: [entry] })),
});

/**
 * Line ends become `\n` and trailing space goes, so "a\r\nb\r\n" is kept as "a\nb".
 */
export const fence = (language: string, text: string): BlockNode => ({
  type: 'codeBlock',
  attrs: { language, body: text.replace(/\r\n?/g, '\n').trimEnd() },
});

/**
 * `attrs` is spread last, so a `uid` given there replaces the random one.
 */
export const block = (type: string, attrs: object, content?: BlockNode[]): BlockNode => ({
  type,
  attrs: { uid: crypto.randomUUID(), ...attrs },
  content,
});

const cell = (text: BlockNode): BlockNode => ({ type: 'tableCell', content: [text] });

function fileLink(filePath: string): BlockNode {
  // A leading slash or backslash counts, with or without a drive letter: "/a/b.txt" and "C:\b.txt"
  // are external, "data/b.txt" isn't.
  const isExternal = /^([a-z]:)?[/\\]/i.test(filePath);
  const attrs = { filePath, filename: filePath.replace(/.*[/\\]/, ''), isExternal };
  return { type: 'paragraph', content: [{ type: 'fileLink', attrs }] };
}

export function tableBlock(type: string, rows: Row[], attrs: object = {}): BlockNode {
  // Without rows, the table still gets one row with two empty cells.
  const content = (rows.length ? rows : [{ key: '', value: '' }]).map(
    ({ key, value, isOff, isFile }: Row) => ({
      type: 'tableRow',
      attrs: isOff ? { disabled: true } : undefined,
      content: [line('paragraph', key), isFile && value ? fileLink(value) : line('paragraph', value)].map(
        cell,
      ),
    }),
  );
  return block(type, attrs, [{ type: 'table', content }]);
}
