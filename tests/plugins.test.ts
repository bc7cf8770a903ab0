/*
 * Runs the application with small plugins, many of them broken on purpose, and checks that
 * documents, menus and the other plugins keep working. A plugin is given as source text, so its
 * code runs in the application and not in the test; values pass between the two through `window`
 * and `page.evaluate`. `start` sets the application and the page that the helpers share, so it
 * comes first in each test. Steps that make the plugins load again go through `reloadBy`, which
 * waits for that load to end.
 */
import { readdir, readFile } from 'node:fs/promises';
import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import type { CommunityPlugin } from './communityPlugins';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';

let application: Application;
let page: Page;
afterEach(() => application.close());

async function start(
  files: Record<string, string> | undefined,
  plugins: Record<string, CommunityPlugin | string> = {},
) {
  application = await Application.start({ files, plugins });
  page = application.page;
}

const SOON = { timeout: 10_000 };
/**
 * Reads the project's file itself, which can lag behind a save. The tests therefore poll it first.
 */
const onDisk = (name: string) => readFile(join(application.project ?? '', name), 'utf8');
const STORE = `__pelmor_shims__['@/plugins'].usePluginStore`;

/** Runs an expression in the page, and waits for the load of the plugins that it causes. */
const reloadBy = (cause: string) =>
  page.evaluate(`new Promise((done) => {
    ${STORE}.subscribe((now, before) => now.isInitialized && !before.isInitialized && done());
    ${cause};
  })`);
/**
 * Resolves after the plugins have loaded again, so the next step sees the new state.
 */
const setEnabled = (id: string, enabled: boolean) =>
  reloadBy(`bridge.extensions.setEnabled('${id}', ${enabled})`);

/**
 * This text is also compared with the saved file, so its spaces and line breaks have to be just as
 * the application writes them.
 */
const requestTo = (url: string) =>
  `\`\`\`pelm\n---\ntype: request\nattrs:\n  uid: r1\ncontent:\n  - type: method\n    content: GET\n  - type: url\n    content: ${url}\n---\n\`\`\`\n`;

/**
 * A plugin with a part in the page and one in the core. The core registers `next`, which the page
 * calls as `ext:stamp:next` to fill the header. The address comes from `window.address`, because
 * the server's port is known only at run time. `hookRuns` counts the runs of the hook, and
 * `onunload` throws so that each reload also has to get past a failing unload.
 */
const stamp = {
  manifest: { capabilities: { blocks: { owns: ['stamp'], requests: ['stamp'] } } },
  core: `module.exports = ({ ipc }) => ({ onload: () => ipc.handle('next', () => 'from the core') });`,
  page: `
    import { useState } from 'react';
    import { findNode, UIExtension } from '@pelmor/sdk';
    export default ({ ui }) => new (class extends UIExtension {
      onload(context) {
        this._setContext(context);
        const Header = () => <ui.components.RequestBlockHeader title={useState('Stamp block')[0]} />;
        const addNodeView = () => ui.blockView({ Header });
        this.registerBlock(window.tiptap.core.Node.create({ name: 'stamp', group: 'block', atom: true, addNodeView,
          renderHTML: () => ['div'] }));
        this.registerSlashCommand({ name: 'stamp', label: 'Stamp', slash: '/stamp',
          action: (editor) => editor.commands.insertContent({ type: 'stamp' }) });
        context.onBuildRequest((request) => ({ ...request, method: 'GET', url: window.address }));
        this.registerPipelineHook('request-compilation', async ({ editor, addHeader }) => {
          window.hookRuns = (window.hookRuns ?? 0) + 1;
          if (findNode(editor.getJSON(), 'stamp')) addHeader('X-Stamp', await bridge.ipc.invoke('ext:stamp:next'));
        });
      }
      onunload() { throw new Error('Out of ink'); }
    })();`,
};

/** Its checks crash. */
const checker = {
  page: `export default (context) => ({ onload() {
    context.pipeline.registerHook('post-processing', () => { throw new Error('Out of order'); });
    context.onProcessResponse(() => { throw new Error('Out of paper'); });
    context.registerResponsePanelSection({ id: 'checks', label: 'Checks', component: () => null,
      hasResults: () => false, subscribe: () => { throw new Error('Out of ink'); } });
  } });`,
};

