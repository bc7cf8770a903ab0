import type { BlockNode } from '@pelmor/contract';

// What kind of text is on the clipboard. Each test takes linear time: a text may be megabytes in one line.

function parseBlocks(text: string): BlockNode[] {
  try {
    const value: unknown = JSON.parse(text);
    return Array.isArray(value) && value.every((block) => block?.type) ? value : [];
  } catch {
    return [];
  }
}

/** The blocks of a JSON array of blocks, also below the header of a whole document; none for any other text. */
export function extractPelmorBlocks(text: string): BlockNode[] {
  const isWholeDocument = /^<!--\s*pelmor-version:\s*\d+\.\d+\.\d+/m.test(text);
  return parseBlocks(isWholeDocument ? text.slice(text.indexOf('-->') + 3) : text);
}

/** Whether a line has these signs in this order, with something between them. */
function holds(line: string, ...signs: string[]): boolean {
  let from = 0;
  return signs.every((sign) => {
    const at = line.indexOf(sign, from);
    from = at + sign.length + 1;
    return at >= 0;
  });
}

/** A table is markdown; anything else needs two signs of it. */
export function isValidMarkdown(text: string): boolean {
  if (/^\|.+\|$/m.test(text) && /^\|[|\t :-]+\|$/m.test(text)) return true;
  const lines = text.split('\n');
  const inALine = (...signs: string[]) => lines.some((line) => holds(line, ...signs));
  const signals = [
    /^#{1,6}\s/m.test(text),
    /^(?:[*+-]|\d+\.)\s/m.test(text),
    /^```/m.test(text) && text.split('```').length >= 3,
    inALine('[', '](', ')'),
    inALine('**', '**') || inALine('__', '__'),
    inALine('*', '*') || inALine('_', '_'),
    /^>/m.test(text),
  ];
  return signals.filter(Boolean).length >= 2;
}

export function isHtml(text: string): boolean {
  const tag = text.search(/<\/?[a-z]/i);
  return tag >= 0 && text.includes('>', tag);
}

/** Code editors put their colours on the clipboard as HTML. */
export const isCodeEditorHtml = (html: string): boolean =>
  /<meta charset=["']utf-8["']/i.test(html) &&
  /font-family:[^;]{0,500}(?:Menlo|Monaco|Courier New|monospace)/i.test(html) &&
  /white-space:\s*pre/i.test(html);

export const hasSemanticHtml = (html: string): boolean =>
  /<(?:h[1-6]|p|ul|ol|li|blockquote|pre|code|table|tr|td|th|strong|em|a)[\s/>]/i.test(html);
