/*
 * Holds the example plugin of the docs to two promises: the guide quotes its files word for word,
 * and a copy outside the repository builds against the packed SDK and works. The second test goes
 * the way of an author: copy, install, build, put the result among the installed plugins, then run
 * a document and look at what the server received.
 */
import { execFile } from 'node:child_process';
import { cp, mkdir, readdir, readFile, symlink } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { pelm } from '../../plugins/testing/runSection';
import { headerValues, recordingServer } from '../engine/src/node/testing/recordingServer';
import { temporaryProject } from '../engine/src/node/testing/temporaryProject';

const root = join(import.meta.dirname, '../..');
const example = join(root, 'docs/example-plugin');
const run = promisify(execFile);

test('the guide for authors shows the example as it is', async () => {
  const guide = await readFile(join(root, 'docs/plugins.md'), 'utf8');
  // The folder is read flat, so a subfolder in src would make readFile fail.
  const sources = (await readdir(join(example, 'src'))).map((name) => `src/${name}`);
  for (const name of ['manifest.json', 'package.json', ...sources])
    expect(guide).toContain(`\n${await readFile(join(example, name), 'utf8')}\`\`\``);
});

/** As `npm install` does it, with what is installed here. */
async function installPackages(folder: string): Promise<void> {
  const installed = join(folder, 'node_modules');
  const sdk = join(installed, '@pelmor/sdk');
  await mkdir(sdk, { recursive: true });
  // The script's standard output has to be the path of the packed file and nothing else, as it
  // goes straight to tar.
  const { stdout } = await run('node', [join(root, 'packages/sdk/pack.mjs'), folder]);
  await run('tar', ['xzf', stdout.trim(), '-C', sdk, '--strip-components=1']);
  // Read only after unpacking, because the packed SDK brings dependencies of its own, which npm
  // would install as well.
  const manifests = await Promise.all(
    [folder, sdk].map(async (path) => JSON.parse(await readFile(join(path, 'package.json'), 'utf8'))),
  );
  const names = manifests.flatMap(({ dependencies, devDependencies }) =>
    Object.keys({ ...dependencies, ...devDependencies }),
  );
  // The SDK is left out, so that the build uses the unpacked one; ".bin" holds the commands that
  // the build script calls. A name may stand in only one of the two manifests, since a second link
  // at the same place fails.
  for (const name of ['.bin', ...names.filter((other) => other !== '@pelmor/sdk')]) {
    await mkdir(dirname(join(installed, name)), { recursive: true });
    await symlink(join(root, 'node_modules', name), join(installed, name));
  }
}

test('the example builds outside the repository with the packed SDK, and runs', {
  timeout: 60_000,
}, async () => {
  const server = await recordingServer();
  const request = `type: request\ncontent:\n  - {type: method, content: GET}\n  - {type: url, content: "http://${server.host}"}`;
  const block = 'type: request-id\ncontent:\n  - {type: requestIdPrefix, content: shop}';
  // The installedPath has to be the folder under data/plugins/community that the runner and the
  // manifest are copied to below.
  const record = { id: 'request-id', version: '1.0.0', enabled: true, installedPath: 'request-id' };
  const project = await temporaryProject({
    'a.pelm': pelm(request, block),
    'data/plugins/community/installed.json': JSON.stringify([record]),
  });
  const folder = project.path('example');
  await cp(example, folder, { recursive: true });
  await installPackages(folder);
  // Fails with what the build printed, which tells more than the exit code of npm.
  await run('npm', ['run', 'build'], { cwd: folder }).catch(({ stdout }) => expect.fail(stdout));
  expect(await readdir(join(folder, 'dist'))).toEqual([
    'request-id-main.js',
    'request-id-runner.js',
    'request-id.js',
  ]);

  const installed = project.path('data/plugins/community/request-id');
  await cp(join(folder, 'dist/request-id-runner.js'), join(installed, 'runner.js'));
  await cp(join(folder, 'manifest.json'), join(installed, 'manifest.json'));
  // Both folders lie in the temporary project, which keeps the run away from the user's own data
  // and plugins.
  const env = { ...process.env, HOME: project.root, PELMOR_USER_DATA: project.path('data') };
  await run(join(root, 'apps/desktop/bin/pelmor'), ['run', 'a.pelm'], { cwd: project.root, env });
  // One value over all requests: the prefix "shop" from the block, a hyphen, and 36 characters,
  // the length of a UUID.
  expect(server.requests.flatMap((sent) => headerValues(sent, 'X-Request-Id'))).toEqual([
    expect.stringMatching(/^shop-[\da-f-]{36}$/),
  ]);
});
