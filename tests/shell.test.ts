import { spawn } from 'node:child_process';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Preventable, Shell, ShellWindow } from '@pelmor/shell';
import { createChromiumShell } from '@pelmor/shell/chromium';
import { build } from 'esbuild';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

let folder = '';
let shell: Shell;
let window: ShellWindow;
let browser: Browser;
let page: Page;

/** What the page's side of a test uses; tests know only Node's own names. */
interface PageGlobals {
  core: {
    invoke(channel: string, args: unknown[]): Promise<unknown>;
    send(channel: string, args: unknown[]): void;
    on(channel: string, listener: () => void): void;
  };
  document: { activeElement: { id: string } };
  screen: { width: number };
  seen: string[];
  addEventListener(name: 'keydown', listener: (event: { key: string }) => void): void;
}

const inFolder = (name: string) => join(folder, name);
const once = (subscribe: (listener: () => void) => unknown) =>
  new Promise<void>((resolve) => void subscribe(resolve));

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'pelmor-shell-'));
  await mkdir(inFolder('files/requests'), { recursive: true });
  await writeFile(inFolder('files/orders.pelm'), 'old');
  await writeFile(
    inFolder('index.html'),
    '<input id="field" autofocus><script type="module" src="page.js"></script>',
  );
  const sources = {
    page: "import { connectToCore } from '@pelmor/shell/page'; globalThis.core = await connectToCore();",
    dialogWindow: "import '../packages/shell/src/page/dialogWindow';",
  };
  for (const [name, contents] of Object.entries(sources)) {
    const stdin = { contents, resolveDir: import.meta.dirname };
    await build({
      stdin,
      outfile: inFolder(`${name}.js`),
      bundle: true,
      format: 'esm',
      conditions: ['browser'],
    });
  }
  Object.assign(process.env, {
    PELMOR_USER_DATA: inFolder('user-data'),
    PELMOR_HEADLESS: '1',
    PELMOR_DEBUG_PORT: '0',
  });
  shell = await createChromiumShell({
    version: '1.2.3',
    isPackaged: false,
    pageFolder: folder,
    dialogScript: inFolder('dialogWindow.js'),
    resources: folder,
  });
  shell.ipc.handle('echo', (_event, value: Record<string, unknown>) => ({
    value,
    seen: Object.values(value).map((held) => (held instanceof Uint8Array ? [...held] : String(held))),
  }));
  window = await shell.windows.create({ width: 900, height: 700 });
  window.page.load();
  await once((loaded) => window.page.on('finishedLoad', loaded));
  await drive();
});
afterAll(async () => {
  await browser?.close();
  for (const open of shell.windows.all()) open.destroy();
  await rm(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
});

async function drive(): Promise<void> {
  const [port] = (await readFile(inFolder('user-data/browser/DevToolsActivePort'), 'utf8')).split('\n');
  browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const [context] = browser.contexts();
  // Without a listener, the browser's own question would be answered for the shell.
  context?.on('dialog', () => {});
  page = context?.pages()[0] as Page;
}

test('bytes, and keys without a value, reach the core and come back', async () => {
  const answer = await page.evaluate(async () => {
    const { core } = globalThis as unknown as PageGlobals;
    const sent = { removed: undefined, nothing: null, body: new Uint8Array([1, 2]) };
    const { value, seen } = (await core.invoke('echo', [sent])) as { value: typeof sent; seen: unknown[] };
    return { seen, keys: Object.keys(value), nothing: value.nothing, bytes: [...value.body] };
  });
  expect(answer).toEqual({
    seen: ['undefined', 'null', [1, 2]],
    keys: ['removed', 'nothing', 'body'],
    nothing: null,
    bytes: [1, 2],
  });
});

test('a large answer keeps its place before later pushes, and fails its call when it is lost', async () => {
  shell.ipc.handle('large', ({ reply }) => {
    setImmediate(() => reply('later'));
    return 'é'.repeat(2_000_000);
  });
  const ask = () =>
    page.evaluate(async () => {
      const { core } = globalThis as unknown as PageGlobals;
      const seen: unknown[] = [];
      const pushed = new Promise<unknown>((resolve) => core.on('later', () => resolve(seen.push('later'))));
      const read = async () => await core.invoke('large', []);
      seen.push(await read().then((text) => text === 'é'.repeat(2_000_000), String));
      if (seen[0] === true) await pushed;
      return seen;
    });
  expect(await ask()).toEqual([true, 'later']);
  await page.route('**/shell/bytes/*', (route) => route.abort(), { times: 1 });
  expect(await ask()).toContain('Error: The application does not answer.');
  expect(await ask()).toEqual([true, 'later']);
});

test('a page is behind until it has taken in what it was sent', async () => {
  for (const lengths of [[2_000_000], Array(2000).fill(1000), [2_000_000]]) {
    for (const length of lengths) window.page.send('much', 'x'.repeat(length));
    await expect.poll(() => window.page.isBehind(), { interval: 0 }).toBe(true);
    await expect.poll(() => window.page.isBehind()).toBe(false);
  }
});

test('a page of another origin reaches neither the page nor the bridge', async () => {
  const stranger = createServer((_request, response) => {
    response.setHeader('Content-Type', 'text/html');
    response.end(`<script>
      const read = fetch('http://pelmor.localhost/').then((response) => response.text(), () => 'refused');
      const opened = new Promise((resolve) => {
        const socket = new WebSocket('ws://pelmor.localhost/shell/bridge');
        socket.onopen = () => resolve('opened');
        socket.onerror = () => resolve('refused');
      });
      Promise.all([read, opened]).then((reached) => parent.postMessage(reached, '*'));
    </script>`);
  });
  await once((listening) => stranger.listen(0, '127.0.0.1', listening));
  const { port } = stranger.address() as AddressInfo;
  // The page's policy lets no such frame load; the server must refuse it even so.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Page.enable');
  await devtools.send('Page.setBypassCSP', { enabled: true });
  await Promise.all([page.waitForEvent('load'), window.page.reload()]);
  const reached = await page.evaluate(`new Promise((resolve) => {
    addEventListener('message', ({ data }) => resolve(data));
    const frame = document.createElement('iframe');
    frame.src = 'http://127.0.0.1:${port}/';
    document.body.append(frame);
  })`);
  stranger.close();
  expect(reached).toEqual(['refused', 'refused']);
});

test('a key of the core reaches neither the page nor the browser', async () => {
  const pressed: string[] = [];
  const releases = [window.page.on('beforeKey', ({ key }) => void pressed.push(key))];
  window.page.takeKeys(['CmdOrCtrl+N', 'F12'], { 'CmdOrCtrl+F': ['menu:find'] });
  await page.evaluate(() => {
    const globals = globalThis as unknown as PageGlobals;
    globals.seen = [];
    globals.addEventListener('keydown', ({ key }) => void globals.seen.push(key));
    globals.core.on('menu:find', () => void globals.seen.push('find'));
  });
  for (const key of ['Control+n', 'F12', 'Control+w', 'Control+r', 'Control+f', 'x'])
    await page.keyboard.press(key);
  await expect.poll(() => pressed).toEqual(['n', 'F12']);
  const seen = await page.evaluate(() => (globalThis as unknown as PageGlobals).seen);
  expect(seen.filter((key) => key !== 'Control')).toEqual(['w', 'r', 'find', 'x']);
  for (const release of releases) release();
});

test('a box is answered by keys alone, and gives the focus back', async () => {
  await page.focus('#field');
  const answer = shell.dialogs.message(window, {
    type: 'warning',
    buttons: ['Save All & Close', "Don't Save", 'Cancel'],
    defaultId: 0,
    cancelId: 2,
    title: 'Unsaved Changes',
    message: '"orders" has unsaved changes.',
  });
  await page.getByRole('dialog', { name: 'Unsaved Changes' }).waitFor();
  await page.keyboard.press('d');
  await page.keyboard.press('Enter');
  expect(await answer).toBe(1);
  expect(await page.evaluate(() => (globalThis as unknown as PageGlobals).document.activeElement.id)).toBe(
    'field',
  );
});

test('saving over a file asks first, and a typed path leads into its folder', async () => {
  const chosen = shell.dialogs.save(window, { defaultPath: inFolder('files/orders.pelm') });
  const chooser = page.getByRole('dialog', { name: 'Save As' });
  await chooser.getByRole('button', { name: 'Save' }).click();
  const replacing = page.getByRole('dialog', { name: '"orders.pelm" already exists.' });
  await replacing.getByRole('button', { name: 'Cancel' }).click();
  await chooser.getByLabel('Name', { exact: true }).fill('requests/login.pelm');
  await page.keyboard.press('Enter');
  expect(await chosen).toBe(inFolder('files/requests/login.pelm'));
});

async function pressCloseButton(): Promise<void> {
  const asked = once((listener) => window.on('close', listener));
  await page.close({ runBeforeUnload: true });
  await asked;
}

test.each([
  ['a command', () => page.keyboard.press('Control+s')],
  ["the window's close button", pressCloseButton],
])('letters that a slow page types behind %s hold up no dialog', async (_name, ask) => {
  const release = window.on('close', (event) => event.prevent());
  await page.focus('#field');
  await page.keyboard.type('a');
  await ask();
  await page.evaluate(`{
    window.setNormalTimeout = setTimeout;
    window.setTimeout = (work, delay) => (delay > 1000 ? 0 : setNormalTimeout(work, delay));
    document.activeElement.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true }));
  }`);
  const chosen = shell.dialogs.save(window, {});
  await page.getByRole('dialog', { name: 'Save As' }).waitFor({ timeout: 10_000 });
  await page.evaluate('window.setTimeout = setNormalTimeout');
  await page.keyboard.press('Escape');
  expect(await chosen).toBeNull();
  release();
});

test('what is typed before the folder is listed stays', async () => {
  // The listing comes with a later task.
  await page.evaluate(`{
    const { showModal } = HTMLDialogElement.prototype;
    HTMLDialogElement.prototype.showModal = function () {
      HTMLDialogElement.prototype.showModal = showModal;
      this.showModal();
      queueMicrotask(() => {
        document.execCommand('insertText', false, 'harbour');
        this.querySelector('[aria-label="New folder"]').click();
        document.execCommand('insertText', false, 'docks');
      });
    };
  }`);
  const chosen = shell.dialogs.save(window, { defaultPath: inFolder('files/untitled.pelm') });
  const chooser = page.getByRole('dialog', { name: 'Save As' });
  await chooser.getByRole('option', { name: 'requests' }).waitFor();
  await page.keyboard.press('Enter');
  await expect.poll(() => chooser.getByLabel('Path').inputValue()).toBe(inFolder('files/docks'));
  await page.keyboard.press('Enter');
  expect(await chosen).toBe(inFolder('files/docks/harbour.pelm'));
});

test('a path that is typed into the list of folders is chosen without Enter', async () => {
  const chosen = shell.dialogs.open(window, { kind: 'folder', defaultPath: inFolder('files') });
  const chooser = page.getByRole('dialog', { name: 'Open Folder' });
  await chooser.getByRole('option', { name: 'requests' }).waitFor();
  await page.keyboard.type(inFolder('files/requests'));
  await chooser.getByRole('button', { name: 'Choose' }).click();
  expect(await chosen).toEqual([inFolder('files/requests')]);
});

test('a folder of thousands of files is listed without sizes, not with wrong ones', async () => {
  const many = inFolder('many');
  await mkdir(many);
  const names = Array.from({ length: 5001 }, (_, index) => `file${index}`);
  await Promise.all(names.map((name) => writeFile(join(many, name), 'text')));
  const chosen = shell.dialogs.open(window, { kind: 'file', defaultPath: many });
  const chooser = page.getByRole('dialog', { name: 'Open File' });
  await chooser.getByRole('option', { name: '4 B' }).first().waitFor();
  expect(await chooser.getByText('0 B', { exact: true }).count()).toBe(0);
  await page.keyboard.press('Escape');
  await chosen;
});

test('the window of a page that hangs is asked about in a window of its own', async () => {
  const begins = once((listener) => shell.ipc.on('hangs', listener));
  const hanging = page.evaluate(() => {
    (globalThis as unknown as PageGlobals).core.send('hangs', []);
    const end = Date.now() + 4000;
    while (Date.now() < end);
  });
  await begins;
  const answer = shell.dialogs.message(window, {
    type: 'warning',
    buttons: ['Wait', 'Close Anyway'],
    title: 'Unsaved Changes',
    message: 'A window does not answer, so it may have unsaved changes.',
    detail: 'Going ahead will lose any changes that it holds.',
  });
  const boxes = () =>
    page
      .context()
      .pages()
      .filter((open) => open.url().includes('/shell/dialog'));
  await expect.poll(boxes, { timeout: 10_000 }).toHaveLength(1);
  const hidden = () =>
    boxes()[0]
      ?.getByText('Going ahead')
      .evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight);
  await expect.poll(hidden).toBe(0);
  await boxes()[0]?.getByRole('button', { name: 'Close Anyway' }).click();
  expect(await answer).toBe(1);
  await hanging;
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
});

