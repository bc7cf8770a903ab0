import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { text as readAll } from 'node:stream/consumers';
import { MOST_BYTES_OF_TEXT } from '@pelmor/engine/node';
import type { SearchedFiles } from './searchedFiles';
import { type Edit, type Found, patternOf, type SearchQuery } from './searchPattern';

/** What isn't UTF-8 comes as base64. */
type Data = { text: string } | { bytes: string };

interface MatchMessage {
  path: Data;
  lines: Data;
  line_number: number;
  absolute_offset: number;
  submatches: { start: number; end: number; replacement?: Data }[];
}

export class RipgrepUnavailable extends Error {}

const bytesOf = (data: Data): Buffer =>
  'text' in data ? Buffer.from(data.text) : Buffer.from(data.bytes, 'base64');

interface Run {
  args: string[];
  cwd?: string;
  input?: string;
  signal?: AbortSignal;
}

/** Throws ripgrep's own error text after the matches that it did find. */
async function* runRipgrep(
  search: SearchQuery,
  { args, cwd, input, signal }: Run,
): AsyncGenerator<MatchMessage> {
  // The package throws where it has no binary for the platform.
  const { rgPath = '' } = await import('@vscode/ripgrep').catch(() => ({ rgPath: undefined }));
  const flags = [
    // The engine is chosen by the expression, since only the slower one knows "(?=…)" and "\1".
    ...['--no-config', '--json', '--text', '--crlf', '--engine=auto'],
    ...(search.matchCase ? [] : ['--ignore-case']),
    ...(search.matchWholeWord ? ['--word-regexp'] : []),
    ...(search.useMultiline ? ['--multiline'] : []),
    `--regexp=${patternOf(search)}`,
  ];
  if (!rgPath) throw new RipgrepUnavailable();
  const child = spawn(rgPath, [...flags, ...args], { cwd, windowsHide: true });
  await once(child, 'spawn').catch(() => {
    throw new RipgrepUnavailable();
  });
  const stop = () => child.kill();
  const ended = Promise.all([once(child, 'close'), readAll(child.stderr)]);
  try {
    if (signal?.aborted) return;
    signal?.addEventListener('abort', stop);
    child.stdin.on('error', () => {}).end(input);
    // Not `readline`, which also ends a line at the Unicode separators that the JSON may hold.
    let unfinished = '';
    for await (const chunk of child.stdout.setEncoding('utf8')) {
      const lines: string[] = chunk.split('\n');
      lines[0] = unfinished + lines[0];
      unfinished = lines.pop() ?? '';
      for (const line of lines) if (line.startsWith('{"type":"match"')) yield JSON.parse(line).data;
    }
    const [[status], errorText] = await ended;
    if (status !== 0 && status !== 1 && !signal?.aborted) {
      // What neither engine reads is explained by each, in boxes too wide for the panel. The first is clearer.
      const [explained = errorText] = /regex parse error:[^~]+/.exec(errorText) ?? [];
      throw new Error(explained.trim() || `rg exited with status ${status}`);
    }
  } finally {
    signal?.removeEventListener('abort', stop);
    stop();
  }
}

/** Turns byte offsets that only grow into places in the text. Each byte is read once, since a line may be megabytes. */
function placesIn(bytes: Buffer): (offset: number) => number {
  let [byte, index] = [0, 0];
  return (offset) => {
    index += bytes.toString('utf8', byte, offset).length;
    byte = offset;
    return index;
  };
}

function* foundIn({ lines, line_number, submatches }: MatchMessage): Generator<Found> {
  const bytes = bytesOf(lines);
  const text = bytes.toString();
  const placeOf = placesIn(bytes);
  for (const { start, end } of submatches) {
    const index = placeOf(start);
    yield { line: line_number, lines: text, index, length: placeOf(end) - index };
  }
}

export async function* searchWithRipgrep(
  search: SearchQuery,
  files: SearchedFiles,
  signal: AbortSignal,
): AsyncGenerator<[path: string, found: Found]> {
  const globs = files.globs.map((glob) => `--glob=${glob}`);
  // A file without line ends is held in memory whole, one for each processor.
  const limit = `--max-filesize=${MOST_BYTES_OF_TEXT}`;
  // With "./" before it, a folder named "-" isn't standard input.
  const args = ['--hidden', '--no-ignore', limit, ...globs, '--', `./${files.folder}`];
  for await (const message of runRipgrep(search, { args, cwd: files.project, signal })) {
    const path = join(files.project, bytesOf(message.path).toString());
    if (files.isWanted(path)) for (const found of foundIn(message)) yield [path, found];
  }
}

/** The matches in a text with their replacements: ripgrep itself says what is replaced, so it is what was listed. */
export async function editsByRipgrep(
  search: SearchQuery,
  text: string,
  replacement: string,
): Promise<Edit[]> {
  const template = replacement.replace(/\$(\d*)/g, (_, number: string) =>
    search.useRegex && number ? `\${${Number(number)}}` : `$$${number}`,
  );
  const placeOf = placesIn(Buffer.from(text));
  const edits: Edit[] = [];
  const args = ['--encoding=none', `--replace=${template}`, '--', '-'];
  for await (const { absolute_offset: offset, submatches } of runRipgrep(search, { args, input: text })) {
    for (const { start, end, replacement: replaced } of submatches) {
      if (!replaced) throw new Error('This version of ripgrep gives no replacements.');
      edits.push({
        start: placeOf(offset + start),
        end: placeOf(offset + end),
        text: bytesOf(replaced).toString(),
      });
    }
  }
  return edits;
}