test('a minified plugin adds a block and a header; reloads keep unsaved text and run its hook once', async () => {
  const received: IncomingHttpHeaders[] = [];
  // `push` returns the new length, so the first response is `1`. The headers are kept for the
  // check below.
  const server = createServer(({ headers }, response) => response.end(String(received.push(headers))));
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  onTestFinished(() => void server.close());
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  await start({ 'a.pelm': 'Notes\n' }, { stamp, checker });
  // The plugin reads the address when the request is built, so it is enough to set it before
  // sending.
  await page.evaluate(`window.address = '${url}'`);

  const editor = await application.open('a.pelm');
  await editor.getByText('Notes').click();
  await page.keyboard.press('End');
  await page.keyboard.type('\n/stamp');
  await page.getByRole('option', { name: 'Stamp' }).click();
  await editor.getByText('Stamp block').waitFor();
  // Each round types a word and reloads without saving. The next round finds `Notes` again, and
  // after the third the line must hold all three words.
  for (const word of [' one', ' two', ' three']) {
    await editor.getByText('Notes').click();
    await page.keyboard.press('End');
    await page.keyboard.type(word);
    await reloadBy(`dispatchEvent(new Event('pelmor:reloadPlugins'))`);
  }
  await editor.getByText('Notes one two three').click();
  await page.keyboard.press('Control+Enter');
  // An array has to match in length too, so a second request would make this fail.
  await expect.poll(() => received, SOON).toMatchObject([{ 'x-stamp': 'from the core' }]);
  // The plugin has been loaded four times by now, once at the start and three times in the loop.
  // Hooks left over from earlier loads would make the count higher than 1.
  expect(await page.evaluate('hookRuns')).toBe(1);
  // The other plugin throws in three places, and each failure has to be shown without stopping the
  // request.
  await page.getByText('"checker" failed while it was checking the response: Out of order').waitFor();
  await page.getByText('Out of paper').waitFor();
  await page.getByText('The response section "checks" doesn\'t work').waitFor();
});

test('the blocks of a disabled plugin are saved unchanged, and edits of other files can still be undone', async () => {
  const request = requestTo('https://example.com/users');
  await start({ 'a.pelm': `Notes\n\n${request}`, 'a.txt': 'Words' });
  const editor = await application.open('a.pelm');
  // The request's block now belongs to a plugin that is off, while the text around it is edited
  // and saved.
  await setEnabled('pelmor-rest-api', false);
  await editor.getByText('Notes').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' and more');
  await page.keyboard.press('Control+s');
  await expect.poll(() => onDisk('a.pelm'), SOON).toContain('Notes and more');
  // The whole block is compared, so even a changed space in it would fail.
  expect(await onDisk('a.pelm')).toContain(request);
  const code = await application.open('a.txt');
  await code.focus();
  await page.keyboard.type('More ');
  // Loading the plugins again must not cost the open text file its undo history, so the next key
  // still has to take back `More `.
  await setEnabled('pelmor-rest-api', true);
  await page.keyboard.press('Control+z');
  await expect.poll(() => code.innerText()).toBe('Words');
  await (await application.open('a.pelm')).getByText('https://example.com/users').waitFor();
});

/**
 * The tab is registered before `rest` runs. A plugin that fails in `rest` has therefore already
 * added something, which has to be taken back.
 */
const withTab = (id: string, rest: string) => ({
  page: `export default (context) => ({
    onload() {
      context.registerSidebarTab('left', { id: '${id}', title: '${id} tab', component: () => <p>${id} view</p> });
      ${rest}
    },
  });`,
});

test('a section takes one request, also of a community plugin or a disabled one', async () => {
  await start({ 'a.pelm': 'Notes\n' }, { stamp });
  const document = await DocumentDriver.open(application, 'a.pelm');
  // The type `mcp-request` in the loop below then has no plugin that is switched on, and still has
  // to count as a request.
  await setEnabled('pelmor-mcp', false);
  await document.text.focus();
  await document.paste('block://{"type":"stamp"}');
  // The document already holds a stamp, so all five types lead to the same question, the stamp
  // itself included. Cancelling leaves the document as it was for the next round.
  for (const type of ['stamp', 'gqlquery', 'mcp-request', 'socket-request', 'request']) {
    await document.paste(`block://{"type":"${type}"}`);
    await page.getByText('A stamp block already exists in this document.').waitFor(SOON);
    await application.answer('Cancel');
    await document.text.focus();
  }
  // The slash menu follows the same rule, but shows its option as disabled instead of asking.
  await page.keyboard.type('/graphql');
  await expect
    .poll(() => page.getByRole('option', { name: 'GraphQL' }).first().getAttribute('aria-disabled'))
    .toBe('true');
});

