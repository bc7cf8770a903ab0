/**
 * Reduces a Markdown guide to a title and one line of at most 240 characters, preferring its "Read
 * this when" sentence to its first paragraph.
 */
const LONGEST_SUMMARY = 240;
const TITLE = /^##\s+Extension:(.*)/;
const NO_PROSE = /^(#|>|```|\||- |$)/;

/** A guide's line in the index of the skill. */
export function summarizeSkill(guide: string, fallbackTitle: string): { title: string; summary: string } {
  const lines = guide.split(/\r?\n/);
  const heading = lines.findIndex((line) => TITLE.test(line));
  const title = TITLE.exec(lines[heading] ?? '')?.[1]?.trim() || fallbackTitle;
  const when = /^(?:>[ \t]*)?\*\*Read this when:\*\*[ \t]*(\S.*)/m.exec(guide)?.[1];
  const text = when ? `Read this when: ${when}` : firstParagraph(lines.slice(heading + 1));
  const summary = text.replace(/\s+/g, ' ').trim();
  const isLong = summary.length > LONGEST_SUMMARY;
  return { title, summary: isLong ? `${summary.slice(0, LONGEST_SUMMARY - 3).trimEnd()}...` : summary };
}

function firstParagraph(lines: string[]): string {
  const taken: string[] = [];
  for (const line of lines) {
    // Other lines are skipped until prose has begun; after that, the first one ends the paragraph.
    if (!NO_PROSE.test(line.trim())) taken.push(line);
    else if (taken.length > 0) break;
  }
  return taken.join(' ');
}