test('a close that the core holds back leaves the window and its page as they were', async () => {
  await page.fill('#field', 'typed');
  const hold = (event: Preventable) => event.prevent();
  const release = window.on('close', hold);
  const asked = once((listener) => window.on('close', listener));
  await page.close({ runBeforeUnload: true });
  await asked;
  expect(window.isDestroyed()).toBe(false);
  expect(await page.inputValue('#field')).toBe('typed');

  // The developer tools reload in this way, which is no close.
  const reloads = once((listener) => window.page.on('reloadRequested', listener));
  const devtools = await page.context().newCDPSession(page);
  devtools.send('Page.reload').catch(() => {});
  await reloads;
  release();
  expect(window.isDestroyed()).toBe(false);
  expect(await page.inputValue('#field')).toBe('typed');
});

test('a window whose screen is gone comes into sight', async () => {
  const away = await shell.windows.create({ x: 9000, y: -900, width: 300, height: 200 });
  away.page.load();
  const width = await page.evaluate(() => (globalThis as unknown as PageGlobals).screen.width);
  await expect.poll(away.getBounds).toEqual({ x: width - 300, y: 0, width: 300, height: 200 });
  away.destroy();
});

test('a page that crashed comes back, and is one like any other', async () => {
  const loaded = once((listener) => window.page.on('finishedLoad', listener));
  const session = await page.context().newCDPSession(page);
  session.send('Page.crash').catch(() => {});
  await loaded;
  expect(window.page.isCrashed()).toBe(false);
});

