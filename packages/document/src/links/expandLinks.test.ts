/*
 * Expands links against real markdown files in a temporary folder, through the block-list
 * functions as well as the document functions. Each test gets its folder, reader and problem list
 * from `project`, builds links with the small factories and checks both the blocks that come back
 * and the problems reported on the way. The problem list is never emptied during a test, so a
 * later check also sees what earlier calls reported.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { BlockNode, PelmBlock } from '@pelmor/contract';
import { expect, onTestFinished, test } from 'vitest';
import {
  coreSchema,
  describeBrokenBlock,
  documentJsonToMarkdown,
  expandLinkedBlockNodes,
  expandLinkedBlocksInDoc,
  expandLinkedFileNodes,
  expandLinkedFilesInDoc,
  type LinkProblem,
  LinkProgress,
  linkedBlockKey,
  parsePelmBlocks,
} from '../index';
import { createProjectFileReader } from '../node';

const separator = (uid: string) => ({ type: 'request-separator', attrs: { uid, label: uid } });
/**
 * The body repeats the uid, so a block planted in the cache can be told from one read from a file.
 */
const code = (uid: string) => ({ type: 'codeBlock', attrs: { uid, language: 'js', body: `body of ${uid}` } });
/**
 * A null `sectionUid` links to the whole file.
 */
const linkedFile = (originalFile: string, sectionUid: string | null = null) => ({
  type: 'linkedFile',
  attrs: { originalFile, sectionUid },
});
const linkedBlock = (originalFile: string, blockUid: string) => ({
  type: 'linkedBlock',
  attrs: { originalFile, blockUid },
});

/**
 * Writes each block list as markdown to its path in a new project. The project lies one level
 * below the temporary folder, so a test can put files beside it and they are still deleted when
 * the test ends. Besides the root only `api` is created; a path in another folder would make
 * `writeFile` fail.
 */
async function project(files: Record<string, BlockNode[]>) {
  const parent = await mkdtemp(join(tmpdir(), 'pelmor-links-'));
  onTestFinished(() => rm(parent, { recursive: true, force: true }));
  const root = join(parent, 'project');
  await mkdir(join(root, 'api'), { recursive: true });
  for (const [path, content] of Object.entries(files)) {
    await writeFile(join(root, path), documentJsonToMarkdown({ type: 'doc', content }));
  }
  const problems: LinkProblem[] = [];
  const onProblem = (problem: LinkProblem) => problems.push(problem);
  return { root, problems, onProblem, reader: createProjectFileReader(root) };
}

/**
 * Shortens each top-level block to its uid, or its type without one, and its source file: `one
 * a.pelm` when imported, plain `own` for a block of the list itself.
 */
const seen = (blocks: readonly PelmBlock[]) =>
  blocks.map(({ type, attrs }) => `${attrs?.uid ?? type} ${attrs?.importedFrom ?? ''}`.trim());

test('linked files bring their blocks, whole or one section, and cycles end', async () => {
  // The two files link to each other. The whole of `a.pelm` brings `one`, `s2` and `two`, then
  // `three` from `api/b.pelm`, then `two` again through section `s2`, whose link back to
  // `api/b.pelm` ends the cycle. Just the separator at the very beginning, `s1`, is dropped.
  const { reader, problems, onProblem } = await project({
    'a.pelm': [separator('s1'), code('one'), separator('s2'), code('two'), linkedFile('/api/b.pelm')],
    'api/b.pelm': [code('three'), linkedFile('a.pelm', 's2')],
  });
  const links = [linkedFile('./a.pelm'), linkedFile('a.pelm', 's1'), linkedFile('a.pelm', 'gone')];
  const expanded = await expandLinkedFileNodes([...links, code('own')], reader, { onProblem });
  expect(seen(expanded)).toEqual([
    'one a.pelm',
    's2 a.pelm',
    'two a.pelm',
    'three api/b.pelm',
    'two a.pelm',
    'one a.pelm',
    'own',
  ]);
  // The link that closes the cycle names no section, hence the undefined uid. A section that isn't
  // found leaves no block in the list, only this problem.
  expect(problems.map(({ uid, message }) => [uid, message])).toEqual([
    [undefined, 'The link to "api/b.pelm" leads back to itself'],
    ['gone', expect.stringContaining('Section "gone" not found in linked file "a.pelm"')],
  ]);
  const document = await expandLinkedFilesInDoc(
    { type: 'doc', content: [links[1] as BlockNode] },
    { reader, schema: coreSchema },
  );
  expect(seen(document.content as PelmBlock[])).toEqual(['one a.pelm']);
});

