/*
 * Tests the window around the documents: theme, response panel, layout, drafts, saved state and
 * recovery from errors. The tests share one application and page and run in the order written, for
 * later ones start from what earlier ones leave, such as the selected tab, panel widths and open
 * panels. The helpers read the shared page at each call, so it has to be replaced after a restart.
 * Much is polled, because the page settles some time after the action.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { themeClassTokens } from '../apps/ui/src/core/theme/themeClassTokens';
import { Application } from './harness';

let application: Application;
let page: Page;
beforeAll(async () => {
  application = await Application.start({ files: { 'orders.md': '# Orders\n', 'users.md': '# Users\n' } });
  page = application.page;
});
afterAll(() => application.close());

/**
 * The expression is source text run in the page, and a promise it gives is awaited. Result is the
 * caller's word for the type; nothing checks it.
 */
const inPage = <Result>(expression: string): Promise<Result> => page.evaluate<Result>(expression);
const button = (name: string) => page.getByRole('button', { name, exact: true });

test('a main panel without tabs names the keys to begin with', async () => {
  const names = page.locator('#main-editor dt');
  await vi.waitFor(async () => expect(await names.count()).toBe(8), 10_000);
});

test('every class given to plugins has a colour, which follows the theme at once', async () => {
  const classNames = [...new Set(Object.values(themeClassTokens).flatMap((group) => Object.values(group)))];
  // The part before the first hyphen says which property to read: a class that begins with bg- is
  // judged by backgroundColor. The element has to be in the document meanwhile, as a detached one
  // has no computed colours.
  const colours = () =>
    inPage<string[]>(`${JSON.stringify(classNames)}.map((name) => {
      const element = document.body.appendChild(document.createElement('i'));
      element.className = name;
      const { color, backgroundColor, borderTopColor } = getComputedStyle(element);
      element.remove();
      return { text: color, bg: backgroundColor, border: borderTopColor }[name.split('-')[0]];
    })`);
  const dark = await colours();
  await inPage(`bridge.userSettings.set({ appearance: { theme: 'paper-light' } })`);
  await vi.waitFor(
    async () => expect(await inPage('document.documentElement.dataset.themeType')).toBe('light'),
    10_000,
  );
  const light = await colours();
  // Lists the classes whose colour stayed the same, so a failure names them.
  expect(classNames.filter((_, index) => dark[index] === light[index])).toEqual([]);
  await inPage(`bridge.userSettings.set({ appearance: { theme: 'cursor-dark' } })`);
});

test('each document has the response panel as it was left there', async () => {
  const isOpen = () => button('Toggle response panel').getAttribute('aria-pressed');
  const show = async (name: string) => {
    await page.getByRole('tab', { name, exact: true }).click();
    await page.getByRole('tab', { name, exact: true, selected: true }).waitFor();
  };
  await application.open('orders.md');
  await button('Toggle response panel').click();
  expect(await isOpen()).toBe('true');
  await application.open('users.md');
  // The button names where the panel would go, so the first round moves it to the bottom and the
  // second back to the right. In both rounds it stays open in orders.md and closed in users.md.
  for (const place of ['bottom', 'right']) {
    await vi.waitFor(async () => expect(await isOpen()).toBe('false'), 10_000);
    await show('orders.md');
    await vi.waitFor(async () => expect(await isOpen()).toBe('true'), 10_000);
    await button(`Move to ${place}`).click();
    await show('users.md');
  }
  await show('orders.md');
});

