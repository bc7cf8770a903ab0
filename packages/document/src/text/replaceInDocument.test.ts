/*
 * Each case turns a word's matches into edits, runs them through `replaceInDocument` and mostly
 * reads the result back with `parsePelmBlocks`, so that a value may be respelled as long as it
 * says the same.
 */
import { expect, test } from 'vitest';
import { parsePelmBlocks } from '../blocks/parsePelmBlocks';
import { replaceInDocument } from './replaceInDocument';

const block = (yaml: string) => `\`\`\`pelm\n---\n${yaml}\n---\n\`\`\`\n`;
/**
 * `content` goes in raw, so a value of several lines must bring its own indent.
 */
const prose = (content: string) => block(`type: paragraph\nattrs:\n  uid: ticket-1\ncontent: ${content}`);

/**
 * A space in `word` matches any whitespace, so `the middle` is found across a line break. Matches
 * come in ascending order, which the single pass over the edits relies on.
 */
function replace(text: string, word: string, replacement: string) {
  const pattern = new RegExp(word.replaceAll(' ', '\\s+'), 'g');
  return replaceInDocument(
    text,
    [...text.matchAll(pattern)].map((match) => ({
      start: match.index,
      end: match.index + match[0].length,
      text: replacement,
    })),
  );
}

test.each([
  // A comment would take the rest, and a colon would break the block.
  ['Waits for ticket before', 'ticket', 'ticket #42', 'Waits for ticket #42 before'],
  ['Read one thing here', 'one thing', 'one thing: all orders', 'Read one thing: all orders here'],
  ['word one', 'word', '- "', '- " one'],
  ['word one', 'word ', '', 'one'],
  ['"a \\"word\\" b"', 'word', 'x"y', 'a "x"y" b'],
  ['Ends in the\n  middle of it', 'the middle', 'an end', 'Ends in an end of it'],
  ['|-\n  a word\n  b', 'word', 'x\n---\n```', 'a x\n---\n```\nb'],
  ['a word\r\n  b', 'word b', 'c', 'a c'],
])('in the text %j, %j becomes %j', (written, word, replacement, expected) => {
  // Line breaks must all be alike: one bare `\n` would turn off the CRLF handling.
  const text = `# Title\n\n${prose('Before')}\n${prose(written)}`.replace(
    /\r?\n/g,
    written.includes('\r') ? '\r\n' : '\n',
  );
  const { text: changed, isReplaced } = replace(text, word, replacement);
  const read = (document: string) => parsePelmBlocks(document).map(({ content }) => content);
  expect(read(changed)).toEqual(['Before', expected]);
  // Earlier matches may be refused: `ticket` also hits both `uid` values, giving false, false,
  // true.
  expect(isReplaced.at(-1)).toBe(true);
  expect(changed.startsWith(text.slice(0, text.indexOf('Before')))).toBe(true);
});

test('what the format is made of stays, and a value keeps its kind', () => {
  const text = `The type\n\n${block('type: request\nattrs:\n  uid: type\n  count: 200 # type\n  note: type')}`;
  const { text: changed, isReplaced } = replace(text, 'type', 'kind');
  expect(changed).toBe(text.replace('The type', 'The kind').replace('note: type', 'note: kind'));
  // In order: the prose, the key `type`, the `uid`, the YAML comment and the note.
  expect(isReplaced).toEqual([true, false, false, false, true]);
  expect(parsePelmBlocks(replace(text, '200', '201').text)[0]?.attrs?.count).toBe(201);
});

// In the first case the new fence swallows the block, so the count of blocks falls from one to
// zero.
test.each([
  ['a fence in the prose', `word\n\n${prose('a')}`, 'word', '```'],
  ['a torn block', `<<<<<<< ours\n${prose('word')}=======\n${prose('b')}>>>>>>> theirs\n`, 'word', 'x'],
  ['an unreadable block', block('type: [word'), 'word', 'x'],
])('a document is left alone for %s', (_, text, word, replacement) => {
  expect(() => replace(text, word, replacement)).toThrow(/\.$/);
});
