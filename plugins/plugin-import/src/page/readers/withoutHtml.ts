// Each pattern stops at the next tag, so that it takes time in proportion to the text.

const block = 'p|div|section|article|h[1-6]|ul|ol|dl|dt|dd|table|thead|tbody|tr|blockquote';

const changes: [RegExp, string][] = [
  [/<\/?(?:b|strong|i|em|u|s|small|big|font|span|center|label|abbr|cite|kbd|tt)\b[^<>]*>/gi, ''],
  [/<code\b[^<>]*>([^<`]+)<\/code>/gi, '`$1`'],
  // Only the first `href` can match, or each of many would be tried up to the tag's end.
  [/<a\b(?:(?!\shref=)[^<>])*\shref=["']([^"'<>\s]+)["'][^<>]*>([^<]+)<\/a>/gi, '[$2]($1)'],
  [/ ?<br\b[^<>]*> ?/gi, '\\\n'],
  [/ ?<li\b[^<>]*> ?/gi, '\n- '],
  [/<t[dh]\b[^<>]*>|<\/li> ?/gi, ''],
  [/<\/t[dh]>/gi, ' '],
  [new RegExp(` ?</?(?:${block})\\b[^<>]*> ?`, 'gi'), '\n\n'],
];

const withoutTags = (text: string): string =>
  changes.reduce((changed, [tag, sign]) => changed.replace(tag, sign), text);

const entities: Record<string, string> = { lt: '<', gt: '>', quot: '"', '#39': "'", amp: '&' };

/** A fence has no references to characters. */
const fence = (code: string): string => {
  const text = code
    .replace(/<[^<>]*>/g, '')
    .replace(/&(lt|gt|quot|#39|amp);/g, (_, name) => entities[name] ?? '');
  return `\n\n\`\`\`\n${text.trim()}\n\`\`\`\n\n`;
};

const isHtml = new RegExp(`^\\s*<(?:${block}|pre)\\b`, 'i');

/** Markdown of a description that is HTML, or markdown with some tags. What code shows as HTML stays. */
export function withoutHtml(text: string): string {
  if (!/<\/?[a-z]/i.test(text)) return text;
  if (!isHtml.test(text))
    return text
      .split(/(^```[\s\S]*?^```|^~~~[\s\S]*?^~~~|`[^`\n]+`)/m)
      .map((piece, index) => (index % 2 ? piece : withoutTags(piece)))
      .join('');
  return text
    .split(/<pre\b[^<>]*>((?:(?!<\/?pre\b)[\s\S])*)<\/pre>/i)
    .map((piece, index) => (index % 2 ? fence(piece) : withoutTags(piece.replace(/\s+/g, ' '))))
    .join('');
}
