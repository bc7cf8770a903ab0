/*
 * Drives the real application against a local recording server, and checks which requests leave it
 * while the user types, switches projects, stops a run or closes a tab. A test starts the
 * application with a set of files, acts through the page, and then compares the paths that the
 * server recorded with those it expects. Timing is forced rather than hoped for: application.hold
 * delays named calls until hold({}) lets them go, and the patient server keeps a response open
 * until the test answers it. The application variable is shared by the helpers and must be
 * assigned before any of them is used.
 */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { basename, join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import {
  headerValues,
  type RecordedRequest,
  recordingServer,
} from '../packages/engine/src/node/testing/recordingServer';
import { Application } from './harness';
import { block, request, separator, table } from './requestDocuments';

// What is sent, and where its response goes, while the user does something else.

let application: Application;
afterEach(() => application.close());

/**
 * A function and not a constant, because each test assigns a new application and the locator has
 * to belong to its page.
 */
const panel = () => application.page.getByRole('region', { name: 'Responses' });
/**
 * Text that is in the page but hidden does not count, so waiting on this proves that the user can
 * see it.
 */
const shown = (text: string | RegExp) => panel().getByText(text).filter({ visible: true });
const targets = ({ requests }: { requests: RecordedRequest[] }) => requests.map(({ target }) => target);

/** Answers each request when it is told to. */
async function patientServer() {
  // Keyed by target, so a second open request for the same path would replace the first and leave
  // that one without an answer. The tests keep at most one open for each path.
  const waiting = new Map<string, ServerResponse>();
  const server = await recordingServer(({ target }, response) => waiting.set(target, response));
  const answer = async (target: string) => {
    // An answer may be given before its request has arrived: the poll waits for it. This also
    // makes each answer a proof that the request was sent.
    await expect.poll(() => waiting.has(target)).toBe(true);
    waiting.get(target)?.end(`from ${target}`);
    // Without this, a later answer for the same path would find the old, finished response at once
    // instead of waiting for the new request.
    waiting.delete(target);
  };
  return { ...server, answer };
}

test('a variable that was just typed is sent, and nothing while it cannot be saved', async () => {
  const server = await recordingServer();
  application = await Application.start({
    files: {
      '.pelmor/env-public.yaml': 'dev: { variables: { place: old } }',
      'a.pelm': `{{place}}\n\n${request('GET', `${server.host}/{{place}}`)}`,
    },
  });
  const { page } = application;
  await page.evaluate("bridge.env.setActive('dev')");
  const editor = await application.open('a.pelm');
  // The variable occurs twice, in the paragraph and in the URL. The first is taken, and the
  // Control-click leads to the field in which its value is edited.
  await editor
    .locator('[data-variable]')
    .first()
    .click({ modifiers: ['Control'] });
  // Saving the environment now hangs for up to a minute, so the request that follows has to choose
  // between waiting and going out with the old value.
  await application.hold({ 'env:saveEdits': 60_000 });
  await page.getByRole('textbox', { name: 'Value of place' }).fill('new');
  await page.getByRole('tab', { name: 'a.pelm' }).click();
  await page.keyboard.press('Control+Enter');
  // Whoever pressed the key again, since nothing seems to happen, would stop the request.
  await page.getByRole('button', { name: 'Stop', exact: true }).waitFor();
  // Lets the held save finish. Only then may the request go, and it has to ask for /new; a value
  // read before the save would have given /old.
  await application.hold({});
  await expect.poll(() => targets(server)).toEqual(['/new']);
  await shown('200 OK').waitFor();

  await page.getByRole('tab', { name: 'Environments' }).click();
  await page.getByRole('textbox', { name: 'Value of place' }).fill('newest');
  // The file changes below an edit that is not saved yet, so the save that sending asks for meets
  // a conflict and cannot go through.
  await writeFile(
    join(application.project ?? '', '.pelmor/env-public.yaml'),
    'dev: { variables: { place: theirs } }',
  );
  await page.getByRole('tab', { name: 'a.pelm' }).click();
  await page.keyboard.press('Control+Enter');
  await shown(/its environment couldn't be saved. The files changed too/).waitFor();
  // The list is the same as before the second attempt, so neither "newest" nor "theirs" was sent.
  expect(targets(server)).toEqual(['/new']);
});

test('with auto-save, what was just typed in a linked document is sent', async () => {
  const server = await recordingServer();
  // The delay is long enough that auto-save has not run by itself when the request is sent a
  // moment after the last key.
  application = await Application.start({
    settings: { editor: { auto_save: true, auto_save_delay: 5 } },
    files: {
      'shared.pelm': request('GET', `${server.host}/old`),
      'a.pelm': `Notes\n\n${block('linkedFile', { originalFile: 'shared.pelm' })}`,
    },
  });
  const { page } = application;
  const shared = await application.open('shared.pelm');
  await shared.getByText(`${server.host}/old`).click();
  await page.keyboard.press('End');
  // Typed at the end of the URL, which turns /old into /older. The other document reaches the
  // request only through its link.
  await page.keyboard.type('er');
  await (await application.open('a.pelm')).getByText('Notes').click();
  await page.keyboard.press('Control+Enter');
  await expect.poll(() => targets(server)).toEqual(['/older']);
});

test('a run goes on without its editor, and in another project', async () => {
  const server = await patientServer();
  // Each call makes a section of its own. The linked auth block follows the request of "two" and
  // comes before the next separator, so it belongs to that section alone.
  const get = (name: string) => separator(name) + request('GET', `${server.host}/${name}`);
  const link = { originalFile: 'shared.pelm', blockUid: 'shared' };
  application = await Application.start({
    settings: { history: { enabled: true } },
    files: {
      '.pelmor-inherited.pelm': table('headers-table', { 'X-Team': 'all' }),
      'shared.pelm': table('auth', { token: 't' }, { authType: 'bearer', uid: 'shared' }),
      'a.pelm': get('one') + get('two') + block('linkedBlock', link) + get('three'),
    },
  });
  const { page } = application;
  const other = join(application.folder, 'other');
  await mkdir(other);
  const show = (project: string | null) =>
    page.evaluate(`bridge.state.setActiveProject(${JSON.stringify(project)})`);
  await application.open('a.pelm');
  await page.getByRole('button', { name: 'Run All' }).click();
  // Only the first request is out, since a run sends the next one after the answer to the one
  // before.
  await expect.poll(() => targets(server)).toEqual(['/one']);
  await show(other);
  await page.getByRole('tab', { name: 'a.pelm' }).waitFor({ state: 'detached' });
  // Both answers are given while the other project shows. That /two arrives at all proves that the
  // run went on without its editor.
  await server.answer('/one');
  await server.answer('/two');
  // Requests without the header add nothing to the flattened list, so one entry means that just
  // one of those sent so far carried the token. The linked block was thus resolved in its own
  // project, not in the one that shows.
  expect(server.requests.flatMap((sent) => headerValues(sent, 'Authorization'))).toEqual(['Bearer t']);
  await show(application.project);
  await server.answer('/three');
  const card = (name: RegExp) => panel().getByRole('button', { name });
  await card(/200 OK.*three/).waitFor();
  expect(await card(/200 OK/).count()).toBe(3);
  const history = join(application.project ?? '', '.pelmor/history');
  const recorded = async () => {
    // The folder may not exist before the first entry is written. That counts as zero entries, and
    // the poll tries again.
    const names = await readdir(history).catch(() => []);
    const texts = await Promise.all(names.map((name) => readFile(join(history, name), 'utf8')));
    return texts.flatMap((text) => JSON.parse(text).entries).length;
  };
  await expect.poll(recorded, { timeout: 10_000 }).toBe(3);
  // Index 1 is the second card, that of "two". Its new request is left unanswered, so the card
  // stays at "Executing request" and only two of the three still say 200 OK.
  await panel().getByRole('button', { name: 'Retry request' }).nth(1).click();
  await card(/Executing request.*two/).waitFor();
  expect(await card(/200 OK/).count()).toBe(2);
});

test("the last project's document, while it still shows, is not sent with the next one's variables", async () => {
  const server = await recordingServer();
  const env = (place: string) => `dev: { variables: { place: ${place} } }`;
  application = await Application.start({
    files: { '.pelmor/env-public.yaml': env('here'), 'a.pelm': request('GET', `${server.host}/{{place}}`) },
  });
  const { page } = application;
  const other = join(application.folder, 'other');
  await mkdir(join(other, '.pelmor'), { recursive: true });
  await writeFile(join(other, '.pelmor/env-public.yaml'), env('there'));
  // Waits for the button with the name of the project's folder, since the evaluated calls alone do
  // not show that the window has caught up.
  const show = async (project: string | null) => {
    await page.evaluate(`bridge.state.setActiveProject(${JSON.stringify(project)})`);
    await page.evaluate("bridge.env.setActive('dev')");
    await page
      .getByRole('button', { name: basename(project ?? ''), exact: true })
      .first()
      .waitFor();
  };
  // The other project is visited once beforehand so that its environment is already chosen.
  // Otherwise a request could fail for want of a variable, and the test would pass for the wrong
  // reason.
  await show(other);
  await show(application.project);
  await application.open('a.pelm');
  // Holding back the tabs of the next project leaves a.pelm in view after the switch, which is the
  // moment at issue.
  await application.hold({ 'state:getPanelTabs': 60_000 });
  await show(other);
  await page.keyboard.press('Control+Shift+Enter');
  // An empty list would match at once, so a request sent by mistake gets half a second to arrive.
  await page.waitForTimeout(500);
  await application.hold({});
  await page.getByRole('tab', { name: 'a.pelm' }).waitFor({ state: 'detached' });
  expect(targets(server)).toEqual([]);
});

test('what a plugin shows late, after Stop or in a closed tab, lands in no other document', async () => {
  const server = await patientServer();
  // For /slow the handler parks on a promise and puts its resolver on the window, so the test
  // decides when the plugin goes on. It then shows a response with status 299, which the server
  // never sends, so any 299 in view comes from the plugin.
  const late = `export default (context) => ({ onload() {
    context.onProcessResponse(async ({ url }) => {
      if (!url.endsWith('/slow')) return;
      await new Promise((resolve) => { window.finish = resolve; });
      const attrs = { statusCode: 299, statusMessage: 'Late', sectionIndex: 1 };
      await context.openPelmorTab('', { type: 'doc', attrs, content: [{ type: 'response-doc', attrs }] });
    });
  } });`;
  application = await Application.start({
    plugins: { late },
    files: {
      'slow.pelm': request('GET', `${server.host}/slow`),
      'next.pelm': request('GET', `${server.host}/next`),
      'last.pelm': request('GET', `${server.host}/last`),
    },
  });
  const { page } = application;
  const send = async (name: string) => {
    await (await application.open(`${name}.pelm`)).click();
    await page.keyboard.press('Control+Enter');
    // Compares the last target only, because the same paths are sent again in later rounds.
    await expect.poll(() => targets(server).at(-1)).toBe(`/${name}`);
  };
  // The two ways to leave a request whose handler is still at work: the sending key pressed again
  // stops it, and Control+w closes its tab.
  for (const leave of [() => page.keyboard.press('Control+Enter'), () => page.keyboard.press('Control+w')]) {
    await send('slow');
    await server.answer('/slow');
    await expect.poll(() => page.evaluate('Boolean(window.finish)')).toBe(true);
    await leave();
    await send('next');
    // Cleared after use, or the poll in the next round would see the old resolver and go on before
    // the new handler has started.
    await page.evaluate('finish(); finish = null');
    await server.answer('/next');
    await shown('200 OK').waitFor();
    expect(await shown(/299/).count()).toBe(0);
  }

  // Other responses don't wait longer than ten seconds for it.
  await send('slow');
  await server.answer('/slow');
  await expect.poll(() => page.evaluate('Boolean(window.finish)')).toBe(true);
  // This time the handler is not released after the stop, so the response to "next" has to get
  // past a plugin that is still busy.
  await page.keyboard.press('Control+Enter');
  await send('next');
  await server.answer('/next');
  await shown('200 OK').waitFor();
  await page.getByText('It is still at work for a request that was stopped.').waitFor();
  await send('last');
  await page.evaluate('finish()');
  await server.answer('/last');
  await shown('200 OK').waitFor();
  expect(await shown(/299/).count()).toBe(0);
});

test('a plugin that loses, fails or holds up the requests that it builds is named', async () => {
  const server = await recordingServer();
  // Each path takes a different way out: /hung never settles, /failed throws, /good hands the
  // request back, and /lost matches no condition and so returns undefined.
  const builder = `export default (context) => ({ onload() {
    context.onBuildRequest((request) => {
      if (request.url.endsWith('/hung')) return new Promise(() => {});
      if (request.url.endsWith('/failed')) throw new Error('Out of ink');
      if (request.url.endsWith('/good')) return request;
    });
  } });`;
  const get = (name: string) => separator(name) + request('GET', `${server.host}/${name}`);
  application = await Application.start({
    plugins: { builder },
    files: { 'a.pelm': ['good', 'failed', 'lost', 'hung'].map(get).join('') },
  });
  const { page } = application;
  await application.open('a.pelm');
  await page.getByRole('button', { name: 'Run All' }).click();
  // "hung" is the last of the four sections and waits until it is stopped, so the other cards can
  // be looked at while the run is still open.
  await shown('Waiting for the plugin "builder"...').waitFor();
  const reason = 'The plugin "builder" failed while it was building the request:';
  for (const [name, message] of [
    ['failed', 'Out of ink'],
    ['lost', 'Its onBuildRequest handler returned no request.'],
  ]) {
    const card = panel().getByRole('button', { name: new RegExp(`Error.*${name}`) });
    // A click toggles the card, so one that is already open must be left alone or its message
    // would disappear.
    if ((await card.getAttribute('aria-expanded')) === 'false') await card.click();
    await shown(`${reason} ${message}`).waitFor();
  }
  await page.getByRole('button', { name: 'Stop' }).first().click();
  await shown('Stopped').waitFor();
  // Neither a request whose building failed nor the one that was stopped while it waited reached
  // the server.
  expect(targets(server)).toEqual(['/good']);
});
