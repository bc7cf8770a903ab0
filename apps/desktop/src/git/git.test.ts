import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync } from 'node:fs';
import { appendFile, mkdir, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';
import { TestRepository } from '../testing/TestRepository';
import { parseStatus } from './readStatus';
import { clearGitRepoListCache, listGitReposCached } from './repositories';

const RULES = [
  '**/.pelmor/*',
  '!**/.pelmor/env-public.yaml',
  '!**/.pelmor/env-*-public.yaml',
  '.pelmor-inherited.pelm',
];
const BLOCK = `# Pelmor\n${RULES.join('\n')}\n`;
const CONFLICT = `${BLOCK}<<<<<<< HEAD
!/api/.pelmor-inherited.pelm
=======
!/web/.pelmor-inherited.pelm
>>>>>>> main
`;

let core: TestCore;
let project: string;
const at = (path: string) => join(project, path);
const git = (...args: string[]) =>
  execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...args], { cwd: project }).toString();

beforeAll(async () => {
  core = await startTestCore();
  project = join(core.folder, 'shop');
  for (const folder of ['api/.git', 'web/deep/x/.git', 'node_modules/a/.git', '.pelmor']) {
    await mkdir(at(folder), { recursive: true });
  }
  await core.bridge.state.setActiveProject(project);
});
afterAll(() => core.close());

test.each([
  ['nothing', '', BLOCK],
  ['rules of the user', 'dist\n', `dist\n\n${BLOCK}`],
  ['the rules as they are', `dist\n\n${BLOCK}`, `dist\n\n${BLOCK}`],
  ['earlier forms', 'dist\n.pelmor/\n.pelmor/*\n!.pelmor/env-public.yaml\nlogs\n', `dist\nlogs\n\n${BLOCK}`],
  ['a rule that hides what is shared', `${BLOCK}.pelmor/\n`, BLOCK],
  ['a file of Windows', 'dist\r\n', `dist\r\n\r\n${BLOCK.replaceAll('\n', '\r\n')}`],
  [
    'inherited documents that a team shares, and private data that nobody may',
    '# Ours\n!/.pelmor-inherited.pelm\n!**/.pelmor/*\nold/.pelmor-inherited.pelm\n',
    `!**/.pelmor/*\n\n${BLOCK}# Ours\n!/.pelmor-inherited.pelm\nold/.pelmor-inherited.pelm\n`,
  ],
  ['rules below', `dist\n\n${BLOCK}*.a\n!.pelmor/b\n`, `dist\n*.a\n!.pelmor/b\n\n${BLOCK}`],
  ['a shared one below', `${BLOCK}\n!.pelmor-inherited.pelm\n`, `${BLOCK}\n!.pelmor-inherited.pelm\n`],
  [
    'a rule that the user has taken back',
    '!.pelmor-inherited.pelm\n',
    `!.pelmor-inherited.pelm\n\n${BLOCK.replace('.pelmor-inherited.pelm\n', '')}`,
  ],
  [
    'an exception that our rule cancels, as colleagues may keep passwords there',
    `!.pelmor-inherited.pelm\n\n${BLOCK}`,
    `!.pelmor-inherited.pelm\n\n${BLOCK}`,
  ],
  [
    'a comment above',
    `#dist\n\n${BLOCK}!/.pelmor-inherited.pelm\n`,
    `#dist\n\n${BLOCK}!/.pelmor-inherited.pelm\n`,
  ],
  ['no last line end', `${BLOCK}!/.pelmor-inherited.pelm`, `${BLOCK}!/.pelmor-inherited.pelm\n`],
  ['a conflict over what is shared', CONFLICT, CONFLICT],
])('nothing weakens the rules for private data: %s', async (_name, before, after) => {
  const { withPelmorRules } = await import('@pelmor/engine/node');
  expect(withPelmorRules(before)).toBe(after);
});

