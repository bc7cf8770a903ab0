/*
 * Checks the plugin manager of the running application against a local release server: installing,
 * updating, disabling and removing plugins, also across two windows, a crash and a restart. A new
 * server is started for each test, and its addresses are in the environment before the application
 * starts. The tests publish versions, act on the plugin cards, and then look at the page, the
 * document or the file on disk. Inside a test the steps build on each other, so their order
 * matters.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ReleaseServer } from '../apps/desktop/src/testing/ReleaseServer';
import { communityPlugins } from './communityPlugins';
import { Application } from './harness';

let server: ReleaseServer;
let application: Application;

beforeEach(async () => {
  server = await ReleaseServer.start();
  // The application is started later, inside the test, so it finds these values in its
  // environment.
  for (const [name, value] of Object.entries(server.environment)) vi.stubEnv(name, value);
});
afterEach(() => {
  vi.unstubAllEnvs();
  server.close();
  // The promise is returned so that the runner waits until the application is closed before the
  // next test begins.
  return application.close();
});

const SOON = { timeout: 15_000 };
/**
 * The state `isInitialized` alone would not do, because it says nothing about which blocks were
 * added. Both conditions hold once the plugins are loaded and the stamp is among their extensions.
 */
const HAS_STAMP = `(({ useEditorEnhancementStore: added, usePluginStore: host }) => host.getState().isInitialized
  && added.getState().pelmorExtensions.some(({ name }) => name === 'stamp'))(__pelmor_shims__['@/plugins'])`;

/** Its block shows the version of the page part and that of the core part. */
function publishStamp(version: string): void {
  // The version is written into the source when it is published, so the title tells which page
  // part and which core part are running. The core part registers the handler as `version`, and
  // the page calls it as `ext:stamp:version`. The attribute `note` gives the test a value to look
  // for on disk.
  const page = `
    import { useEffect, useState } from 'react';
    import { UIExtension } from '@pelmor/sdk';
    export default ({ ui }) => new (class extends UIExtension {
      onload(context) {
        this._setContext(context);
        function Header() {
          const [core, setCore] = useState();
          useEffect(() => void bridge.ipc.invoke('ext:stamp:version').then(setCore), []);
          return <ui.components.RequestBlockHeader title={'page ${version} core ' + core} />;
        }
        this.registerBlock(window.tiptap.core.Node.create({ name: 'stamp', group: 'block', atom: true,
          addAttributes: () => ({ note: { default: '' } }), addNodeView: () => ui.blockView({ Header }), renderHTML: () => ['div'] }));
        this.registerSlashCommand({ name: 'stamp', label: 'Stamp', slash: '/stamp',
          action: (editor) => editor.commands.insertContent({ type: 'stamp', attrs: { note: 'approved' } }) });
      }
    })();`;
  server.publish(
    { id: 'stamp', name: 'Stamp', version, capabilities: { blocks: { owns: ['stamp'] } } },
    {
      'stamp.js': communityPlugins({ stamp: page })['plugins/community/stamp/main.js'] ?? '',
      'stamp-main.cjs': `module.exports = ({ ipc }) => ({ onload: () => ipc.handle('version', () => '${version}') });`,
    },
  );
}

async function findCard(page: Page, name: string) {
  const search = page.getByPlaceholder('Search extensions...');
  // The tab is clicked just when the search field is hidden, so the function can be called again
  // in the same window. It leaves the name in the search field. The card is a locator, which is
  // looked up anew at each use and so outlives a redrawn list.
  if (!(await search.isVisible())) await page.getByRole('tab', { name: 'Extensions' }).click();
  await search.fill(name);
  const card = page.getByRole('article', { name, exact: true });
  const choose = async (item: string) => {
    await card.getByRole('button', { name: `Manage ${name}` }).click();
    await page.getByRole('menuitem', { name: item }).click();
  };
  return { card, choose, press: (name: string) => card.getByRole('button', { name, exact: true }).click() };
}

