export interface MarkdownPart {
  /** The same for as long as the part's text is. */
  key: string;
  text: string;
  /** How many lines stand above it. */
  offset: number;
}

const fence = /^\s*(?:(?:[-+*]|\d+[.)]) +)?(`{3,}(?=[^`]*$)|~{3,})/;
/** At the left edge, and no item of a list, which would go on over an empty line. */
const startsBlock = /^(?![-+*](\s|$)|\d+[.)](\s|$))\S/;
const definition = /^ {0,3}(\[[^\]]+\]):/;
/** These kinds of HTML go on over empty lines. */
const longHtml = /^ {0,3}<(!--|script|pre|style|textarea)/i;
const endOfLongHtml = /-->|<\/(script|pre|style|textarea)>/i;

/**
 * Cuts markdown into parts that read alone as they do together, so that an edit has only its own part parsed again.
 * Each part gets the link definitions that it uses.
 */
export function splitMarkdown(text: string): MarkdownPart[] {
  const lines = text.split(/\r\n?|\n/);
  const starts = [0];
  const definitions = new Map<string, string>();
  let end: RegExp | undefined;
  for (const [index, line] of lines.entries()) {
    if (end) {
      if (end.test(line)) end = undefined;
      continue;
    }
    if (lines[index - 1]?.trim() === '' && startsBlock.test(line)) starts.push(index);
    const marks = fence.exec(line)?.[1];
    if (marks) end = new RegExp(`^\\s*${marks}+\\s*$`);
    else if (longHtml.test(line) && !endOfLongHtml.test(line)) end = endOfLongHtml;
    const label = definition.exec(line)?.[1]?.toLowerCase();
    // Footnotes are numbered and listed for the whole text.
    if (label?.startsWith('[^')) return [{ key: '', text, offset: 0 }];
    // Its address may stand on the next line.
    if (label && !definitions.has(label))
      definitions.set(label, line.trimEnd().endsWith(']:') ? `${line}\n${lines[index + 1] ?? ''}` : line);
  }

  const counts = new Map<string, number>();
  return starts.map((offset, index) => {
    const own = lines.slice(offset, starts[index + 1]).join('\n');
    const labels = new Set(own.toLowerCase().match(/\[[^[\]]+\]/g));
    const used = [...labels].flatMap((label) => definitions.get(label) ?? []);
    // An open fence would show them.
    const whole =
      used.length === 0 || (end && index === starts.length - 1) ? own : [own, ...used].join('\n\n');
    const count = (counts.get(whole) ?? 0) + 1;
    counts.set(whole, count);
    return { key: `${count} ${whole}`, text: whole, offset };
  });
}
