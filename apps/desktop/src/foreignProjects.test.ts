// Projects from strangers, or damaged ones: they open, what is wrong is named, and other files keep their bytes.
import { execFileSync } from 'node:child_process';
import { lstat, mkdir, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { Bridge } from '@pelmor/contract';
import { recordingServer } from '@pelmor/engine/node/testing/recordingServer';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { startTestCore, type TestCore } from './testing/startTestCore';

let core: TestCore;
let bridge: Bridge;
let project: string;
let count = 0;

beforeAll(async () => {
  core = await startTestCore();
  bridge = core.bridge;
});
afterAll(() => core.close());
beforeEach(async () => {
  // Each test gets a numbered folder with the project one level below it, so a name such as
  // "../out" still lands in a place that no other test uses.
  project = join(core.folder, String(count++), 'project');
  await mkdir(project, { recursive: true });
});

/**
 * A symbol can't be mistaken for the text of a file, which may be any string.
 */
const PIPE = Symbol('pipe');
type Entry = string | Buffer | { link: string } | typeof PIPE;
const at = (name: string) => join(project, name);
/**
 * Latin-1 turns each byte into one character, so comparing the text compares the bytes, whatever
 * the encoding of the file.
 */
const read = (name: string) => readFile(at(name), 'latin1');

/**
 * Creates the entries in the order they are given, then makes the folder the active project. A
 * name may begin with "../" to lie beside the project. The target of a link is resolved from the
 * folder that holds the link, not from the project.
 */
async function open(entries: Record<string, Entry>): Promise<void> {
  for (const [name, entry] of Object.entries(entries)) {
    await mkdir(dirname(at(name)), { recursive: true });
    // `symlink` and `mkfifo` fail on a name that is taken, and `writeFile` would write through an
    // old link. `force` only forgives a missing file: a folder in this place still throws.
    await rm(at(name), { force: true });
    if (entry === PIPE) execFileSync('mkfifo', [at(name)]);
    else if (typeof entry === 'object' && 'link' in entry) await symlink(entry.link, at(name));
    else await writeFile(at(name), entry);
  }
  await bridge.state.setActiveProject(project);
}

const ENVIRONMENT = 'dev: {variables: {host: a}}';
/**
 * The value "new" differs from the "a" in `ENVIRONMENT`, so the text of a file tells whether a
 * save has reached it.
 */
const saveEnvironments = () => bridge.env.saveYamlTrees({ dev: { variables: { host: 'new' } } }, {});
const problems = async () => (await bridge.env.load()).problems?.map(({ message }) => message);

// Once the file itself is the link, once the folder around it; both lead to the same file beside
// the project.
test.each<Record<string, Entry>>([
  { '.pelmor/.process.env.json': { link: '../../out/.process.env.json' } },
  { '.pelmor': { link: '../out' } },
])('a JSON file outside gives no variables: %j', async (link) => {
  await open({ '../out/.process.env.json': '{"accessToken":"secret"}', ...link });
  // A placeholder without a value stays as it is, so getting the same text back proves that the
  // token was not read.
  expect(await bridge.env.replaceVariables('{{process.accessToken}}')).toBe('{{process.accessToken}}');
  const warning = core.next('toast:warning');
  expect(await bridge.variables.read()).toEqual({});
  expect(JSON.stringify(await warning)).toContain('.process.env.json leads out of the project');
  await expect(bridge.variables.set('a', 1)).rejects.toThrow('leads out of the project');
});

// Two cases have an empty text and differ only in the target's name: "env-public.yaml" is accepted
// and ".bash_login" is not. With content, the content counts: "team.yaml" holds environments,
// "compose.yaml" holds valid YAML of another kind.
test.each([
  { target: 'team.yaml', text: ENVIRONMENT, isSaved: true },
  { target: 'env-public.yaml', text: '', isSaved: true },
  { target: 'compose.yaml', text: 'services: {web: {image: a}}', isSaved: false },
  { target: '.bash_login', text: '', isSaved: false },
])('environments linked to $target are saved there: $isSaved', async ({ target, text, isSaved }) => {
  await open({ [`../${target}`]: text, '.pelmor/env-public.yaml': { link: `../../${target}` } });
  if (isSaved) await saveEnvironments();
  else await expect(saveEnvironments()).rejects.toThrow('which is no environment file');
  // After a refusal the target must still equal its first text, so an error that comes after a
  // partial write would fail here.
  expect(await read(`../${target}`)).toEqual(isSaved ? expect.stringContaining('"new"') : text);
});

test('a .gitignore that links to another file of the project is not written through', async () => {
  // Git has to create .git/config before `open` links to it. The warning is awaited from before
  // `open` too, because activating a project can already start the update of its .gitignore.
  execFileSync('git', ['init', '-q', project]);
  const warning = core.next('toast:warning');
  await open({ '.gitignore': { link: '.git/config' } });
  await bridge.git.initialize();
  expect(JSON.stringify(await warning)).toContain('.gitignore is a link');
  await bridge.git.updateGitignore(['x'], project);
  // With the `m` flag `^x$` finds the rule "x" on a line of its own anywhere in the file.
  expect(await read('.git/config')).not.toMatch(/pelmor|^x$/im);
  expect(await bridge.git.getRepoRoot()).toBe(project);
});

// "docs" lies inside the project and is refused like "../out": what counts for writing is that
// .pelmor is a link, not where it leads.
test.each(['../out', 'docs'])('nothing is written through a .pelmor that links to %s', async (target) => {
  await open({ [`${target}/env-beta-public.yaml`]: ENVIRONMENT, '.pelmor': { link: target } });
  for (const change of [
    saveEnvironments,
    () => bridge.project.setLocked(project, true),
    () => bridge.variables.set('a', 1),
    () => bridge.env.createProfile('gamma'),
    () => bridge.env.renameProfile('beta', 'gamma'),
    () => bridge.env.deleteProfile('beta'),
  ]) {
    await expect(change()).rejects.toThrow('.pelmor is a link');
  }
  // The listing would show a file that was created, renamed or deleted by one of the six calls.
  expect(await readdir(at(target))).toEqual(['env-beta-public.yaml']);
});

test('locking a project does not replace the file that its marker links to', async () => {
  await open({ '../notes': 'mine', '.pelmor/.pelmor-projects': { link: '../../notes' } });
  await expect(bridge.project.setLocked(project, true)).rejects.toThrow('leads out of the project');
  expect(await read('../notes')).toBe('mine');
});

test('references are updated only inside the project', async () => {
  const text = '{{fileLink|a.txt|a|false}}';
  // `l.pelm` gives the outside file a second way in, through a name that does lie in the project.
  // One look at "../out.pelm" covers both ways.
  await open({ 'a.txt': '', 'own.pelm': text, '../out.pelm': text, 'l.pelm': { link: '../out.pelm' } });
  core.shell.answers.push('Update references');
  await bridge.files.rename(at('a.txt'), 'b.txt');
  expect([await read('own.pelm'), await read('../out.pelm')]).toEqual(['{{fileLink|b.txt|a|false}}', text]);
});

test('what is dropped replaces a link, not its target', async () => {
  await open({
    '../target': 'mine',
    '../docs/a.txt': 'dropped',
    'a.txt': { link: '../target' },
    'docs/a.txt': { link: '../../target' },
  });
  // One answer for each of the two drops: the single file, and the folder whose a.txt meets the
  // link in "docs".
  core.shell.answers.push('Replace', 'Replace');
  await bridge.files.drop(project, 'a.txt', Buffer.from('dropped'));
  await bridge.files.dropFolder(project, at('../docs'));
  // Had a drop followed its link, "../target" would read "dropped" as well.
  expect(await Promise.all(['a.txt', 'docs/a.txt', '../target'].map(read))).toEqual([
    'dropped',
    'dropped',
    'mine',
  ]);
});

test('a document sends no file from outside its project, unless its user allows it', async () => {
  const server = await recordingServer();
  await open({ '../key': 'mine', 'link.txt': { link: '../key' } });
  const key = at('../key');
  // Gives the error text alone, so `undefined` stands for a request that was sent.
  const send = async (binary: string) =>
    (await bridge.request.sendSecure({ method: 'POST', url: server.host, binary })).error;
  const bodies = () => server.requests.map(({ body }) => String(body));
  // The core is shared by all tests of the file, so dialogs are counted from here and not from
  // zero.
  const asked = core.shell.shownMessages.length;
  // Relative spellings that lead outside, directly, through a link or through dot segments, are
  // refused without a question. Only the absolute path further down makes the user choose.
  for (const path of ['../key', 'link.txt', '/link.txt', 'a/../../key', `..${key}`])
    expect(await send(path)).toMatch(/^The file ".*" of this request can't be sent/);
  expect(core.shell.shownMessages.length).toBe(asked);

  core.shell.answers.push('Cancel', 'Send File');
  expect(await send(key)).toContain('lies outside the project');
  expect(bodies()).toEqual([]);
  expect(core.shell.shownMessages.at(-1)?.detail).toContain(key);
  // The first of these uses up "Send File"; the second finds no answer waiting and must need none.
  // With the earlier "Cancel" that makes two dialogs for three attempts.
  expect([await send(key), await send(key)]).toEqual([undefined, undefined]);
  expect(bodies()).toEqual(['mine', 'mine']);
  expect(core.shell.shownMessages.length).toBe(asked + 2);
  expect(await readdir(project)).toEqual(['link.txt']);
});

test("a reply tells how long it waited for the user's answers", async () => {
  const server = await recordingServer();
  await open({ '../key': 'mine', '../x/a': ENVIRONMENT, '.pelmor/env-public.yaml': { link: '../../x/a' } });
  await bridge.env.setActive('dev');
  // This `setTimeout` is the promise version and resolves to 1 after 100 ms. The request raises
  // two questions, one for the linked variables and one for the outside file, so the wait is about
  // 200 ms; the limit of 190 leaves room for timers that fire early.
  const answers = vi.spyOn(core.shell.dialogs, 'message').mockImplementation(() => setTimeout(100, 1));
  const request = { method: 'POST', url: `${server.host}/{{host}}`, binary: at('../key') };
  // The shell outlives this test, so its real dialog has to come back even if the request rejects.
  const { waitedMs } = await bridge.request.sendSecure(request).finally(() => answers.mockRestore());
  expect(waitedMs).toBeGreaterThan(190);
});

// Each row holds the environment to activate, the outside file, its text, and the links that lead
// there. In the second row the folder is the link, so the file has an ordinary name inside it.
test.each<[string, string, string, Record<string, Entry>]>([
  ['dev', 'x/env.yaml', ENVIRONMENT, { '.pelmor/env-private.yaml': { link: '../../x/env.yaml' } }],
  [
    'dev',
    'x/env-public.yaml',
    ENVIRONMENT,
    { '../x/env-private.yaml': ENVIRONMENT, '.pelmor': { link: '../x' } },
  ],
  ['sub/dev', 'x/a', ENVIRONMENT, { 'sub/.pelmor/env-public.yaml': { link: '../../../x/a' } }],
  ['.pelmor/.env.qa', 'x/.env.qa', 'host=a', { '.pelmor': { link: '../x' } }],
])(
  "requests use another project's variables (%s, %s) only if the user allows it",
  async (name, file, text, link) => {
    const server = await recordingServer();
    await open({ [`../${file}`]: text, ...link });
    // A name with a leading dot is a file and is passed as an absolute path; the others are names
    // of environments.
    await bridge.env.setActive(name.startsWith('.') ? at(name) : name);
    const send = async () => (await bridge.request.sendSecure({ url: `${server.host}/{{host}}` })).error;
    // The answers are used in order: the first send is cancelled, then `readVariables`, and the
    // third answer lets the next send through. The send and the read after that ask nothing, hence
    // one more dialog in the count below.
    core.shell.answers.push('Cancel', 'Cancel', 'Use Variables');
    expect(await send()).toContain(`linked to ${at(`../${file}`)}`);
    // Scripts and plugins get the variables, too.
    await expect(bridge.request.readVariables()).rejects.toThrow('outside the project');
    expect(server.requests).toEqual([]);
    const asked = core.shell.shownMessages.length;
    expect([await send(), await send()]).toEqual([undefined, undefined]);
    expect((await bridge.request.readVariables()).environment).toEqual({ host: 'a' });
    expect(core.shell.shownMessages.length).toBe(asked + 1);
    // The file holds other environments as well.
    core.shell.answers.push('Cancel');
    // Leave to use the variables doesn't cover the file as a request body: the same path raises a
    // new question, and "Cancel" refuses it.
    const whole = await bridge.request.sendSecure({
      method: 'POST',
      url: server.host,
      binary: at(`../${file}`),
    });
    expect(whole.error).toContain('lies outside the project');
  },
);

// Opening a pipe to read waits until somebody writes to it, so a plain read of one of these files
// would hang until the test times out. Windows has neither `mkfifo` nor /dev/ptmx.
test.skipIf(process.platform === 'win32').each<[string, Entry]>([
  ['pipes', PIPE],
  ['devices', { link: '/dev/ptmx' }],
])('%s in the place of our own files block nothing', async (_kind, entry) => {
  const own = ['.pelmor-projects', '.process.env.json', 'env-public.yaml', 'env-private.yaml'];
  await open({
    ...Object.fromEntries(own.map((name) => [`.pelmor/${name}`, entry])),
    'sub/.git/HEAD': entry,
    'body.bin': entry,
    'api.proto': entry,
    'a.proto': 'syntax = "proto3"; import "api.proto";',
    '.env': entry,
  });
  expect(await bridge.project.getLocked(project)).toBe(false);
  expect(await bridge.env.replaceVariables('{{a}}', at('a.pelm'))).toBe('{{a}}');
  const { error } = await bridge.request.sendSecure({
    url: 'http://{{a}}',
    metadata: { requestFilePath: at('a.pelm') },
  });
  expect(error).toContain(`${at('.env')} is no regular file`);
  expect(JSON.stringify(await bridge.logger.getLogs())).toContain(`${at('.env')} is no regular file`);
  // Until here the error came from the .env beside the request's file. With "dev" active and no
  // request file named, it has to come from the environment files.
  await bridge.env.setActive('dev');
  const active = await bridge.request.sendSecure({ url: 'http://{{a}}' });
  expect(active.error).toContain('env-public.yaml is no file that can be read');
  // `a.proto` is an ordinary file and fails through its import, so both errors name `api.proto`.
  for (const name of ['api.proto', 'a.proto'])
    await expect(bridge.request.listGrpcMethods(name)).rejects.toThrow('api.proto');
  await expect(bridge.files.write(at('body.bin'), 'typed')).rejects.toThrow('is no file that can be written');
  expect(await bridge.variables.read()).toEqual({});
  // Two problems, one for each of the environment files, public and private.
  expect(await problems()).toEqual(Array(2).fill(expect.stringMatching(/is no file that can be read$/)));
  expect((await bridge.git.listRepos()).repos).toEqual([]);
  await expect(bridge.project.setLocked(project, true)).rejects.toThrow('nothing was written');
  await expect(bridge.variables.set('a', 1)).rejects.toThrow('nothing was written');
  const bodyParams = [{ type: 'file' as const, key: 'a', value: 'body.bin' }];
  // The same body named in four ways: relative, in a list, absolute, and as a part of a multipart
  // form.
  const files = [
    { binary: 'body.bin' },
    { binary: ['body.bin'] },
    { binary: at('body.bin') },
    { contentType: 'multipart/form-data', bodyParams },
  ];
  for (const named of files) {
    const { error } = await bridge.request.sendSecure({
      method: 'POST',
      url: 'http://127.0.0.1:9',
      ...named,
    });
    // The error must begin with the file, so a failed connection to the address would not pass for
    // a refusal.
    expect(error).toMatch(/^The file ".*body.bin" .* is no file that can be read/);
  }
  // An ordinary write still gets through after all the refused ones.
  await bridge.files.write(at('a.pelm'), 'typed');
  expect(await read('a.pelm')).toBe('typed');
});

test('saving environments keeps an older copy that was not loaded', async () => {
  // The empty private file in .pelmor hides the older one in the project folder, while the older
  // public file has no counterpart there and is loaded. Saving may therefore remove the public
  // copy, whose content was read, but not the private one.
  await open({
    '.pelmor/env-private.yaml': '',
    'env-private.yaml': ENVIRONMENT,
    'env-public.yaml': ENVIRONMENT,
  });
  await saveEnvironments();
  expect(await read('env-private.yaml')).toBe(ENVIRONMENT);
  await expect(lstat(at('env-public.yaml'))).rejects.toThrow('ENOENT');
});

test('Latin-1 files keep their bytes', async () => {
  // In Latin-1 "\xe9" is a single byte, which can't stand before "}" in UTF-8. Decoding it loosely
  // and saving would replace the byte and damage the password.
  const secret = 'dev: {variables: {password: caf\xe9}}';
  await open({
    '.pelmor/env-private.yaml': Buffer.from(secret, 'latin1'),
    '.gitignore': Buffer.from('caf\xe9\n', 'latin1'),
  });
  expect(await problems()).toEqual([".pelmor/env-private.yaml can't be read: It isn't UTF-8 text"]);
  expect(await bridge.env.extendEnvs('', [{ key: 'a', value: 'b' }])).toMatchObject([{ success: false }]);
  expect(await read('.pelmor/env-private.yaml')).toBe(secret);
  await bridge.git.initialize();
  await bridge.git.updateGitignore(['\xe9'], project);
  // The old line keeps its single byte e9, while the added rule is written as UTF-8, the two bytes
  // c3 a9. The file then holds both encodings.
  expect(await read('.gitignore')).toMatch(/^caf\xe9\n+\xc3\xa9\n+# Pelmor\n/);
});

test('an environment that contains itself is the problem of its file alone', async () => {
  // Using `*a` a second time for "copy" is fine; only an alias inside its own anchor never ends.
  // Column 24 is where that `*a` stands in the nested file, and the environments of the other file
  // still load.
  await open({
    '.pelmor/env-public.yaml': 'dev: &a {variables: {host: a}}\ncopy: *a',
    'sub/.pelmor/env-public.yaml': 'dev: &a {children: {x: *a}}',
  });
  expect(await bridge.env.load()).toMatchObject({
    order: ['dev', 'copy'],
    problems: [{ path: at('sub/.pelmor/env-public.yaml'), line: 1, column: 24 }],
  });
});

test('variables are read where .pelmor cannot be created', async () => {
  // With a file in its place, no folder of that name can be made.
  await open({ '.pelmor': 'a file' });
  expect(await bridge.variables.read()).toEqual({});
});

test('a request cannot name a repository outside the project', async () => {
  // The folder is a real repository, so the refusal can only be due to where it lies.
  execFileSync('git', ['init', '-q', at('../other')]);
  await open({});
  await expect(bridge.git.getFileAtBranch('HEAD', 'a', at('../other'))).rejects.toThrow(
    'is not a git repository in this project',
  );
});
