import { execFileSync } from 'node:child_process';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { Application } from './harness';

let application: Application;
let other: string;
beforeAll(async () => {
  application = await Application.start({
    files: { 'notes.txt': 'of main' },
    // Or quitting would ask about what is typed here.
    settings: { editor: { auto_save: true, auto_save_delay: 1 } },
  });
  other = join(application.folder, 'other');
  await mkdir(other);
});
// What a test that failed held back would hold back the next, too.
afterEach(() => application.hold({}));
afterAll(() => application.close());

const inPage = <Result>(page: Page, expression: string): Promise<Result> => page.evaluate<Result>(expression);
const projectOf = (page: Page) => inPage<string>(page, 'bridge.state.get().then((s) => s.activeDirectory)');

async function boundsOf(page: Page) {
  const session = await page.context().newCDPSession(page);
  const { windowId, bounds } = await session.send('Browser.getWindowForTarget');
  return { session, windowId, bounds };
}

test('a checkout of another branch shows its text, and is told once', async () => {
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...args], {
      cwd: application.project ?? '',
    });
  git('init', '-q', '-b', 'main');
  for (const branch of ['main', 'side']) {
    if (branch !== 'main') git('checkout', '-qb', branch);
    await writeFile(join(application.project ?? '', 'notes.txt'), `of ${branch}`);
    git('add', '.');
    git('commit', '-qm', branch);
  }
  const { page } = application;
  const text = await application.open('notes.txt');
  await expect.poll(() => text.innerText()).toContain('of side');
  // Each tag is an event of its own, so that nothing before it can come later.
  await inPage(
    page,
    `bridge.request.listenSecure('git:changed', (_, { path }) => told.push(path)); told = []`,
  );
  const told = () => inPage<string[]>(page, 'told');
  const tag = async (name: string) => {
    git('tag', name);
    await expect.poll(async () => (await told()).at(-1), { timeout: 10_000 }).toContain(name);
  };
  await tag('before');
  await inPage(page, 'told = []');

  git('checkout', '-q', 'main');
  await expect.poll(() => text.innerText(), { timeout: 10_000 }).toContain('of main');
  await expect.poll(told, { timeout: 10_000 }).toHaveLength(1);
  await tag('after');
  expect(await told()).toHaveLength(2);
});

test('responses at the bottom come back after the terminals of another project', async () => {
  const { page, project } = application;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const isOpen = () => button('Toggle response panel').getAttribute('aria-pressed');
  const show = (folder: string | null) =>
    inPage(page, `bridge.state.setActiveProject(${JSON.stringify(folder)})`);
  await application.open('notes.txt');
  await button('Toggle response panel').click();
  await button('Move to bottom').click();
  await show(other);
  // It has no tab, and so no response.
  await expect.poll(isOpen, { timeout: 10_000 }).toBe('false');
  await button('Toggle terminal').click();
  await page.locator('.xterm textarea:focus').waitFor({ state: 'attached' });
  await show(project);
  await expect.poll(isOpen, { timeout: 10_000 }).toBe('true');
});

test.each(['notes.txt', 'words.pelm'])('a sentence in %s never goes on in the next project', async (name) => {
  const { page, project } = application;
  await writeFile(join(project ?? '', name), 'of main');
  await writeFile(join(other, name), 'of other');
  const text = page.getByRole('tabpanel', { name, exact: true }).getByRole('textbox').first();
  const open = async (folder: string, content: string) => {
    await inPage(page, `bridge.state.setActiveProject(${JSON.stringify(folder)})`);
    await page
      .getByRole('button', { name: basename(folder), exact: true })
      .first()
      .waitFor();
    await page.getByRole('treeitem', { name }).dblclick();
    await expect.poll(() => text.innerText()).toBe(content);
  };
  await open(other, 'of other');
  await open(project ?? '', 'of main');

  await text.click();
  await application.hold({ 'state:': 60_000 });
  await page.keyboard.press('Control+Alt+o');
  await page.keyboard.type('other');
  await page.getByRole('option', { name: 'other' }).first().waitFor();
  await page.keyboard.press('Enter');
  await page.keyboard.type('It goes on ');
  await expect.poll(() => text.innerText()).toContain('It goes on');
  await application.hold({ 'state:': 700, 'tab:': 700 });
  await page.keyboard.type('until after the other project has come.', { delay: 120 });
  await application.hold({});
  await expect.poll(() => projectOf(page)).toBe(other);
  await expect.poll(() => text.innerText()).toBe('of other');
  // Whoever then types means what shows there.
  await text.and(page.locator(':focus')).waitFor();
  await page.keyboard.type('new ');
  await expect.poll(() => text.innerText()).toContain('new ');
  await inPage(page, `bridge.state.setActiveProject(${JSON.stringify(project)})`);
  await expect.poll(() => text.innerText()).toContain('It goes on');
});