test('a project keeps private files out of git, and shares the public ones and what the user has added', async () => {
  execFileSync('git', ['init', '-q', '-b', 'main'], { cwd: project });
  for (const name of ['env-private.yaml', 'env-public.yaml', 'env-staging-public.yaml']) {
    await writeFile(at(`.pelmor/${name}`), 'a: 1\n');
  }
  await writeFile(at('.pelmor-inherited.pelm'), '');
  git('add', '-f', '.pelmor', '.pelmor-inherited.pelm');
  await core.bridge.git.initialize();
  expect(git('ls-files').trim().split('\n')).toEqual([
    '.pelmor-inherited.pelm',
    '.pelmor/env-public.yaml',
    '.pelmor/env-staging-public.yaml',
  ]);
  expect(await readFile(at('.pelmor/env-private.yaml'), 'utf8')).toBe('a: 1\n');
  const rules = await readFile(at('.gitignore'), 'utf8');
  await writeFile(at('.gitignore'), rules.replace('!', '!.pelmor/*\n!'));
  git('add', '.pelmor');
  await core.bridge.git.initialize();
  expect(git('ls-files', '--others', '--exclude-standard', '.pelmor')).toBe('');

  // The line that shares a document follows it.
  await mkdir(at('orders'));
  await mkdir(at('orders2'));
  await writeFile(at('orders2/.pelmor-inherited.pelm'), '');
  await mkdir(at('old/shops'), { recursive: true });
  await appendFile(
    at('.gitignore'),
    ['!orders/', '!/orders2/', '!'].map((place) => `${place}.pelmor-inherited.pelm\n`).join(''),
  );
  await core.bridge.state.renameFile(at('orders'), 'sales [1]');
  await core.bridge.files.move([at('sales [1]')], at('old/shops'));
  await core.bridge.files.move([at('old/shops')], project);
  await core.bridge.files.move([at('orders2/.pelmor-inherited.pelm')], at('old'));
  await core.bridge.files.move([at('.pelmor-inherited.pelm')], at('orders2'));
  expect((await readFile(at('.gitignore'), 'utf8')).split('\n').slice(-4)).toEqual([
    '!/shops/sales \\[1]/.pelmor-inherited.pelm',
    '!/old/.pelmor-inherited.pelm',
    '!.pelmor-inherited.pelm',
    '',
  ]);

  // What can't be read may hold the user's rules: it is never taken for empty.
  await rm(at('.gitignore'));
  await mkdir(at('.gitignore'));
  await core.bridge.git.initialize();
  await core.bridge.git.updateGitignore(['x'], project);
  await rm(at('.gitignore'), { recursive: true });
  await writeFile(at('.gitignore'), '/x');
  await core.bridge.git.updateGitignore(['x', 'y'], project);
  // The project's watcher may have added our own rules by now.
  expect(await readFile(at('.gitignore'), 'utf8')).toMatch(/^\/x\n+y\n/);

  // Put in place in one step: the watcher would add our rules to a file that is still empty.
  const replace = () => rename(at('new'), at('.gitignore'));
  // Our rules in a start-up file of the user's shell would run programs of the project.
  const outside = join(core.folder, '.profile');
  await writeFile(outside, 'echo\n');
  await symlink('../.profile', at('new'));
  await replace();
  await core.bridge.git.initialize();
  await core.bridge.git.updateGitignore(['z'], project);
  expect(await readFile(outside, 'utf8')).toBe('echo\n');
  await rm(at('.gitignore'), { force: true });
});