test('plugins that throw, hang or lack a permission are named and leave nothing, and the rest works', async () => {
  // Four of these can't load: one throws, one returns a promise that never settles, one uses
  // events without the permission, and one has a regular expression that isn't closed. `sound` has
  // no fault, and `painter` loads but throws when its tab is drawn.
  await start(undefined, {
    thrower: withTab('thrower', `throw new Error('Out of order');`),
    sleeper: withTab('sleeper', `window.late = context; return new Promise(() => {});`),
    nosy: withTab('nosy', `context.events.on('file:saved', () => {});`),
    mistyped: withTab('mistyped', 'window.sign = /(/;'),
    sound: withTab('sound', ''),
    painter: withTab('painter', '').page.replace('<p>painter view</p>', 'null.colour'),
  });
  for (const [id, reason] of [
    ['thrower', 'Out of order'],
    ['sleeper', 'did not load within 10 seconds'],
    ['nosy', 'requires the "events" permission'],
    ['mistyped', 'syntax error in line 1, column'],
  ])
    await page
      .getByRole('listitem')
      .filter({ hasText: `"${id}" could not be loaded` })
      .getByText(reason ?? '')
      .waitFor();
  // `sleeper` kept its context in `window.late`. A call through it after the time has run out must
  // add no tab, which the list at the end confirms.
  await page.evaluate(`late.registerSidebarTab('left', { id: 'late' })`);
  await page.getByRole('tab', { name: 'sound tab' }).click();
  await page.getByText('sound view').waitFor();
  await page.getByRole('tab', { name: 'painter tab' }).click();
  await page.getByText('A part of the plugin "painter" failed to render').waitFor();
  // The lists have to be equal, so a tab left by any of the failed plugins would show here.
  expect(await page.evaluate(`${STORE}.getState().sidebar.left.map(({ id }) => id)`)).toEqual([
    'sound',
    'painter',
  ]);
});

test("the menus of a document outlive a plugin's broken functions", async () => {
  const broken = `export default (context) => ({ onload() {
    const fail = () => { throw new Error('Out of order'); };
    context.registerBlockOutlineMeta({ paragraph: { label: 'Text', icon: 'Star', docsUrl: fail } });
    context.registerContextMenu({ id: 'a', surface: 'block', label: 'Stamp', icon: fail, action: fail });
    context.addPelmorSlashCommand({ name: 'nameless' });
  } });`;
  // The plugin registers a context menu, so its manifest asks for that permission.
  const manifest = { permissions: ['contextMenus'] };
  await start({ 'a.pelm': 'Notes\n' }, { broken: { page: broken, manifest } });
  const editor = await application.open('a.pelm');
  await editor.getByText('Notes').click();
  // The menu has to open although the functions for the item's icon and for the documentation link
  // throw.
  await page.keyboard.press('Control+.');
  await page.getByRole('menuitem', { name: 'Stamp' }).click();
  await page.getByRole('listitem').filter({ hasText: '"Stamp" failed' }).getByText('Out of order').waitFor();
  await editor.getByText('Notes').click();
  await page.keyboard.press('End');
  // The plugin's slash command has a name but no label. Searching the slash menu must still get
  // past it to the heading.
  await page.keyboard.type('\n/h1');
  await page.getByRole('option', { name: 'Heading 1' }).waitFor();
});

test('a plugin that breaks the window can be disabled and uninstalled from the error screen', async () => {
  // The getter throws whenever the tab's id is read. The tab is put into the store by a later
  // call, so the plugin itself loads without an error.
  const breaker = `export default (context) => ({ onload() {
    const broken = { get id() { return null.id; } };
    window.breakWindow = () => ${STORE}.setState({ sidebar: { left: [broken], right: [] } });
  } });`;
  await start(undefined, { sound: withTab('sound', ''), breaker: { page: breaker } });
  await page.evaluate('breakWindow()');
  const culprits = page.getByRole('alert').getByRole('listitem');
  // The list must have a single entry, so `sound` must not be blamed as well.
  await expect.poll(() => culprits.allInnerTexts(), SOON).toEqual([expect.stringContaining('breaker')]);
  // `reloadBy` is called with an empty cause and comes first, so that it is already listening when
  // the click sets off the load. Awaited after the click, it could miss a quick one.
  await Promise.all([reloadBy(''), page.getByRole('button', { name: 'Disable' }).click()]);
  await Promise.all([reloadBy(''), page.getByRole('button', { name: 'Uninstall' }).first().click()]);
  // Uninstalling has to remove the folder and not just the entry on the screen.
  expect(await readdir(join(application.userData, 'plugins/community'))).not.toContain('breaker');
  await page.getByRole('button', { name: 'Try Again' }).click();
  await page.getByRole('tab', { name: 'sound tab' }).waitFor();
});

