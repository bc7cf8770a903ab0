/*
 * Starts the app core once and drives it through the bridge that a page uses, with real shells and
 * a local web server. The tests share that core, and so its bottom panel and user data. Waiting is
 * done by polling or by a promise for the next event, because shells answer in their own time.
 */
import { once } from 'node:events';
import { readdir } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { startTestCore, type TestCore } from '../testing/startTestCore';

let core: TestCore;
beforeAll(async () => {
  // The shell of whoever runs the tests may take seconds to read its start files.
  vi.stubEnv('SHELL', '/bin/sh');
  core = await startTestCore();
});
afterAll(() => core.close());
const SOON = { timeout: 10_000 };

async function openTerminal(shell = '/bin/sh') {
  const { terminal } = core.bridge;
  const { tabId: id } = await terminal.new('bottom', shell);
  const view = { id, text: '', type: (data: string) => terminal.sendInput({ id, data }), stop: () => {} };
  // Listening comes before attaching: a new session answers with an empty buffer, and output goes
  // only to a page that listens.
  view.stop = terminal.onOutput(id, (text) => {
    view.text += text;
  });
  const { notice } = await terminal.attachOrCreate({ tabId: id, cols: 80, rows: 24 });
  // Extends the same object. A copy would miss the text that the listener adds later.
  return Object.assign(view, { notice });
}

function isRunning(processId: number): boolean {
  try {
    // Signal 0 sends nothing and only asks whether the process exists; it throws when there is
    // none.
    return process.kill(processId, 0);
  } catch {
    return false;
  }
}

test('a shell outlives its view, can be switched, and ends with its tab', async () => {
  const { terminal, state } = core.bridge;
  // `nowhere` is neither an id nor a path, so the default shell starts with a notice.
  const view = await openTerminal('nowhere');
  expect(view.notice).toContain('Shell "nowhere" isn\'t available');
  const processId = async () => {
    // Emptied so that a second call can't match the id of the shell before.
    view.text = '';
    // The shell ignores the hangup from here on, so only the later SIGKILL can end it. The echo of
    // this line shows `id=$$.`, which has no digits and doesn't match below.
    view.type('trap "" HUP; echo "id=$$."\r');
    await expect.poll(() => view.text, SOON).toMatch(/id=\d+\./);
    return Number(/id=(\d+)/.exec(view.text)?.[1]);
  };
  const first = await processId();
  const again = await terminal.attachOrCreate({ tabId: view.id, cols: 80, rows: 24 });
  // Splitting into two parts means the id stands in the buffer exactly once: output already sent
  // isn't doubled.
  expect([again.isNew, again.buffer.split(`id=${first}.`).length]).toEqual([false, 2]);

  expect(await terminal.switchShell(view.id, '/bin/sh')).toEqual({ title: 'sh' });
  const second = await processId();
  await state.closePanelTab('bottom', view.id);
  // Both shells ignore the hangup, so this holds only after the grace time of two seconds, well
  // within the limit.
  await expect.poll(() => [first, second].some(isRunning), SOON).toBe(false);
});

test('a shell waits for a page that is behind, but not for one that has gone', async () => {
  const { terminal } = core.bridge;
  const view = await openTerminal();
  // This prints over a million characters, and the page never reports any as drawn, so the shell
  // is paused before it can exit.
  view.type('seq 200000; exit 3\r');
  await expect.poll(() => view.text.length, SOON).toBeGreaterThan(128 * 1024);
  const exit = core.next(`terminal:exit:${view.id}`);
  // Another shell does all of that meanwhile, since its page draws.
  const other = await openTerminal();
  terminal.onOutput(other.id, ({ length }) => terminal.drawn(other.id, length));
  other.type('seq 200000\r');
  await expect.poll(() => other.text.includes('199999'), SOON).toBe(true);
  // A small part of the whole output: the shell is still waiting although the other one has
  // finished.
  expect(view.text.length).toBeLessThan(300_000);
  // With no listener left, the session's regular check forgets the undrawn count and resumes the
  // shell, which then reaches `exit 3`.
  view.stop();
  expect(await exit).toMatchObject([{ exitCode: 3 }]);
  await core.bridge.state.closePanelTab('bottom', other.id);
});

test('a shell that ends before anybody typed gives its reason', async () => {
  const { terminal, state } = core.bridge;
  // A folder is an absolute path that exists, so it is accepted as a shell and fails only when it
  // is started.
  const { tabId } = await terminal.new('bottom', core.folder);
  // Asked for before the start, since the exit may follow at once.
  const exit = core.next(`terminal:exit:${tabId}`);
  await terminal.attachOrCreate({ tabId, cols: 80, rows: 24 });
  expect(await exit).toMatchObject([{ failure: expect.stringContaining('Permission denied') }]);
  await state.closePanelTab('bottom', tabId);
});

test('the font is installed whole or not at all', async () => {
  const { installNerdFont } = await import('./nerdFont');
  const face = 'JetBrainsMonoNerdFont-Regular.ttf';
  const zip = new ZipFile();
  for (const name of [`in/${face}`, 'README.md']) zip.addBuffer(Buffer.from('font'), name);
  zip.end();
  const archive = await buffer(zip.outputStream);
  const server = createServer(({ url }, response) => {
    // `/loop` points to itself until the allowed redirects are used up, while `/moved` leads to
    // the whole archive. `/cut` ends after 100 bytes, before the directory at the end of the zip.
    if (url === '/loop' || url === '/moved')
      response.writeHead(302, { location: url === '/loop' ? url : '/whole' }).end();
    else
      response
        .writeHead(url === '/missing' ? 404 : 200)
        .end(url === '/cut' ? archive.subarray(0, 100) : archive);
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const install = (path: string) =>
    installNerdFont(`http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`);
  const { fonts } = core.bridge;

  for (const path of ['/missing', '/loop', '/cut'])
    expect(await install(path)).toMatchObject({ success: false });
  // Neither the fonts folder nor the staging folder may remain after the failures.
  expect((await readdir(join(core.folder, 'user-data'))).filter((name) => name.startsWith('fonts'))).toEqual(
    [],
  );
  expect(await install('/moved')).toEqual({ success: true, alreadyInstalled: false });
  server.close();
  // Only the face is left: the readme was skipped, the folder `in` cut off and the archive
  // removed.
  expect(await readdir((await fonts.getPath()) ?? '')).toEqual([face]);
  expect([await fonts.getAsBase64(face), await fonts.getAsBase64('../settings.json')]).toEqual([
    expect.stringMatching(/base64,Zm9udA==$/),
    null,
  ]);
  await fonts.uninstall();
  expect(await fonts.getPath()).toBeNull();
});