test('all windows come back after the browser was killed', async () => {
  const load = ({ page: loading }: ShellWindow) => once((loaded) => loading.on('finishedLoad', loaded));
  const second = await shell.windows.create({ width: 600, height: 400 });
  second.page.load();
  await load(second);
  const { pid } = await processOfBrowser();
  const loaded = Promise.all([window, second].map(load));
  process.kill(pid, 'SIGKILL');
  await loaded;
  await drive();
  const widths = () =>
    Promise.all(
      page
        .context()
        .pages()
        .map((open) => open.evaluate('outerWidth')),
    );
  await expect.poll(widths, { timeout: 10_000 }).toEqual(expect.arrayContaining([900, 600]));
  expect(window.isDestroyed()).toBe(false);
  expect(
    await page.evaluate(() => (globalThis as unknown as PageGlobals).core.invoke('echo', [{}])),
  ).toBeTruthy();
  second.destroy();
});

async function processOfBrowser(): Promise<{ pid: number }> {
  const session = await browser.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  return { pid: processInfo.find(({ type }) => type === 'browser')?.id ?? 0 };
}

test('one instance keeps the lock; another hands over what it was started with; a killed one loses it', async () => {
  const start = (name: string) => {
    const script = `
      import { createChromiumShell } from '@pelmor/shell/chromium';
      const shell = await createChromiumShell({ version: '1', isPackaged: false, pageFolder: '', dialogScript: '', resources: '' });
      const tell = (_argv, folder, data) => console.log(JSON.stringify({ folder, data }));
      console.log(String(await shell.app.lock({ args: ['${name}'] })));
      process.stdin.once('data', () => shell.app.on('secondLaunch', tell));`;
    const env = { ...process.env, PELMOR_USER_DATA: inFolder('locked') };
    const child = spawn('node', ['--import', 'tsx', '--input-type=module', '-e', script], { env });
    const lines: string[] = [];
    child.stdout.on('data', (text) => lines.push(...String(text).trim().split('\n')));
    return { child, lines };
  };
  const first = start('first');
  await expect.poll(() => first.lines, { timeout: 10_000 }).toEqual(['true']);
  const second = start('second');
  await expect.poll(() => second.lines, { timeout: 10_000 }).toEqual(['false']);
  // Handed over before anybody could act on it.
  first.child.stdin.write('listen');
  await expect
    .poll(() => first.lines[1])
    .toBe(JSON.stringify({ folder: process.cwd(), data: { args: ['second'] } }));
  first.child.kill('SIGKILL');
  second.child.kill('SIGKILL');
  const third = start('third');
  await expect.poll(() => third.lines, { timeout: 10_000 }).toEqual(['true']);
  third.child.kill('SIGKILL');
});
