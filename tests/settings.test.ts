import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { forwardProxy } from '../packages/engine/src/node/testing/forwardProxy';
import { recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { selfSignedCertificate } from '../packages/engine/src/node/testing/selfSignedCertificate';
import { Application } from './harness';

const PATIENT = { timeout: 10_000 };

async function start(options: Parameters<typeof Application.start>[0]): Promise<Application> {
  const application = await Application.start({ files: { 'a.txt': '' }, ...options });
  onTestFinished(() => application.close());
  return application;
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true });
const isOn = (page: Page, name: string) => button(page, name).getAttribute('aria-pressed');
const textOf = (application: Application, name: string) => readFile(join(application.userData, name), 'utf8');
const stored = async (application: Application) => JSON.parse(await textOf(application, 'settings.json'));
const send = (page: Page, url: string) =>
  page.evaluate(
    `bridge.request.sendSecure({ url: '${url}', method: 'GET', headers: [] }).then((sent) => sent.status, () => 0)`,
  );

async function openSettings(page: Page): Promise<void> {
  await page.keyboard.press('Control+,');
  await field(page, 'Search settings').waitFor();
}

/** Nobody can write a file where a folder stands, not even root. */
async function blockFile(path: string): Promise<void> {
  await rm(path, { force: true });
  await mkdir(join(path, 'blocked'), { recursive: true });
}

test('rows act at once in every window, outlive a restart, and go back when they cannot be saved', async () => {
  const application = await start({});
  let { page } = application;
  const redirecting = await recordingServer(({ target }, response) =>
    response.writeHead(target === '/old' ? 302 : 200, { location: '/new' }).end(),
  );
  const selfSigned = await recordingServer(undefined, await selfSignedCertificate());
  const statuses = () =>
    Promise.all([send(page, `http://${redirecting.host}/old`), send(page, `https://${selfSigned.host}/`)]);
  expect(await statuses()).toEqual([200, 0]);

  await page.keyboard.press('Control+Shift+N');
  await expect.poll(() => application.pages, PATIENT).toHaveLength(2);
  const other = application.pages.find((each) => each !== page) as Page;
  await other.waitForSelector('#main-editor');
  await Promise.all([openSettings(page), openSettings(other)]);
  await Promise.all([
    button(page, 'Follow redirects').click(),
    button(other, 'Disable TLS verification').click(),
  ]);
  await expect.poll(statuses, PATIENT).toEqual([302, 200]);

  await field(page, 'UI font size').selectOption('15px');
  await field(page, 'Left panel tabs').selectOption('Side');
  await expect.poll(() => other.evaluate('getComputedStyle(document.body).fontSize'), PATIENT).toBe('15px');
  await expect.poll(() => field(other, 'Left panel tabs').inputValue(), PATIENT).toBe('side');
  await button(page, 'Request History').click();
  await field(page, 'History retention').fill('12a0');
  await page.getByText('Max is 90 days').waitFor();
  await page.keyboard.press('Tab');
  await field(page, 'Search settings').fill('ITALIC');
  expect([
    await button(page, 'Pending Tabs').isVisible(),
    await button(page, 'Word wrap').isVisible(),
  ]).toEqual([true, false]);
  await expect
    .poll(() => stored(application), PATIENT)
    .toMatchObject({ history: { enabled: true, retention_days: 90 } });

  await application.restart();
  page = application.page;
  await openSettings(page);
  expect(await field(page, 'UI font size').inputValue()).toBe('15');
  await button(page, 'Reset All').click();
  await expect.poll(() => isOn(page, 'Follow redirects'), PATIENT).toBe('true');

  await blockFile(join(application.userData, 'settings.json'));
  await button(page, 'Word wrap').click();
  await page.getByText('The settings could not be saved').waitFor();
  expect(await isOn(page, 'Word wrap')).toBe('false');
  await blockFile(join(application.userData, 'themes', 'paper-light.json'));
  await button(page, 'Sync themes').click();
  await page.getByText(/^Error syncing themes: .*paper-light/).waitFor();
});

test('what was typed into a field is saved when a key closes its tab or the application', async () => {
  const application = await start({ settings: { history: { enabled: true } } });
  const { page } = application;
  await openSettings(page);
  await field(page, 'History retention').fill('30');
  await page.keyboard.press('Control+W');
  await field(page, 'Search settings').waitFor({ state: 'detached' });
  await openSettings(page);
  await field(page, 'Default project directory').fill(application.folder);
  await application.quit();
  expect(await stored(application)).toMatchObject({
    history: { retention_days: 30 },
    projects: { default_directory: application.folder },
  });
});

