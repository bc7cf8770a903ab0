/*
 * Checks the recording of request results by comparing whole documents as strings and by parsing
 * the blocks back. Small builders make the fenced blocks, and a fixed time and uid make the output
 * predictable. The last test goes through the file layer instead, with a map in place of the disk.
 */
import { expect, test } from 'vitest';
import {
  documentJsonToMarkdown,
  parseMarkdown,
  parsePelmBlocks,
  recordResult,
  writeResultToFile,
} from '../index';

const fence = (yaml: string) => `\`\`\`pelm\n---\n${yaml}\n---\n\`\`\``;
const request = fence('type: request\nattrs:\n  uid: r');
const separator = fence('type: request-separator\nattrs:\n  uid: s');
const options = { now: new Date(0), uid: 'new' };
const result = { success: true, status: 200, durationMs: 5, body: 'ok' };
/**
 * Must match `buildResponseBlock` to the byte, including the order of attributes; `capturedAt` is
 * `new Date(0)` in ISO form.
 */
const record = fence(
  'type: response\nattrs:\n  uid: new\n  requestUid: r\n  capturedAt: 1970-01-01T00:00:00.000Z\n  success: true\n  status: 200\n  durationMs: 5\n  body: ok',
);

test('a record follows its request, replaces the earlier one, and leaves every other byte', () => {
  const before = `# Mine  \n\n\n${request}`;
  // This response also names `r` but stands behind the separator, where the search for an earlier
  // record ends, so it has to survive.
  const after = `\n\ttrailing  \n${separator}\n${fence('type: response\nattrs:\n  requestUid: r')}\n\n\n`;
  const recorded = `${before}\n\n## Response recorded\n\n${record}${after}`;
  expect(recordResult(before + after, 'r', result, options)).toBe(recorded);
  expect(recordResult(recorded, 'r', result, options)).toBe(recorded);

  // The line end is taken from the request's own block, so the inserted lines must come out with
  // `\r\n` too.
  const windows = (text: string) => text.replaceAll('\n', '\r\n');
  expect(recordResult(windows(before + after), 'r', result, options)).toBe(windows(recorded));
});

test('a document that was saved in the editor keeps one heading', () => {
  const recorded = recordResult(request, 'r', result, options) ?? '';
  const edited = parseMarkdown(recorded);
  // With a uid the heading can be saved as a block, which `findHeading` knows by its type and its
  // content without the `## `.
  for (const [index, node] of edited.content.entries()) {
    if (node.type === 'heading') node.attrs = { ...node.attrs, uid: `h${index}` };
  }
  const saved = documentJsonToMarkdown(edited);
  const again = recordResult(saved, 'r', { ...result, status: 404 }, options) ?? '';
  expect(again.match(/Response recorded/g)).toHaveLength(1);
  expect(parsePelmBlocks(again).filter(({ type }) => type === 'response')).toHaveLength(1);
});

test('long bodies are cut, bodies with fences are safe, credentials are masked', async () => {
  const files = new Map([['a.pelm', request]]);
  const tools = {
    readFile: async (path: string) => files.get(path) ?? '',
    writeFile: async (path: string, text: string) => files.set(path, text),
    maskCredentialHeaders: <Result>(value: Result) => ({
      ...value,
      requestHeaders: { authorization: '•••' },
    }),
  };
  // Each call records into the same file and replaces the last record, so the response stays at
  // index 1, after the request.
  const recordedAttributes = async (body: string) => {
    const sent = { ...result, body, requestHeaders: { authorization: 'Bearer secret' } };
    await writeResultToFile('a.pelm', 'r', sent, tools);
    return parsePelmBlocks(files.get('a.pelm') ?? '')[1]?.attrs;
  };
  // Exactly 20,000 characters, the longest body kept whole: 16 of fence lines, then 19,984 of `x`.
  // One more `y` is cut off and sets `truncated`.
  const body = '```\n---\n```pelm\n'.padEnd(20_000, 'x');
  expect(await recordedAttributes(body)).toMatchObject({ body, requestHeaders: { authorization: '•••' } });
  expect((await recordedAttributes(body))?.truncated).toBeUndefined();
  expect(await recordedAttributes(`${body}y`)).toMatchObject({ body, truncated: true });
  await expect(writeResultToFile('a.pelm', 'gone', result, tools)).rejects.toThrow(
    'No block with uid "gone" found in a.pelm',
  );
});