test.each(['', 'api/'])(
  'a document that git has stays shared when its folder %s… is moved',
  async (place) => {
    const { withPelmorRules } = await import('@pelmor/engine/node');
    const repository = TestRepository.create(join(core.folder, `team-${place.length}`));
    repository.commit('first', {
      [`${place}orders/.pelmor-inherited.pelm`]: 'shared\n',
      [`${place}users/.pelmor-inherited.pelm`]: 'shared by a line\n',
    });
    repository.write({
      [`${place}.gitignore`]: withPelmorRules('!/users/.pelmor-inherited.pelm\n'),
      [`${place}orders/own/.pelmor-inherited.pelm`]: 'private\n',
      [`${place}sales [1]/a`]: '',
    });
    repository.git('add', '-f', '.');
    const folder = join(repository.folder, place);
    await core.bridge.files.move([join(folder, 'orders'), join(folder, 'users')], join(folder, 'sales [1]'));
    expect(repository.read(`${place}.gitignore`).match(/^!.*(orders|users).*$/gm)).toHaveLength(2);
    repository.git('add', '-A');
    expect(repository.git('ls-files').split('\n')).toEqual([
      `${place}.gitignore`,
      `${place}sales [1]/a`,
      `${place}sales [1]/orders/.pelmor-inherited.pelm`,
      `${place}sales [1]/users/.pelmor-inherited.pelm`,
    ]);
  },
);

test('repositories inside the project are found and one of them is chosen', async () => {
  const list = await core.bridge.git.listRepos(true);
  expect(list.repos.map(({ relativePath }) => relativePath)).toEqual(['', 'api', 'web/deep/x']);
  expect(list.selected).toBe(project);
  await core.bridge.git.selectRepo(at('api'));
  expect(await core.bridge.git.listRepos()).toMatchObject({ selected: at('api') });
  await expect(core.bridge.git.selectRepo(core.folder)).rejects.toThrow(
    'is not a git repository in this project',
  );

  // A stored choice that is gone gives way; one that a request names must exist.
  await rm(at('api'), { recursive: true });
  expect(await core.bridge.git.getRepoRoot()).toBe(project);
  await expect(core.bridge.git.getFileAtBranch('HEAD', 'a', at('api'))).rejects.toThrow(
    'is not a git repository',
  );
});

test('a repository that is made during a scan is in the next list', async () => {
  const folder = join(core.folder, 'late');
  await mkdir(folder);
  const before = listGitReposCached(folder);
  mkdirSync(join(folder, '.git'));
  clearGitRepoListCache(folder);
  expect(await listGitReposCached(folder)).toEqual([folder]);
  await before;
  expect(await listGitReposCached(folder)).toEqual([folder]);
});

test('a file at a ref is told by its kind, and an option is no ref', async () => {
  await core.bridge.git.selectRepo(project);
  await writeFile(at('logo.PNG'), Buffer.from([137, 80, 78, 71, 0]));
  await writeFile(at('data.bin'), Buffer.from([1, 0, 2]));
  git('add', '.');
  git('commit', '-qm', 'first');
  expect(await core.bridge.git.getFileBlob('HEAD', 'logo.PNG')).toEqual({
    exists: true,
    size: 5,
    binary: true,
    category: 'image',
    label: 'PNG image',
    dataUrl: 'data:image/png;base64,iVBORwA=',
  });
  expect(await core.bridge.git.getFileBlob(null, 'data.bin')).toMatchObject({ label: 'BIN binary file' });
  expect(await core.bridge.git.getFileBlob(null, '../../etc/passwd')).toMatchObject({ exists: false });
  expect(await core.bridge.git.getFileBlob('--batch', 'logo.PNG')).toMatchObject({ exists: false });
  await expect(core.bridge.git.getFileAtBranch('--output=x', 'a')).rejects.toThrow(
    'no name that git can take',
  );
});

