import { join } from 'node:path';
import { changeFile } from './changeFile';
import { readIfThere } from './readFileBytes';

const HEADER = '# Pelmor';
export const INHERITED_DOCUMENT = '.pelmor-inherited.pelm';
/** In this order: git takes the last rule that fits, so the exceptions must follow what they except. */
const RULES = [
  '**/.pelmor/*',
  '!**/.pelmor/env-public.yaml',
  '!**/.pelmor/env-*-public.yaml',
  INHERITED_DOCUMENT,
];
const EARLIER_FORMS = ['.pelmor/', '.pelmor/*', '!.pelmor/env-public.yaml', '!.pelmor/env-*-public.yaml'];
const OURS = new Set([HEADER, ...RULES, ...EARLIER_FORMS]);

/** The last one isn't added where the user has taken it back, to share all inherited documents. */
function rulesFor(lines: string[]): string[] {
  const has = (rule: string) => lines.some((line) => line.trimEnd() === rule);
  return has(`!${INHERITED_DOCUMENT}`) && !has(INHERITED_DOCUMENT) ? RULES.slice(0, -1) : RULES;
}

/** Whether our rules stand in a text, with all exceptions for private data above them. */
export function hasPelmorRules(text: string): boolean {
  const lines = text.split(/\r?\n/).map((line) => line.trim());
  const start = lines.findIndex((line) => RULES.includes(line));
  const isMisplaced = (line: string, index: number) =>
    line.startsWith('!') && !OURS.has(line) && !line.endsWith(INHERITED_DOCUMENT) && index > start;
  const present = lines.filter((line) => line !== HEADER && OURS.has(line));
  return present.join() === rulesFor(lines).join() && !lines.some(isMisplaced);
}

/**
 * The user's rules, then ours as one block. What the user says of inherited documents stays on its side of our rule for them, or
 * goes below a new one: the order decides what is shared, and colleagues may keep passwords in theirs.
 */
export function withPelmorRules(text: string): string {
  // In a merge conflict, each line belongs to its side. Until it is resolved, the clone's own list holds.
  if (/^<{7} /m.test(text)) return text;
  const lines = text.split(/\r?\n/);
  const isOurs = (line = '') => OURS.has(line.trim());
  const [own, inherited]: [string[], string[]] = [[], []];
  let part = own;
  const rules = rulesFor(lines);
  // Without our rule for them, nothing has to move.
  let isAbove = rules !== RULES;
  // The blank line above our block belongs to it.
  for (const line of lines.filter((text, index) => text.trim() || !isOurs(lines[index + 1])).toReversed()) {
    isAbove ||= line.trim() === INHERITED_DOCUMENT;
    if (isOurs(line)) part = own;
    // A comment belongs to the line below it.
    else if (!line.startsWith('#'))
      part = line.trim().endsWith(INHERITED_DOCUMENT) && !isAbove ? inherited : own;
    if (!isOurs(line)) part.push(line);
  }
  while (own[0]?.trim() === '') own.shift();
  const above = own.length > 0 ? [...own.reverse(), ''] : [];
  const changed = [...above, HEADER, ...rules, ...inherited.reverse(), ''];
  const withoutBlanks = (all: string[]) => all.flatMap((line) => line.trim() || []).join('\n');
  // What a colleague appends in a terminal would join a last line without an end.
  if (text.endsWith('\n') && withoutBlanks(changed) === withoutBlanks(lines)) return text;
  return changed.join(text.includes('\r\n') ? '\r\n' : '\n');
}

export function withLines(text: string, lines: string[]): string {
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
  const separator = text === '' || text.endsWith('\n') ? '' : lineEnd;
  return `${text}${separator}${lines.join(lineEnd)}${lineEnd}`;
}

/** Further lines go above our own block, whose rules an exception would undo; those about inherited documents go below. */
export function withIgnoreLines(text: string, lines: string[]): string {
  const added = withLines(text, lines);
  return text.includes(RULES[0] ?? '') ? withPelmorRules(added) : added;
}

/** A text is saved through such a file beside it, which holds the same secrets. */
export const TEMPORARY_FILES = '.pelmor-*.tmp';

/** For a clone's own list, which holds on every branch and is nobody else's. */
export function withMachineRules(text: string): string {
  const lines = new Set(text.split(/\r?\n/));
  const rules = [...RULES.filter((rule) => rule.includes('/.pelmor/')), TEMPORARY_FILES];
  return rules.every((rule) => lines.has(rule)) ? text : withIgnoreLines(text, [HEADER, ...rules]);
}

/** One character for each byte, as git reads it: the user's lines keep their bytes, whatever their encoding. */
async function readGitignore(path: string): Promise<string | null> {
  const text = (await readIfThere(path))?.toString('latin1') ?? null;
  if (text && /^(\xfe\xff|\xff\xfe)/.test(text))
    throw new Error(`${path} is UTF-16 text, which git can't read.`);
  return text;
}

export const changeGitignore = (
  folder: string,
  change: (text: string | null) => string | null,
  name = '.gitignore',
): Promise<boolean> =>
  changeFile(join(folder, name), change, { project: folder, read: readGitignore, encoding: 'latin1' });