test('whoever comes back before the next project has come goes on at once', async () => {
  const { page, project } = application;
  const text = await application.open('notes.txt');
  await application.hold({ 'state:getPanelTabs': 60_000 });
  for (const folder of [other, project ?? '']) {
    await inPage(page, `bridge.state.setActiveProject(${JSON.stringify(folder)})`);
    await expect.poll(() => page.title()).toContain(basename(folder));
  }
  await text.click({ timeout: 5000 });
  await page.keyboard.type('back ');
  await expect.poll(() => text.innerText()).toContain('back ');
});

test('what waits behind quick open for a file is never typed into the next project', async () => {
  const { page, project } = application;
  await writeFile(join(project ?? '', 'late.txt'), '');
  await writeFile(join(other, 'next.txt'), '');
  await inPage(page, `bridge.state.setActiveProject(${JSON.stringify(other)})`);
  await page.getByRole('treeitem', { name: 'next.txt' }).dblclick();
  const text = page.getByRole('tabpanel', { name: 'next.txt', exact: true }).getByRole('textbox');
  await text.waitFor();
  await inPage(page, `bridge.state.setActiveProject(${JSON.stringify(project)})`);
  await page.getByRole('treeitem', { name: 'late.txt' }).waitFor();

  await application.hold({ 'state:addPanelTab': 60_000 });
  await page.keyboard.press('Control+p');
  await page.keyboard.type('late.txt');
  await page.getByRole('option', { name: 'late.txt' }).first().waitFor();
  await page.keyboard.press('Enter');
  await page.keyboard.type('behind');
  // Beside the dialog, which closes it.
  await page.mouse.click(5, 500);
  await inPage(page, `bridge.state.setActiveProject(${JSON.stringify(other)})`);
  await text.click();
  await application.hold({});
  await page.waitForTimeout(1000);
  await page.keyboard.type('last');
  // Saved, or quitting would ask about it.
  await expect.poll(() => readFile(join(other, 'next.txt'), 'utf8'), { timeout: 10_000 }).toBe('last');
  expect(await text.innerText()).toBe('last');
});

test('two windows come back with their projects, where they were', async () => {
  await inPage(application.page, `bridge.state.setActiveProject(${JSON.stringify(application.project)})`);
  await application.startAgain(other, '.');
  await expect.poll(() => application.pages, { timeout: 10_000 }).toHaveLength(2);
  const shows = async () => {
    const places = await Promise.all(
      application.pages.map(async (page): Promise<[string, object]> => {
        await page.waitForSelector('#main-editor');
        return [await projectOf(page), (await boundsOf(page)).bounds];
      }),
    );
    return Object.fromEntries(places);
  };
  await expect
    .poll(async () => Object.keys(await shows()).sort())
    .toEqual([other, application.project].sort());

  for (const page of application.pages) {
    if ((await projectOf(page)) === other) await inPage(page, 'bridge.mainwindow.maximize()');
    else {
      const { session, windowId } = await boundsOf(page);
      const bounds = { left: 60, top: 40, width: 900, height: 640 };
      await session.send('Browser.setWindowBounds', { windowId, bounds });
    }
  }
  const before = await shows();
  await application.restart();
  await expect.poll(() => application.pages, { timeout: 10_000 }).toHaveLength(2);
  await expect.poll(shows, { timeout: 10_000 }).toEqual(before);
});
