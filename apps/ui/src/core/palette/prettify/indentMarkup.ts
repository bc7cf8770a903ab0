type Language = 'xml' | 'html';

const ATTRIBUTES = `(?:"[^"]*"|'[^']*'|[^"'<>])*`;
const PIECE = new RegExp(
  [
    String.raw`(?<text><!\[CDATA\[.*?\]\]>)`,
    String.raw`<!--.*?-->|<\?.*?\?>|<!DOCTYPE[^[>]*(?:\[.*?\]\s*)?>`,
    // Their content is data, white space included.
    String.raw`<(?<raw>pre|textarea|script|style)(?=[\s>])${ATTRIBUTES}(?<!/)>.*?</\k<raw>\s*>`,
    String.raw`<(?<slash>/?)(?<name>[\p{L}\d_][^\s/<>]*)(?=[\s/>])${ATTRIBUTES}>`,
  ].join('|'),
  'gisu',
);
/** HTML may leave its paragraphs and list items open: thousands of them would fill the memory with spaces. */
const MOST_LEVELS = 100;
const VOID_ELEMENT = /^(area|base|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/i;

/**
 * Puts tags that follow each other on lines of their own, two spaces a level. Only the white space between two tags
 * changes: texts, CDATA, comments and attribute values stay as they are.
 */
export function indentMarkup(markup: string, language: Language): string {
  const source = markup.trimStart();
  const written: string[] = [];
  let [copied, depth] = [0, 0];
  let followsTag = false;
  let followsOpening = false;
  for (const { 0: piece, index, groups = {} } of source.matchAll(PIECE)) {
    if (groups.text) continue;
    const between = source.slice(copied, index);
    copied = index + piece.length;
    const isClosing = groups.slash === '/';
    if (isClosing) depth = Math.max(depth - 1, 0);
    // A line break would give an empty element a text.
    if (language === 'xml' && isClosing && followsOpening && !between)
      written.push(`${written.pop()?.slice(0, -1)}/>`);
    else if (followsTag && !/[^ \t\r\n]/.test(between) && (!between || between.includes('\n')))
      written.push(between.replace(/[^\n]/g, '') || '\n', '  '.repeat(Math.min(depth, MOST_LEVELS)), piece);
    else written.push(between, piece);
    const isVoid = piece.endsWith('/>') || (language === 'html' && VOID_ELEMENT.test(groups.name ?? ''));
    followsOpening = groups.name !== undefined && !isClosing && !isVoid;
    followsTag = true;
    if (followsOpening) depth += 1;
  }
  return written.join('') + source.slice(copied);
}