test('documents open beside a plugin whose blocks or actions are broken', async () => {
  // The content names a node type that doesn't exist, so the editor can't build a schema with this
  // block. The document has to open without it.
  const blocks = `export default (context) => ({ onload: () => context.registerPelmorExtension(
    window.tiptap.core.Node.create({ name: 'card', group: 'block', content: 'nowhere+' })) });`;
  // This plugin loads normally and throws when its action is drawn, so the failure falls in
  // another place than that of `blocks`.
  const action = `const component = () => { throw new Error('Out of order'); };
    export default (context) => ({ onload: () => context.registerEditorAction({ id: 'broken', component }) });`;
  await start({ 'a.pelm': 'Notes', 'a.txt': 'Words' }, { blocks, action });
  await (await application.open('a.pelm')).getByText('Notes').waitFor();
  await page.getByText('"blocks" failed in a document').waitFor();
  await (await application.open('a.txt')).getByText('Words').waitFor();
});

/** Adds a block, and fails in documents that hold its id. */
const failing = (id: string, part: string): CommunityPlugin => ({
  manifest: { capabilities: { blocks: { owns: [`${id}-card`] } } },
  page: `
    const { core: { Extension, Node }, pm: { state: { Plugin } } } = window.tiptap;
    const check = ({ doc }) => { if (doc.textContent.includes('${id}')) throw new Error('Out of order'); };
    export default (context) => ({ onload() {
      context.registerPelmorExtension(Node.create({ name: '${id}-card', group: 'block', atom: true,
        renderHTML: () => ['div', '${id} card'] }));
      context.registerPelmorExtension(Extension.create({ name: '${id}', ${part} }));
    } });`,
});
/**
 * `rest` is source text. It can use `check`, and the constructor `Plugin` is in reach, because
 * `failing` places the result below both.
 */
const plugin = (rest: string) => `addProseMirrorPlugins: () => [new Plugin({ ${rest} })]`;

test('a plugin that fails while a document changes is left out and named, and no letter is lost', async () => {
  // The text stops before the closing lines, so the comparison covers the block's type and uid and
  // leaves open what is written after them.
  const card = '```pelm\n---\ntype: boom-card\nattrs:\n  uid: b1\n';
  // The four fail at different moments of a change: while decorations are computed, while a
  // transaction is appended, after a transaction, and while the view is updated.
  await start(
    { 'a.pelm': `Notes\n\n${card}---\n\`\`\`\n`, 'b.pelm': 'A boom\n' },
    {
      boom: failing('boom', plugin('props: { decorations: check }')),
      bang: failing('bang', plugin('appendTransaction: (all, before, state) => check(state)')),
      crash: failing('crash', 'onTransaction: ({ editor }) => check(editor.state)'),
      thud: failing('thud', plugin('view: () => ({ update: ({ state }) => check(state) })')),
    },
  );
  const document = await DocumentDriver.open(application, 'a.pelm');
  await page.getByText('Notes').click();
  await document.press('End');
  // The sentence holds the four ids one after another, so each plugin begins to fail at the last
  // letter of its own id, and typing goes on after it.
  const words = ' a boom, a bang, a crash and a thud in one line';
  await document.type(words);
  const saved = await document.save();
  expect(saved).toContain(`Notes${words}`);
  expect(saved).toContain(card);
  // With its plugin left out, the block is shown by a placeholder that names what is required.
  await page.getByText('Plugin Required: boom').waitFor();
  // The ids stay in the text while more letters follow, yet each failure may be reported just
  // once.
  for (const id of ['boom', 'bang', 'crash', 'thud'])
    await expect.poll(() => page.getByText(`"${id}" failed in a document`).count(), SOON).toBe(1);
  // The reload brings the plugins back. The next document holds `boom` from the start, so this
  // time the failure comes on opening and not on typing.
  await reloadBy(`dispatchEvent(new Event('pelmor:reloadPlugins'))`);
  await (await application.open('b.pelm')).getByText('A boom').waitFor();
});

