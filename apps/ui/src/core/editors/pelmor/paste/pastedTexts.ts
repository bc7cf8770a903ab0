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

/** Whether a fence that begins with this text is closed again. */
function hasFence(text: string, fence: RegExp): boolean {
  const start = text.search(fence);
  return start >= 0 && /^```[ \t]*$/m.test(text.slice(start + 3));
}

/** A whole document of ours, or a text with blocks of one, such as an answer. */
export const isDocument = (text: string): boolean =>
  /^---\n(?:.+\n){0,9}generatedBy: Pelmor/.test(text) || hasFence(text, /^```pelm[ \t]*$/m);

/** Whether a line has these signs in this order. */
function holds(line: string, ...signs: RegExp[]): boolean {
  let rest = line;
  return signs.every((sign) => {
    const at = rest.search(sign);
    rest = rest.slice(at + 1);
    return at >= 0;
  });
}

/** Programs indent below any line, markdown only below the items of lists. */
const INDENTED_CODE = /^([ \t]*)(?![ \t]|(?:[*+-]|\d+[.)])\s|[<>[])\S.*\n\1[ \t]+(?!(?:[*+-]|\d+[.)])\s)\S/m;

/** `curl -v` and `diff` mark lines with `<` and `>`, which would become quotes. Other programs print tables. */
const OUTPUT = /^< |^-{2,}[ +]+-{2,}/m;

/** Programs, and what they print. Most code editors copy plain text, as terminals do. */
export const isCodeOrOutput = (text: string): boolean => OUTPUT.test(text) || INDENTED_CODE.test(text);

/** A table or a closed fence is markdown; anything else needs two signs of it. */
export function isValidMarkdown(text: string): boolean {
  if (/^\|.+\|$/m.test(text) && /^\|[|\t :-]+\|$/m.test(text)) return true;
  if (hasFence(text, /^```/m)) return true;
  if (isCodeOrOutput(text)) return false;
  // The underscores of `snake_case` and `__init__` belong to names.
  const lines = text.replace(/\b__\w+__\b|(?<=[^\W_])_+(?=[^\W_])/g, '').split('\n');
  const inALine = (...signs: RegExp[]) => lines.some((line) => holds(line, ...signs));
  const signals = [
    /^#{1,6}\s/m.test(text),
    /^(?:[*+-]|\d+\.)\s/m.test(text),
    inALine(/\[/, /\]\([^)]/, /\)/),
    inALine(/\*\*(?=\S)/, /[^\s*]\*\*/) || inALine(/__(?=\S)/, /[^\s_]__/),
    inALine(/\*(?=[^\s/,])/, /[^\s*]\*/) || inALine(/_(?=\S)/, /[^\s_]_/),
    /^>/m.test(text),
  ];
  return signals.filter(Boolean).length >= 2;
}

export function isHtml(text: string): boolean {
  const tag = text.search(/<\/?[a-z]/i);
  return tag >= 0 && text.includes('>', tag);
}

export const hasSemanticHtml = (html: string): boolean =>
  /<(?:h[1-6]|p|ul|ol|li|blockquote|pre|code|table|tr|td|th|strong|em|a)[\s/>]/i.test(html);

/** Code editors put their colours on the clipboard as HTML. Web pages have the same styles in their code. */
export const isCodeEditorHtml = (html: string): boolean =>
  /font-family:[^;]{0,500}(?:Menlo|Monaco|Courier New|monospace)/i.test(html) &&
  /white-space:\s*pre/i.test(html) &&
  !hasSemanticHtml(html);

/** Some web pages show code as a table, with a row for each line. */
export const isTableOfCode = ({ rows }: HTMLTableElement): boolean =>
  [...rows].every(({ cells }) => cells.length === 1 && cells[0]?.style.whiteSpace === 'pre');

/** Code out of a web page. A `<pre>` without elements is a text file that the browser shows, and may hold markdown. */
export function isCodeOfPage(html: string): boolean {
  if (!/<(?:pre|table)[\s>]/i.test(html)) return false;
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  const code = body.querySelector('pre, table');
  if (code instanceof HTMLTableElement && !isTableOfCode(code)) return false;
  return Boolean(code?.firstElementChild) && code?.textContent.trim() === body.textContent.trim();
}