test('linked blocks are found by file and uid, and read again when asked', async () => {
  const { root, reader, problems, onProblem } = await project({
    'a.pelm': [code('x'), linkedBlock('b.pelm', 'x')],
    'b.pelm': [{ type: 'blockquote', attrs: { uid: 'q' }, content: [linkedBlock('a.pelm', 'x')] }, code('x')],
  });
  const document = {
    type: 'doc' as const,
    content: [linkedBlock('b.pelm', 'q'), linkedBlock('/b.pelm', 'x')],
  };
  // `a.pelm` really holds an `x` with another body, so finding this text in the result shows that
  // the cache won over the file.
  const cache = new Map([[linkedBlockKey('a.pelm', 'x'), code('of the cache') as BlockNode]]);
  const options = { reader, schema: coreSchema, cache, onProblem };
  const cached = await expandLinkedBlocksInDoc(document, options);
  expect(JSON.stringify(cached)).toContain('of the cache');
  expect(seen(cached.content as PelmBlock[])).toEqual(['q b.pelm', 'x b.pelm']);

  await writeFile(join(root, 'a.pelm'), documentJsonToMarkdown({ type: 'doc', content: [code('x')] }));
  // `forceRefresh` hides the cached entries but still stores what is read. The nested block now
  // comes from `a.pelm`, yet its `importedFrom` is `b.pelm`, the file that the document's own link
  // names.
  const fresh = await expandLinkedBlocksInDoc(document, { ...options, forceRefresh: true });
  expect(fresh.content[0]?.content).toEqual([
    { type: 'codeBlock', attrs: { ...code('x').attrs, importedFrom: 'b.pelm' } },
  ]);
  expect(problems).toEqual([]);

  // A linked block that can't be found stays in the list as it was, whether the file lacks the
  // block or the file itself is absent.
  const broken = [linkedBlock('b.pelm', 'gone'), linkedBlock('none.pelm', 'x')];
  expect(await expandLinkedBlockNodes(broken, reader, { onProblem })).toEqual(broken);
  expect(problems.map(({ originalFile }) => originalFile)).toEqual(['b.pelm', 'none.pelm']);
});

test('many links to a long document bring no more than the memory holds, also one after the other', async () => {
  const { reader, problems, onProblem } = await project({ 'a.pelm': Array(2000).fill(code('x')) });
  // Each call builds a new expander, so the calls share one `LinkProgress`. At 2,000 blocks a
  // link, 500 links reach 1,000,000; the other 100 bring nothing and report one problem each.
  const options = { onProblem, progress: new LinkProgress() };
  let brought = 0;
  for (let link = 0; link < 600; link++)
    brought += (await expandLinkedFileNodes([linkedFile('a.pelm')], reader, options)).length;
  expect(brought).toBe(1_000_000);
  expect(problems).toHaveLength(100);
  expect(problems[0]?.message).toBe('Too many links lead to "a.pelm"');
});

test.each([
  ['broken YAML', '```pelm\n---\ntype: "x\n---\n```\n'],
  ['a merge conflict', '<<<<<<< ours\na\n=======\nb\n>>>>>>> theirs\n'],
])('%s in a linked file is told to the links that would have taken it', async (_, broken) => {
  const { root, reader, problems, onProblem } = await project({});
  const whole = documentJsonToMarkdown({
    type: 'doc',
    content: [separator('s1'), code('one'), separator('s2')],
  });
  await writeFile(join(root, 'a.pelm'), `${whole}\n${broken}`);
  // Holds with or without a line break at the end of `whole`: with n breaks in it the split gives
  // n + 1 parts, and the break added after it puts the broken block in line n + 2.
  const reason = `The block in line ${whole.split('\n').length + 1} can't be read`;
  const links = [linkedFile('a.pelm', 's1'), linkedFile('a.pelm', 's2'), linkedFile('a.pelm')];

  const brought = await Promise.all(
    links.map((link) => expandLinkedFileNodes([link], reader, { onProblem })),
  );
  const told = expect.stringContaining(`a.pelm: ${reason}`);
  // Section `s1` ends at the separator `s2`, before the broken block, so its link is unaffected.
  // Section `s2` runs to the end of the file and holds nothing but that block.
  expect(brought.map(describeBrokenBlock)).toEqual([undefined, told, told]);

  await expandLinkedFilesInDoc({ type: 'doc', content: links }, { reader, schema: coreSchema, onProblem });
  await expandLinkedBlockNodes([linkedBlock('a.pelm', 'x')], reader, { onProblem });
  // The file links were expanded twice, as blocks and in a document, yet `s2` and the whole file
  // stand here once each.
  expect(problems.map(({ uid, message }) => [uid, message])).toEqual([
    ['s2', told],
    [undefined, told],
    ['x', expect.stringContaining(reason)],
  ]);
});

test('nothing outside the project is read', async () => {
  const { root, reader, problems, onProblem } = await project({ 'a.pelm': [code('x')] });
  const secret = documentJsonToMarkdown({ type: 'doc', content: [code('secret')] });
  await writeFile(join(root, '../secret.pelm'), secret);
  // The text of `way-out/secret.pelm` passes `normalizeProjectPath`, so it has to be refused for
  // where the symbolic link leads.
  await symlink(join(root, '..'), join(root, 'way-out'));
  // The second path takes back `api` and has nothing left for its other `..`; backslashes count as
  // slashes, and a drive letter is refused.
  const paths = [
    '../secret.pelm',
    'api/../../secret.pelm',
    '..\\secret.pelm',
    'way-out/secret.pelm',
    'C:\\x.pelm',
  ];
  // Passing `linkedFile` straight to `map` would make the index its `sectionUid`.
  expect(
    await expandLinkedFileNodes(
      paths.map((path) => linkedFile(path)),
      reader,
      { onProblem },
    ),
  ).toEqual([]);
  expect(problems).toHaveLength(paths.length);
  expect(await reader.readFile('../secret.pelm')).toBeNull();
  // A leading slash means the project root, so this path stays readable.
  expect(parsePelmBlocks((await reader.readFile('/a.pelm')) ?? '')).toHaveLength(1);
});
