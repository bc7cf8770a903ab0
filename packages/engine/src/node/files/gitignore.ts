import { join } from 'node:path';
import { changeFile } from './changeFile';
import { readIfThere } from './readFileBytes';

const HEADER = '# Pelmor';
/** In this order: git takes the last rule that fits, so the exceptions must follow what they except. */
const RULES = [
  '**/.pelmor/*',
  '!**/.pelmor/env-public.yaml',
  '!**/.pelmor/env-*-public.yaml',
  '.pelmor-inherited.pelm',
];
const EARLIER_FORMS = ['.pelmor/', '.pelmor/*', '!.pelmor/env-public.yaml', '!.pelmor/env-*-public.yaml'];
const OURS = new Set([HEADER, ...RULES, ...EARLIER_FORMS]);

/** The user's rules as they are, then ours as one block, but for those that the user has taken back with "!". */
export function withPelmorRules(text: string): string {
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
  const lines = text.split(/\r?\n/);
  const trimmed = lines.map((line) => line.trim());
  const block = [HEADER, ...RULES.filter((rule) => !trimmed.includes(`!${rule}`))];
  const start = trimmed.lastIndexOf(HEADER);
  const after = trimmed.slice(start).filter(Boolean);
  const hasBlock = start >= 0 && after.join('\n') === block.join('\n');
  if (hasBlock && !trimmed.slice(0, start).some((line) => OURS.has(line))) return text;

  const own = lines.filter((_, index) => !OURS.has(trimmed[index] ?? ''));
  while (own.length > 0 && !own.at(-1)?.trim()) own.pop();
  return [...own, ...(own.length > 0 ? [''] : []), ...block, ''].join(lineEnd);
}

export function withLines(text: string, lines: string[]): string {
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
  const separator = text === '' || text.endsWith('\n') ? '' : lineEnd;
  return `${text}${separator}${lines.join(lineEnd)}${lineEnd}`;
}

/** Further lines go before our own block, which must stay the last. */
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
