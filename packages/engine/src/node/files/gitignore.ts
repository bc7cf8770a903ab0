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

const isUsers = (line: string) => !OURS.has(line.trim());
const isForInherited = (line: string) => line.trim().endsWith(INHERITED_DOCUMENT);

/**
 * Ours as one block, and the user's rules where they are. But git takes the last rule that fits: a "!" below ours may share
 * inherited documents only, and once one is shared, all that the user says of these stands below.
 */
export function withPelmorRules(text: string): string {
  // In a merge conflict, each line belongs to its side. Until it is resolved, the clone's own list holds.
  if (/^<{7} /m.test(text)) return text;
  const lines = text
    .split(/\r?\n/)
    .filter((line, index, all) => line.trim() || all[index + 1]?.trim() !== HEADER);
  const exceptions = (part: string[]) => part.filter((line) => line.startsWith('!') && isUsers(line));
  const isShared = exceptions(lines).some(isForInherited);
  const start = lines.findLastIndex((line) => line.trim() === HEADER);
  let mayStay = start >= 0 && exceptions(lines.slice(start)).every(isForInherited);
  const [above, below]: [string[], string[]] = [[], []];
  let part = above;
  for (const line of lines.toReversed()) {
    if (line.trim() === HEADER) [mayStay, part] = [false, above];
    if (!isUsers(line)) continue;
    // A comment belongs to the line below it.
    if (!line.startsWith('#')) part = mayStay || (isShared && isForInherited(line)) ? below : above;
    part.push(line);
  }
  while (above[0]?.trim() === '') above.shift();
  while (below[0]?.trim() === '') below.shift();
  if (above.length > 0) above.unshift('');
  const changed = [...above.reverse(), HEADER, ...RULES, ...below.reverse(), ''];
  const withoutBlanks = (all: string[]) => all.flatMap((line) => line.trim() || []).join('\n');
  if (withoutBlanks(changed) === withoutBlanks(lines)) return text;
  return changed.join(text.includes('\r\n') ? '\r\n' : '\n');
}

export function withLines(text: string, lines: string[]): string {
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
  const separator = text === '' || text.endsWith('\n') ? '' : lineEnd;
  return `${text}${separator}${lines.join(lineEnd)}${lineEnd}`;
}

/** Further lines of ours go before the block. */
export function withIgnoreLines(text: string, lines: string[]): string {
  const start = text.search(/^# Pelmor\s*$/m);
  if (start < 0) return withLines(text, lines);
  return withPelmorRules(withLines(text.slice(0, start), [...lines, '']) + text.slice(start));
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