test('an editor keeps its history while the response panel moves', async () => {
  const text = await application.open('users.md');
  await text.focus();
  await page.keyboard.type('New ');
  await button('Toggle response panel').click();
  await button('Move to bottom').click();
  await text.focus();
  // Undo needs the history from before the moves; an editor built anew would have none, and the
  // typed word would stay.
  await page.keyboard.press('Control+z');
  expect(await text.innerText()).toMatch(/^# Users/);
  // The panel is closed in the next tab, and opens where it is moved to.
  await page.getByRole('tab', { name: 'orders.md', exact: true }).click();
  await button('Move to right').click();
  await button('Move to bottom').waitFor();
  expect(await button('Toggle response panel').getAttribute('aria-pressed')).toBe('true');
});

// Starts from what the test before leaves: orders.md selected, with its response panel open.
test('the layout comes back after a restart as it was left', async () => {
  const widthOfSidebar = async () => (await page.locator('#left-sidebar').boundingBox())?.width ?? 0;
  const handle = await page.getByRole('separator').first().boundingBox();
  await page.mouse.move(handle?.x ?? 0, 300);
  await page.mouse.down();
  await page.mouse.move(330, 300, { steps: 4 });
  await page.mouse.up();
  // With a precision of -1 the width may be less than 5 off, so 326 passes and 336 does not.
  expect(await widthOfSidebar()).toBeCloseTo(330, -1);
  await application.restart();
  page = application.page;
  expect(await widthOfSidebar()).toBeCloseTo(330, -1);
  await page.getByRole('tab', { name: 'orders.md', exact: true, selected: true }).waitFor();
  expect(await button('Toggle response panel').getAttribute('aria-pressed')).toBe('true');
});

test('a small window has room for each panel; what closes gives the keyboard back', async () => {
  const widthOf = async (id: string) => (await page.locator(`[id="${id}-panel"]`).boundingBox())?.width ?? 0;
  await page.setViewportSize({ width: 500, height: 600 });
  await vi.waitFor(async () => expect(await widthOf('persist-3-h')).toBeGreaterThan(290), 10_000);
  await button('Toggle left panel').click();
  await vi.waitFor(async () => expect(await widthOf('persist-1')).toBeCloseTo(200, -1), 10_000);
  expect(await button('Toggle response panel').getAttribute('aria-pressed')).toBe('false');
  await page.setViewportSize({ width: 1200, height: 800 });
  // 330 is the width dragged in the test before: the squeeze to about 200 did not replace it.
  await vi.waitFor(async () => expect(await widthOf('persist-1')).toBeCloseTo(330, -1), 10_000);

  // Reads the role attribute as a property, which is null where an element has just its built-in
  // role.
  const focusedRole = () => inPage('document.activeElement.role');
  await page.getByRole('tree', { name: 'Files' }).focus();
  await page.keyboard.press('Control+b');
  await vi.waitFor(async () => expect(await focusedRole()).toBe('textbox'), 10_000);
  await application.chooseMenu('Help', 'About');
  await button('OK').press('Escape');
  await vi.waitFor(async () => expect(await focusedRole()).toBe('textbox'), 10_000);
  // Brings the file tree back, which the next test clicks in.
  await button('Toggle left panel').click();
});

test('drafts of one name in two projects are asked about by their folders, and saved', async () => {
  const text = await application.open('orders.md');
  await text.focus();
  await page.keyboard.type('Draft ');
  const other = join(application.folder, 'other');
  await mkdir(other);
  await writeFile(join(other, 'orders.md'), 'Other');
  await inPage(`bridge.state.setActiveProject(${JSON.stringify(other)})`);
  await button('other').nth(1).waitFor();
  await page.getByRole('treeitem', { name: 'orders.md' }).dblclick();
  // Waits until the other project's editor has the focus; keys typed sooner could land elsewhere.
  await text.filter({ hasText: 'Other' }).and(page.locator(':focus')).waitFor();
  await page.keyboard.type('New ');
  // Not awaited yet, since the question comes up while quitting and has to be answered first.
  const quitting = application.quit();
  await page.getByText('• orders.md (project)\n• orders.md (other)').waitFor();
  await application.answer('Save All & Quit');
  await quitting;
  expect(await readFile(join(application.project ?? '', 'orders.md'), 'utf8')).toBe('Draft # Orders\n');
  expect(await readFile(join(other, 'orders.md'), 'utf8')).toBe('New Other');
});

test('windows go on where nothing can be kept, and an action that fails ends none', async () => {
  const states = join(application.userData, 'window-states');
  const empty = () => rm(states, { recursive: true, force: true });
  await empty();
  await application.quit();
  // A key without a value is no JSON, so reading the settings fails at the next start.
  await writeFile(join(application.userData, 'settings.json'), '{ "appearance": }');
  await application.restart();
  page = application.page;
  await page.getByText('settings.json could not be read').waitFor();
  await empty();
  // A file now stands where the folder was, so nothing can be written beneath that path.
  await writeFile(states, 'no folder, so that nothing can be kept there');
  await page.keyboard.press('Control+n');
  await page.getByRole('tab', { name: 'untitled.pelm', selected: true }).waitFor();
  await page.getByText('Open tabs may not come back').waitFor();

  const recent = join(application.userData, 'recent-paths.json');
  await rm(recent, { recursive: true, force: true });
  // A folder with something in it takes the file's place, so it can be neither read nor
  // overwritten as a file.
  await mkdir(join(recent, 'in the way'), { recursive: true });
  await page.keyboard.press('F10');
  for (const name of ['File', 'Open Recent', 'Clear Recently Opened']) {
    await page.getByRole('menuitem', { name, exact: true }).click();
  }
  await page.getByText('That did not work').first().waitFor();
  await inPage('bridge.files.showBulkDeleteMenu(null)');
  expect(await inPage('bridge.getVersion()')).toBeTruthy();
});

test('an error that takes the whole window tells of itself, and the window comes back', async () => {
  // In one step, since anything that draws the layout again in between would take the button away.
  await inPage(`(() => {
    globalThis.workingMatchMedia = matchMedia;
    matchMedia = () => { throw new Error('No layout today'); };
    document.querySelector('[aria-label="Toggle response panel"]').click();
  })()`);
  await page.getByRole('heading', { name: 'Plugin Error' }).waitFor();
  await page.getByText('No layout today').first().waitFor();
  // Has to come before Try Again, or the layout would throw once more. The void keeps the function
  // from becoming the result of the expression.
  await inPage('void (matchMedia = workingMatchMedia)');
  await button('Try Again').click();
  await button('Toggle left panel').waitFor();
});

test('markup that slips into the page runs nothing, while a plugin from memory does', async () => {
  // Each number stands for something that got to run: 1 the image's handler, 2 the script, 3 the
  // plugin's eval. Scripts made by createContextualFragment can run once inserted, unlike those
  // set through innerHTML. The handler would fire late, so the list is read after four policy
  // violations, or after five seconds without them.
  const ran = await inPage(`(async () => {
    globalThis.ran = [];
    const refused = new Promise((resolve) => {
      let count = 0;
      document.addEventListener('securitypolicyviolation', () => ++count === 4 && resolve());
    });
    const markup = '<img src="x.png" onerror="ran.push(1)"><script>ran.push(2)</script><base href="https://example.com/">';
    const holder = Object.assign(document.createElement('div'), { hidden: true });
    holder.append(document.createRange().createContextualFragment(markup));
    document.body.append(holder);
    const plugin = "try { eval('ran.push(3)') } catch { ran.push('plugin') }";
    await import(URL.createObjectURL(new Blob([plugin], { type: 'text/javascript' })));
    await Promise.race([refused, new Promise((resolve) => setTimeout(resolve, 5000))]);
    return [...ran, document.baseURI === location.href];
  })()`);
  // The plugin ran and its eval threw, the markup added no number, and the base element did not
  // change the base address.
  expect(ran).toEqual(['plugin', true]);
});
