/*
 * Drives the whole application against recording servers, to see what the history keeps and
 * whether a replay, an export and a copied command send the same request again. Further tests
 * damage the history's files and let two documents send at once. The helpers read the shared
 * application variable when they are called, so a test has to assign it before it uses them, and
 * the hook closes it after each test. Sending doesn't wait for the answer: the tests wait for a
 * text in the panel or for the server's count.
 */
import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Locator } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { type RecordedRequest, recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { Application } from './harness';
import { block, request, separator, table } from './requestDocuments';

let application: Application;
afterEach(() => application.close());

const run = promisify(execFile);
const patience = { timeout: 20_000 };
const settings = { history: { enabled: true } };
/**
 * A function rather than a constant, because each test has another project folder.
 */
const at = (...names: string[]) => join(application.project ?? '', ...names);
const cards = (panel: Locator) => panel.getByRole('article');

/**
 * Names match by part unless they are exact, and "History" is also a part of "Global History".
 */
async function showPanel(name: 'History' | 'Global History'): Promise<Locator> {
  const panel = application.page.getByRole('region', { name, exact: true });
  if (!(await panel.isVisible())) await application.page.getByRole('tab', { name, exact: true }).click();
  return panel;
}

/**
 * The click puts the focus into the document before the key is pressed. A document can hold the
 * text several times, and the first one is taken.
 */
async function send(name: string, key = 'Control+Enter'): Promise<void> {
  await (await application.open(name)).getByText('Send this.').first().click();
  await application.page.keyboard.press(key);
}

async function choose(panel: Locator, item: string): Promise<void> {
  await panel.getByRole('button', { name: 'History actions' }).click();
  await application.page.getByRole('menuitem', { name: item }).click();
}

/**
 * A missing folder counts as an empty one. A check that something is absent therefore passes
 * without any files, and needs another check that there are some.
 */
async function textsBelow(folder: string, ending: string): Promise<string[]> {
  const names = await readdir(at(folder), { recursive: true }).catch(() => []);
  return Promise.all(
    names.filter((name) => name.endsWith(ending)).map((name) => readFile(at(folder, name), 'utf8')),
  );
}

// The server's list tells the sends apart by position: 0 is the graph query, 1 the POST, 2 and 3
// come from the run of the export, and 4 is the replay.
test('requests are kept with their references, and Replay and an export send them again', async () => {
  const server = await recordingServer((_request, response) => response.end('the answer'));
  // Both environments have the same base and differ in the token. Only .env gets a place, and the
  // replay with .env.other is still expected to have it in its path.
  const environment = (token: string) => `base=http://${server.host}\ntoken=${token}\n`;
  application = await Application.start({
    settings,
    files: {
      '.env': `${environment('first-secret')}place=root\n`,
      '.env.other': environment('other-secret'),
      '.pelmor-inherited.pelm': table('headers-table', { 'X-Api-Key': 'literal-key' }),
      'api/.pelmor-inherited.pelm': table(
        'auth',
        { username: 'ann', password: '{{token}}' },
        { authType: 'basic' },
      ),
      'api/a.pelm': [
        'Send this.\n\n',
        request('POST', '{{base}}/{{place}}/{{token}}/{id}'),
        table('path-table', { id: '7' }),
        table('query-table', { q: '{{token}}' }),
        table('headers-table', { 'X-Token': '{{token}}' }),
        table('cookies-table', { session: '{{token}}' }),
        block('json_body', { body: '{"token":"{{token}}"}' }),
      ].join(''),
      'graph.pelm': `Send this.\n\n${block('gqlquery', {}, [
        { type: 'gqlurl', content: '{{base}}/graph' },
        { type: 'gqlbody', attrs: { body: '{ user(token: "{{token}}") { id } }' } },
      ])}`,
    },
  });
  const { page } = application;
  const all = await showPanel('Global History');
  await all.getByText('No history yet.').waitFor();
  await send('graph.pelm');
  await all.getByText('1 entry').waitFor();
  await send('api/a.pelm');
  await all.getByText('2 entries').waitFor();
  const recorded = (await textsBelow('.pelmor/history', '.json')).join();
  // The path parameter {id} is kept with its value 7, while the references in double braces stay
  // as they were written. This also proves that there is a file, which the checks for absence
  // below rely on.
  expect(recorded).toContain('{{base}}/{{place}}/{{token}}/7?q={{token}}');
  // The credentials of basic authentication travel in Base64, where a search for the plain secret
  // wouldn't find them.
  for (const value of ['first-secret', btoa('ann:first-secret'), server.host])
    expect(recorded).not.toContain(value);

  // Read from the files, the list is at first without bodies, which the search needs.
  await page.evaluate('window.idle = requestIdleCallback; window.requestIdleCallback = () => 0; 0');
  // The stub drops every idle callback, so nothing that waits for one can load the bodies before
  // the search asks for them.
  await all.getByRole('button', { name: 'Refresh' }).click();
  await all.getByText('2 entries').waitFor();
  // The server answered in small letters, so this also shows that case doesn't matter.
  await all.getByRole('textbox').fill('THE ANSWER');
  await all.getByText('2 entries (filtered from 2)').waitFor();
  await page.evaluate('window.requestIdleCallback = idle; 0');
  // Only the POST has a cookie with this name, so one of the two entries is left.
  await all.getByRole('textbox').fill('SESSION=');
  await all.getByText('1 entry (filtered from 2)').waitFor();
  await all.getByText('in req headers').waitFor();
  await all.getByRole('button', { name: 'Clear search' }).click();
  await choose(all, 'Export all');
  await page.getByText('Exported 2 entries').waitFor();
  expect((await textsBelow('Exports', '.pelm')).join()).not.toMatch(/the answer|literal-key/);
  const command = join(import.meta.dirname, '../apps/desktop/bin/pelmor');
  // A command that exits with an error rejects the promise and so fails the test.
  await run(command, ['run', 'Exports', '--env', '.env'], { cwd: at() });
  // Makes requests comparable as texts. The two headers left out may differ between the
  // application and the command, and sorting removes the order of the rest.
  const wire = ({ method, target, headers, body }: RecordedRequest) =>
    JSON.stringify([
      method,
      target,
      headers.filter(([name]) => !/^(connection|user-agent)$/i.test(name)).sort(),
      String(body),
    ]);
  // Both sides are sorted, because the run needn't send in the order in which the requests were
  // first sent.
  expect(server.requests.slice(2).map(wire).sort()).toEqual(server.requests.slice(0, 2).map(wire).sort());

  const own = await showPanel('History');
  await cards(own).getByRole('button', { name: /POST/ }).click();
  await own.getByRole('tab', { name: 'response' }).click();
  await own.getByText('the answer').waitFor();
  // From here on {{token}} stands for the other secret, so the replay shows whether the entry kept
  // the reference or the value.
  await page.evaluate(`bridge.env.setActive(${JSON.stringify(at('.env.other'))})`);
  await cards(own).getByRole('button', { name: 'Replay' }).click();
  await page
    .getByRole('tabpanel', { name: /^replay-a-\d{8}-\d{6}/ })
    .getByText(/^Sent on .* status 200/)
    .click();
  await page.keyboard.press('Control+Enter');
  await expect.poll(() => server.requests.length, patience).toBe(5);
  const [, first = '', , , replayed] = server.requests.map(wire);
  // The encoded credentials need a replacement of their own, as they don't contain the plain
  // secret. Both tokens have 12 characters, so a Content-Length stays the same.
  expect(replayed).toBe(
    first
      .replaceAll('first-secret', 'other-secret')
      .replace(btoa('ann:first-secret'), btoa('ann:other-secret')),
  );

  await choose(all, 'Select');
  await cards(all).first().getByRole('button', { name: /POST/ }).click();
  await all.getByRole('button', { name: 'Clear (1)' }).click();
  await all.getByText('1 entry').waitFor();
  await choose(all, 'Clear all');
  await application.answer('Clear all');
  await all.getByText('No history yet.').waitFor();
  // History files may stay behind without entries, so the check looks for a field of the entries
  // instead of for files.
  expect((await textsBelow('.pelmor/history', '.json')).join()).not.toContain('timestamp');
});

test('a copied command sends the same in a shell, and changed or damaged files are told', async () => {
  const server = await recordingServer();
  // Holds what a shell or curl could take for its own: a leading @, both kinds of quotes, a
  // backslash before an n, two backslashes, a line break and two forms of command substitution. If
  // the shell ran one of these, it would create the file x, which is looked for after the loop.
  const body = `@"it's" \\n \\\\\n$(touch x) \`touch x\``;
  const cell = (...content: object[]) => ({ type: 'tableCell', content: [{ type: 'paragraph', content }] });
  const field = (key: string, value: object) => ({
    type: 'tableRow',
    content: [cell({ type: 'text', text: key }), cell(value)],
  });
  // In a form field of curl, a leading @ means a file and a comma separates file names. Here the
  // first is plain text and the second belongs to one name.
  const fields = [
    field('note', { type: 'text', text: '@a | b=c' }),
    field('file', { type: 'fileLink', attrs: { filePath: 'a,b.txt' } }),
  ];
  // curl reads brackets in a URL as a range unless that is turned off.
  const start = `Send this.\n\n${request('POST', `http://${server.host}/?a[]=1`)}`;
  application = await Application.start({
    settings,
    files: {
      'a,b.txt': 'attached',
      'text.pelm': start + block('text_body', { body }),
      'form.pelm': start + block('multipart-table', {}, [{ type: 'table', content: fields }]),
    },
  });
  const { page } = application;
  // Keeps the copied text in the page, where the test can read it, instead of in the clipboard.
  await page.evaluate('navigator.clipboard.writeText = async (text) => { window.copied = text }');
  const all = await showPanel('Global History');
  for (const name of ['text.pelm', 'form.pelm']) {
    await send(name);
    const card = cards(all).filter({ hasText: name });
    await card.waitFor();
    // From now on the list has the entry without its body.
    await all.getByRole('button', { name: 'Refresh' }).click();
    await card.getByRole('button', { name: 'Copy as cURL' }).click();
    await expect.poll(() => page.evaluate('window.copied'), patience).toBeTruthy();
    // Reads the command and empties the variable in one step, so that the next round's poll waits
    // for a new command and doesn't take the old one.
    await run('bash', ['-c', await page.evaluate<string>('[copied, copied = ""][0]')], { cwd: at() });
    // Taking all requests out leaves exactly two for each round: the application's and the
    // shell's. The pattern removes the multipart boundaries, which differ from one send to the
    // next, and keeps the target in front of the first.
    const [sent, copied] = server.requests
      .splice(0)
      .map(({ target, body }) => `${target} ${body}`.replace(/^(\S+ )?--[\w-]+/gm, '$1'));
    expect(copied).toBe(sent);
    expect(sent).toContain(name === 'text.pelm' ? body : 'attached');
  }
  expect(existsSync(at('x'))).toBe(false);

  await writeFile(at('a,b.txt'), 'changed');
  // The form was sent last, so its entry is the first card.
  await cards(all).first().getByRole('button', { name: 'Replay' }).click();
  await page.getByText('• a,b.txt — modified').waitFor();
  await application.answer('Cancel');

  // Each of the two documents has one entry, so with one file damaged the other's entry must still
  // be listed.
  const [formFile = ''] = await readdir(at('.pelmor/history'));
  await writeFile(at('.pelmor/history', formFile), '{"entries":[');
  await all.getByRole('button', { name: 'Refresh' }).click();
  await page.getByText(`${formFile} could not be read`).waitFor();
  await all.getByText('1 entry').waitFor();

  await rm(at('.pelmor/history'), { recursive: true });
  // The history folder is now a link that leads to another place. The request must still go out,
  // and only its entry is refused with a message.
  await symlink(application.home, at('.pelmor/history'));
  await send('text.pelm');
  await page.getByText('The request was sent, but not added to the history').waitFor();
  // The loop emptied the server's list, so the one request is the send just above.
  expect(server.requests).toHaveLength(1);
});

test('two documents that send at once keep their own entries, also when the application quits', async () => {
  // Holds at most two answers. The second request releases both and empties the list for the next
  // pair, so the two documents get their answers together and have entries to write at about the
  // same time.
  const held: (() => void)[] = [];
  const server = await recordingServer((_request, response) => {
    // Each answer waits for the other document's request.
    if (held.push(() => response.end()) === 2) for (const answer of held.splice(0)) answer();
  });
  const document = (name: string) =>
    Array.from(
      { length: 25 },
      (_, index) => `${separator('Next')}Send this.\n\n${request('GET', `${server.host}/${name}/${index}`)}`,
    ).join('');
  application = await Application.start({
    settings,
    files: { 'a.pelm': document('a'), 'b.pelm': document('b') },
  });
  // Each document gets a single key press, so the 50 requests below mean that each press sent all
  // 25 of its requests.
  for (const name of ['a.pelm', 'b.pelm']) await send(name, 'Control+Shift+Enter');
  await expect.poll(() => server.requests.length, patience).toBe(50);
  await expect.poll(() => application.page.locator('[data-sidebar-bar=right] .animate-spin').count()).toBe(0);
  await application.quit();
  // Read after the application has quit, so that an entry lost on the way out would be missing
  // here.
  const files = (await textsBelow('.pelmor/history', '.json')).map((text) => JSON.parse(text));
  // Entries are stored with the newest first, and reversing them gives the order of sending. The
  // expected value has a before b, so it relies on the folder listing a's file first.
  expect(
    files.map(({ entries }) =>
      entries.map((entry: { request: { url: string } }) => entry.request.url).reverse(),
    ),
  ).toEqual(
    ['a', 'b'].map((name) => Array.from({ length: 25 }, (_, index) => `${server.host}/${name}/${index}`)),
  );
});