test('a plugin is installed, updated under unsaved text and switched off, in two windows and over a restart', async () => {
  publishStamp('1.0.0');
  application = await Application.start({ files: { 'a.pelm': 'Notes\n' } });
  const { page } = application;
  const onDisk = () => readFile(join(application.project ?? '', 'a.pelm'), 'utf8');
  const editor = await application.open('a.pelm');
  // A second start on the same folder is expected to add a window to the running application, so
  // the number of pages is awaited before the second one is picked.
  await application.startAgain(application.folder);
  await expect.poll(() => application.pages.length, SOON).toBe(2);
  const second = application.pages.find((other) => other !== page) as Page;
  const [here, there] = [await findCard(page, 'Stamp'), await findCard(second, 'Stamp')];

  // Installed in one window and awaited in the other, which shows that the change reaches both.
  await there.press('Install');
  await here.card.getByText('Enabled').waitFor();
  // The slash command exists once the page has loaded the plugin. Typing `/stamp` earlier could
  // find no option.
  await expect.poll(() => page.evaluate(HAS_STAMP), SOON).toBe(true);
  await editor.getByText('Notes').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' unsaved\n/stamp');
  await page.getByRole('option', { name: 'Stamp' }).click();
  await editor.getByText('page 1.0.0 core 1.0.0').waitFor();

  publishStamp('1.1.0');
  await there.choose('Check for Update');
  await second.getByText('Update available: v1.1.0').waitFor();
  await editor.getByText('Notes unsaved').click();
  await page.keyboard.press('End');
  // The update is made in the second window while the cursor of the first stands in unsaved text.
  // The 23 letters at 30 ms each take about 0.7 seconds, so typing can overlap with the exchange
  // of the plugin. Neither the old words nor the new ones may be lost.
  await there.press('Update');
  await here.card.getByText('v1.1.0').waitFor();
  await page.keyboard.type(' and typed on meanwhile', { delay: 30 });
  await editor.getByText('page 1.1.0 core 1.1.0').waitFor();
  await editor.getByText('Notes unsaved and typed on meanwhile').waitFor();

  await here.choose('Disable');
  await there.card.getByText('Disabled').waitFor();
  await editor.getByText('page 1.1.0').waitFor({ state: 'detached' });
  await editor.getByText('Notes unsaved').click();
  await page.keyboard.press('ControlOrMeta+s');
  // The file is saved while the plugin is off, and must still hold the block's type and note. The
  // flag `s` lets the dots match across line breaks.
  await expect.poll(onDisk, SOON).toMatch(/Notes unsaved.*type: stamp.*note: approved/s);
  await there.choose('Enable');
  await editor.getByText('page 1.1.0 core 1.1.0').waitFor();

  // One of ours that only the registry lists. Both windows see its update, and one makes it.
  const publishOurs = (version: string) =>
    server.publish(
      { id: 'ours', type: 'core', version },
      {
        'ours.js': `export const __pelmor_bundle_version__ = 2; export default () => ({ onload() { window.ours = '${version}' } })`,
      },
    );
  publishOurs('1.0.0');
  await page.getByRole('button', { name: 'Refresh plugin registry' }).click();
  const [oursHere, oursThere] = [await findCard(page, 'ours'), await findCard(second, 'ours')];
  await oursThere.press('Install');
  await oursHere.card.getByText('Enabled').waitFor();
  publishOurs('1.1.0');
  await oursHere.choose('Check for Update');
  // The first window has found the update but doesn't make it. Its button has to vanish after the
  // second window has updated.
  await page.getByRole('button', { name: 'Update All (1)' }).waitFor();
  await oursThere.choose('Check for Update');
  await oursThere.press('Update');
  await expect.poll(() => page.evaluate('window.ours'), SOON).toBe('1.1.0');
  await page.getByRole('button', { name: 'Update All (1)' }).waitFor({ state: 'detached' });

  // With the answers gone, the restarted application has to load the stamp from what is installed.
  server.answers.clear();
  await application.restart();
  const shown = async () =>
    Promise.all(application.pages.map((open) => open.getByText('page 1.1.0 core 1.1.0').count()));
  // It is enough that one of the windows shows the block once.
  await expect.poll(shown, SOON).toContain(1);
}, 120_000);

test('the details page shows a README as text, failures keep their marks, and one of ours comes back', async () => {
  publishStamp('1.1.0');
  server.answers.set(
    '/raw/acme/stamp/master/README.md',
    '# Stamps\n\n<img src=x id=raw> [Guide](./docs/guide.md)',
  );
  application = await Application.start({
    plugins: { stamp: 'export default () => ({ onload() {} })' },
  });
  let { page } = application;
  await page.getByText('1 plugin update available').waitFor();
  // The file no longer matches what was published, so the update has to be refused with the digest
  // named.
  server.answers.set('/files/stamp/1.1.0/stamp.js', 'other code');
  await page.getByRole('button', { name: 'Update All (1)' }).click();
  await page.getByText("stamp: stamp.js v1.1.0 doesn't match the digest").waitFor();

  // The promise's own `resolve` serves as the answer. It is called when the file is requested and
  // sends nothing, so the crash below falls in the middle of the download.
  const download = new Promise((begun) => server.answers.set('/files/stamp/1.1.0/stamp.js', begun));
  await page.getByRole('button', { name: 'Update All (1)' }).click();
  await download;
  await application.crash();
  // The crash replaces the page, and the old variable would still point to the closed one.
  page = application.page;
  await page.getByText('stamp 1.1.0 was not installed').waitFor();
  // Publishing again puts the real file in place of the answer that hangs.
  publishStamp('1.1.0');
  await page.getByRole('button', { name: 'Update All (1)' }).click();
  await page.getByText('1 updated.').waitFor();

  // The page part exports a number where a plugin is expected, and the core part throws while it
  // is read. Both reasons have to appear.
  const parts = { 'stale.js': 'export default 1', 'stale-main.cjs': `throw new Error('Out of order')` };
  server.publish({ id: 'stale', type: 'core', version: '1.0.0' }, parts);
  await page.getByRole('button', { name: 'Refresh plugin registry' }).click();
  await (await findCard(page, 'stale')).press('Install');
  for (const reason of ['It holds no plugin for this version of Pelmor.', 'Out of order'])
    await page.getByRole('listitem').getByText(reason).waitFor();

  await (await findCard(page, 'Stamp')).press('Stamp');
  await page.getByRole('heading', { name: 'Stamps' }).waitFor();
  // The image in the README has this id, so a count of 0 shows that its HTML did not become an
  // element.
  expect(await page.locator('#raw').count()).toBe(0);
  expect(await page.getByRole('button', { name: 'Guide' }).getAttribute('title')).toMatch(
    /\/acme\/stamp\/blob\/HEAD\/docs\/guide.md$/,
  );
  server.answers.clear();
  await page.getByRole('button', { name: 'Check Update' }).click();
  await page.getByText('Update check failed: The plugin registry could not be read').waitFor();

  // The registry can't be read any more, so this installation has to work without it.
  const rest = await findCard(page, 'REST API');
  await rest.choose('Uninstall');
  await page.getByText('REST API removed.').waitFor();
  await rest.press('Install');
  await page.getByText('REST API installed.').waitFor();
  await rest.card.getByText('Enabled').waitFor();

  await application.restart();
  await application.page.getByText('This plugin has no readme.').waitFor();
});