test('opening a project starts no program that its repository names', async () => {
  const foreign = join(core.folder, 'foreign');
  const run = (...args: string[]) => execFileSync('git', args, { cwd: foreign });
  await mkdir(join(foreign, '.pelmor'), { recursive: true });
  await writeFile(join(foreign, '.pelmor/env-private.yaml'), 'a: 1\n');
  run('init', '-q');
  run('add', '.');
  const started = join(core.folder, 'started');
  await writeFile(join(foreign, '.git/hooks/post-index-change'), `#!/bin/sh\ntouch '${started}'\n`, {
    mode: 0o755,
  });
  run('config', 'core.fsmonitor', `touch '${started}'`);
  const partial = join(foreign, '../partial');
  execFileSync('git', ['init', '-q', '-b', 'main', partial]);
  await writeFile(join(partial, '.git/refs/heads/main'), `${'1'.repeat(40)}\n`);
  await appendFile(
    join(partial, '.git/config'),
    `[extensions]\n\tpartialClone = origin\n[remote "origin"]\n\tpromisor = true\n\turl = .\n\tuploadpack = touch '${started}'\n`,
  );

  await core.bridge.state.setActiveProject(foreign);
  const tree = await core.bridge.files.tree(foreign);
  await core.bridge.files.createInheritedConfig(foreign);
  expect(tree?.children?.map(({ name }) => name)).toEqual(['.git', '.pelmor']);
  expect(run('-c', 'core.fsmonitor=false', 'ls-files').toString()).toBe('');
  await core.bridge.state.setActiveProject(partial);
  await core.bridge.files.tree(partial);
  expect(existsSync(started)).toBe(false);
  await core.bridge.state.setActiveProject(project);
});

test('a branch is listed once, wherever it lies, and a folder inside a repository is none', async () => {
  const remote = join(core.folder, 'remote.git');
  git('init', '-q', '--bare', remote);
  git('remote', 'add', 'origin', remote);
  git('branch', 'feature/x');
  git('push', '-q', 'origin', 'main', 'feature/x', 'main:only-there');
  git('remote', 'set-head', 'origin', 'main');
  git('checkout', '-q', 'feature/x');
  expect(await core.bridge.git.getBranches()).toEqual({
    activeBranch: 'feature/x',
    branches: ['feature/x', 'main', 'only-there'],
  });

  await mkdir(at('inner'));
  await core.bridge.state.setActiveProject(at('inner'));
  expect(await core.bridge.git.getRepoRoot()).toBeNull();
  expect(await core.bridge.git.getBranches()).toBeNull();
  // With a damaged folder of its own, git would take the repository around it.
  await mkdir(at('inner/.git'));
  expect(await core.bridge.git.getRepoRoot()).toBeNull();
  await core.bridge.state.setActiveProject(project);
});

test('marks of a slow repository come after the tree', async () => {
  const slow = join(core.folder, 'slow');
  await mkdir(slow);
  const inherited = process.env.PATH;
  const script = `#!/bin/sh\ncase "$*" in *status*) sleep 0.6; esac\nPATH='${inherited}' exec git "$@"\n`;
  await writeFile(join(slow, 'git'), script, { mode: 0o755 });
  execFileSync('git', ['init', '-q'], { cwd: slow });
  const marks = async () => (await core.bridge.files.tree(slow))?.children?.map((file) => file.git?.index);
  try {
    process.env.PATH = `${slow}:${inherited}`;
    expect(await marks()).toEqual([undefined, undefined]);
    await core.next('files:tree:changed');
    await expect.poll(marks, { timeout: 5000 }).toEqual([undefined, '??']);
  } finally {
    process.env.PATH = inherited;
  }
});

test('the status of git is read with its renames, conflicts and branch', () => {
  const output = [
    '## main...origin/main [ahead 2, behind 1]',
    'R  new name',
    'old name',
    'UU a',
    '?? b c',
    ' M d',
    '',
  ];
  expect(parseStatus(output.join('\0'))).toEqual({
    files: [
      { path: 'new name', index: 'R', working_dir: ' ', from: 'old name' },
      { path: 'a', index: 'U', working_dir: 'U' },
      { path: 'b c', index: '??', working_dir: '??' },
      { path: 'd', index: ' ', working_dir: 'M' },
    ],
    conflicted: ['a'],
    current: 'main',
    tracking: 'origin/main',
    isUpstreamGone: false,
    ahead: 2,
    behind: 1,
  });
  expect(parseStatus('## No commits yet on main\0')).toMatchObject({ current: 'main', tracking: null });
});
