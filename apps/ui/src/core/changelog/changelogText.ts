const MONTHS = 'January February March April May June July August September October November December'.split(
  ' ',
);
const LINK = /\[([^\]]+)\]\((https?:\/\/[^\s)]+)\)/g;

/** "3/6/2026" as "3rd June 2026"; what is no such date stays as it is. */
export function formatChangelogDate(stored: string): string {
  const [, day = 0, month = 0, year] = /^(\d+)\/(\d+)\/(\d+)$/.exec(stored)?.map(Number) ?? [];
  const monthName = MONTHS[month - 1];
  if (!monthName) return stored;
  const suffix = day >= 4 && day <= 20 ? 'th' : (['th', 'st', 'nd', 'rd'][day % 10] ?? 'th');
  return `${day}${suffix} ${monthName} ${year}`;
}

/** The plain runs and the links of a text, in order. */
export function linkifyChangelogText(text: string): { text: string; address?: string }[] {
  const pieces = [];
  let end = 0;
  for (const { 0: whole, 1: label = '', 2: address, index } of text.matchAll(LINK)) {
    pieces.push({ text: text.slice(end, index) }, { text: label, address });
    end = index + whole.length;
  }
  return [...pieces, { text: text.slice(end) }].filter((piece) => piece.text);
}
