/*
 * Runs a test core and plays further starts of the application against it, then looks at the
 * windows, tabs and messages that result. A start is served in the background, so the expectations
 * poll until the outcome appears. Each test gets its own core with two project folders, `shop` and
 * `other`, each holding an empty `a.pelm`.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { restartTestCore, startTestCore, type TestCore } from '../testing/startTestCore';
import { isSystemFolder } from './systemFolders';

let core: TestCore;
const at = (path: string) => join(core.folder, path);
beforeEach(async () => {
  core = await startTestCore();
  for (const project of ['shop', 'other']) {
    await mkdir(at(project));
    await writeFile(at(`${project}/a.pelm`), '');
  }
});
afterEach(() => core.close());

/** A new window takes its time on a busy machine. */
const eventually = <Value>(look: () => Value) => expect.poll(look, { timeout: 8000 });

/** The project of every open window; null while one is being made ready. */
const projects = () =>
  Promise.all(
    core.shell.windows.all().map(async (window) => {
      const state = await core
        .bridgeOf(window)
        .state.get()
        .catch(() => null);
      // A window without a project counts as an empty string, which keeps it apart from the null
      // of a window that can't answer yet.
      return state && (state.activeDirectory ?? '');
    }),
  );

test('a further start opens what lies where it was made, each folder once', async () => {
  // After "." the other arguments are dropped, so `ignored` is never looked up.
  core.shell.startAgain(['.', 'ignored'], at('shop'));
  core.shell.startAgain([at('shop')]);
  // `missing` doesn't exist and is passed over, while `shop` already has a window and only gets
  // the focus. That is why the window at index 1 is focused in the end, although `other` was
  // opened later.
  core.shell.startAgain(['other', 'missing', 'shop'], core.folder);
  await eventually(projects).toEqual(['', at('shop'), at('other')]);
  await eventually(() => core.shell.windows.all()[1]?.isFocused()).toBe(true);

  // A document joins the window that the user was in last.
  core.shell.startAgain(['a.pelm'], at('other'));
  const [, shop] = core.shell.windows.all();
  if (!shop) throw new Error('No window shows the project');
  const tabs = () => core.bridgeOf(shop).state.getPanelTabs('main');
  await eventually(tabs).toMatchObject({ tabs: [{ title: 'a.pelm', source: at('other/a.pelm') }] });

  // Opened for good, a preview stays.
  const preview = {
    id: 'preview',
    type: 'document' as const,
    title: 'b',
    source: at('shop/a.pelm'),
    pending: true,
  };
  // The preview has the same source as the path opened next, so that start must settle this tab
  // instead of adding a third.
  await core.bridgeOf(shop).state.addPanelTab('main', preview);
  core.shell.startAgain([at('shop/a.pelm')]);
  await eventually(async () => (await tabs()).tabs?.map(({ pending }) => Boolean(pending))).toEqual([
    false,
    false,
  ]);

  // A start without arguments opens one more window, without a project.
  core.shell.startAgain([]);
  await eventually(projects).toEqual(['', at('shop'), at('other'), '']);
});

test('a folder of the system is refused, also before any window is open', async () => {
  core.shell.startAgain(['/usr']);
  await eventually(() => core.shell.shownMessages).toHaveLength(1);
  expect(core.shell.shownMessages[0]?.title).toContain('system folder');
  expect(core.shell.windows.all()).toHaveLength(1);
});

test('what counts as a folder of the system is compared by whole names, and never below the home', () => {
  const isRefused = (path: string) => isSystemFolder(path, '/home/ann');
  const refused = [
    '/',
    '/home',
    '/usr/lib',
    '/home/ann',
    '/home/ann/Library',
    'C:\\Windows\\System32',
    'D:/',
  ];
  // Filtering keeps the paths that were judged wrongly, so a failure names them.
  expect(refused.filter((path) => !isRefused(path))).toEqual([]);
  // `/usrdata` merely begins like `/usr`, and `/home/ann/Library/shop` lies below the home, where
  // only `Library` itself is refused.
  expect(['/usrdata', '/home/ann/shop', '/home/ann/Library/shop', '/data'].filter(isRefused)).toEqual([]);
});

test('a link from a web site never reloads over unsaved work', async () => {
  // Only on Windows is a link taken from the arguments of a further start.
  core = await restartTestCore(core, { platform: 'win32' });
  const { connection } = core.window.page;
  // The page reports one unsaved tab, which makes the reload ask first; the queued `Cancel` is the
  // answer to that.
  connection.on('files:queryUnsavedTabs', (requestId: string) =>
    connection.send(`files:unsavedTabsReply:${requestId}`, [['a.pelm']]),
  );
  core.shell.answers.push('Cancel');
  const link = 'pelmor://login?isRefresh=1';
  // Listening begins before the start is played, so the message can't slip by.
  const told = core.next('handle-login');
  core.shell.startAgain([link]);
  expect(await told).toEqual([link]);
  // One load is the first one: the reload was refused, yet the link still arrived.
  expect(core.window.page.loads).toBe(1);
  expect(core.shell.windows.all()).toHaveLength(1);
});