test('the code of a block keeps what is typed beside plugins that break the code editor', async () => {
  // `update` throws as soon as the code holds a 2, so the editor opens normally and breaks in the
  // middle of typing.
  const broken = (extension: string) => `
    const { StateField } = __pelmor_shims__['@codemirror/state'];
    const update = (_, { newDoc }) => { if (/2/.test(newDoc)) throw new Error('Out of order'); };
    export default (context) => ({ onload: () => context.registerCodeEditorExtension(${extension}) });`;
  await start(
    { 'a.pelm': 'Notes\n' },
    {
      // As one from another copy of the editor's library.
      foreign: broken('[{ extension: { inner: 1 } }]'),
      late: broken('StateField.define({ create: () => 0, update })'),
    },
  );
  const document = await DocumentDriver.open(application, 'a.pelm');
  await document.press('Control+End', 'Enter');
  await document.type('```json 1, 2, 3');
  // The 3 is typed after the failure, so finding it in the saved text shows that no later letter
  // was lost.
  expect(await document.save()).toMatch(/\{\s*1, 2, 3\s*\}/);
  // `foreign` is no extension that the editor's library knows, and `late` fails on a change. Both
  // have to be named once.
  for (const id of ['foreign', 'late'])
    await expect.poll(() => page.getByText(`"${id}" failed in a code editor`).count(), SOON).toBe(1);
});

test('a plugin reaches files only in the project, and a change during a load is not dropped', async () => {
  // The context is kept on `window` so that the test can call it directly. With `isSlow` set, the
  // load stays open until the test calls `go`, and the exposed helpers show whether the plugin is
  // in use.
  const slow = `export default (context) => ({ onload() {
    window.context = context;
    context.exposeHelpers({});
    if (window.isSlow) return new Promise((go) => { window.go = go; });
  } });`;
  await start({ 'a/x.txt': 'x' }, { slow: { page: slow, manifest: { permissions: ['filesystem'] } } });
  // The paths leave the project by a relative step, by an absolute path, by steps hidden behind a
  // folder, and as the target of a move. Each error is turned into its message, so a call that
  // succeeded would put another value in the list and fail the comparison.
  const refusals = await page.evaluate(`Promise.all([
    context.fs.read('../user-data/settings.json'),
    context.files.read(${JSON.stringify(application.userData)}),
    context.project.createFile('a/../../project-2.txt', ''),
    context.fs.move('a/x.txt', '../x.txt'),
  ].map((call) => call.catch(({ message }) => message)))`);
  expect(refusals).toEqual(Array(4).fill('Failed to resolve path'));
  await page.evaluate(
    `Promise.all([context.fs.move('a/x.txt', 'b/c/y.txt'), context.fs.createDirectory('b/c')])`,
  );
  expect(await readdir(join(application.project ?? '', 'b'), { recursive: true })).toEqual(['c', 'c/x.txt']);

  await page.evaluate(`window.isSlow = true; dispatchEvent(new Event('pelmor:reloadPlugins'))`);
  // `go` exists once the plugin's `onload` has run, so from here on the load is known to be under
  // way.
  await expect.poll(() => page.evaluate('typeof go'), SOON).toBe('function');
  // This change arrives while that load is held. It must not be forgotten when the load ends.
  await page.evaluate(`bridge.extensions.setEnabled('slow', false)`);
  // The delay lets the subscription be in place before the load is released.
  await reloadBy('setTimeout(go, 300)');
  // The load that just ended may still have included the plugin, so the helpers are polled until
  // the change has taken effect.
  await expect.poll(() => page.evaluate(`'slow' in __pelmorHelpers__`), SOON).toBe(false);
});

test('a curl command goes to the importers in its new tab, and one that none takes is reported', async () => {
  // The first importer always throws, so the second is reached only if the failure is passed over.
  // The second takes the text `mine` and returns false for anything else.
  const importer = `export default (context) => ({ onload() {
    window.context = context;
    context.paste.registerCurlImporter(() => { throw new Error('Broken'); });
    context.paste.registerCurlImporter((text, editor) => text === 'mine' && editor.commands.insertContent('Imported'));
  } });`;
  await start({ 'a.txt': '' }, { importer: { page: importer } });
  await page.evaluate(`context.project.importCurl('users', 'mine')`);
  await page.getByRole('tabpanel', { name: 'users.pelm' }).getByText('Imported').waitFor();
  // For `?` one importer throws and the other declines, so the call itself has to be rejected.
  await expect(page.evaluate(`context.project.importCurl('other', '?')`)).rejects.toThrow(
    'No plugin could read',
  );
});