test('requests go through the active proxy, whose password is neither in the settings nor in the log', async () => {
  const application = await start({ settings: { developer: { system_log: true } } });
  const { page } = application;
  const [proxy, server] = await Promise.all([forwardProxy(), recordingServer()]);
  const [proxied, excluded] = [
    `http://${server.host}/`,
    `http://${server.host.replace('127.0.0.1', 'localhost')}/`,
  ];
  await openSettings(page);
  await button(page, 'Add').click();
  await field(page, 'Name').fill('Office');
  await page.keyboard.press('Control+W');
  await field(page, 'Port').fill(String(proxy.port));
  await button(page, 'Authentication').click();
  await field(page, 'Username').fill('ann');
  await field(page, 'Password').fill('sesame ');
  await field(page, 'Excluded Domains (optional)').fill('localhost');
  await application.answer('Add');
  await page.getByText('Host is required').waitFor();
  await field(page, 'Host').fill('127.0.0.1');
  const file = join(application.userData, 'settings.json');
  await blockFile(file);
  await application.answer('Add');
  await page.getByText('The proxy could not be saved').waitFor();
  await rm(file, { recursive: true });
  await application.answer('Add');
  await button(page, 'Office').click();
  await page.getByText('Active', { exact: true }).waitFor();
  expect([await send(page, proxied), await send(page, excluded)]).toEqual([200, 200]);
  expect(proxy.seen).toEqual([[proxied, `Basic ${btoa('ann:sesame ')}`]]);
  expect(await textOf(application, 'settings.json')).not.toContain('sesame');

  await button(page, 'Delete proxy Office').click();
  await page.getByText('No proxies configured.').waitFor();
  expect((await stored(application)).proxy).toEqual({ enabled: false, proxies: [] });
  expect([await send(page, proxied), proxy.seen.length]).toEqual([200, 1]);

  await page.getByRole('button', { name: 'System Log' }).last().click();
  await field(page, 'Filter').fill('is no file');
  const calls = page.getByRole('list', { name: 'Calls' }).getByRole('listitem');
  await expect
    .poll(() => calls.allTextContents(), PATIENT)
    .toEqual([expect.stringMatching(/usersettings:set\d+msERR/)]);
  await button(page, 'Export').click();
  await application.answer('Save');
  const exported = async () =>
    (await readdir(application.home)).find((name) => /^pelmor-log-\d+\.json$/.test(name));
  await expect.poll(exported, PATIENT).toBeDefined();
  const log = await readFile(join(application.home, (await exported()) ?? ''), 'utf8');
  expect(log).toContain('"status": "done"');
  expect(log).not.toContain('sesame');
  await button(page, 'Clear').click();
  await page.getByText('No records').waitFor();
});

test("an update is announced until its card is closed, and a plugin's emptied number gives its default back", async () => {
  const fields = [{ key: 'limit', type: 'number', label: 'Limit', defaultValue: 5 }];
  const application = await start({
    settings: { ui: { last_seen_version: '0.0.9' } },
    plugins: {
      counter: {
        manifest: { permissions: ['settings'] },
        page: `export default (context) => ({ onload() { context.ui.registerSettings({ id: 'main', title: 'Counter', fields: ${JSON.stringify(fields)} }); } });`,
      },
    },
  });
  let { page } = application;
  await page.getByText('See what changed').click();
  await button(page, 'Show more').click();
  await page.keyboard.press('Escape');
  await expect.poll(async () => (await stored(application)).ui.last_seen_version, PATIENT).not.toBe('0.0.9');

  await application.restart();
  page = application.page;
  await openSettings(page);
  const values = () => page.evaluate("bridge.pluginSettings.getAll('counter')");
  await field(page, 'Limit').fill('7');
  await expect.poll(values, PATIENT).toEqual({ limit: 7 });
  await field(page, 'Limit').fill('');
  await expect.poll(values, PATIENT).toEqual({});
  await page.keyboard.press('Tab');
  expect(await field(page, 'Limit').inputValue()).toBe('5');
  expect(await page.getByText('See what changed').count()).toBe(0);
});
