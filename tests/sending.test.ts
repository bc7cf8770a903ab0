/*
 * Sends requests from the real window to local servers and checks what the user sees and what the
 * server received. Each test writes a small project, starts the application on it and stores it in
 * one shared variable, through which the helpers find the current page and which is closed after
 * each test. Sections carry a line of prose, so that a test can place the cursor there and send by
 * keyboard. Where timing matters, the server holds its responses back until the test releases
 * them.
 */
import { mkdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { Locator } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { headerValues, recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { selfSignedCertificate } from '../packages/engine/src/node/testing/selfSignedCertificate';
import { Application } from './harness';
import { block, request, separator, socketRequest, table } from './requestDocuments';

let application: Application;
afterEach(() => application.close());

/**
 * Reads the shared variable when called, so it is of use only after the test has started its
 * application.
 */
const at = (name: string) => join(application.project ?? '', name);
const panel = () => application.page.getByRole('region', { name: 'Responses' });
/**
 * Restricted to visible text, so a response that belongs to a tab in the background doesn't count
 * as shown.
 */
const shown = (text: string | RegExp) => panel().getByText(text).filter({ visible: true });
/**
 * The exact option applies to plain names; with a regular expression it has no effect, so those
 * match part of a name.
 */
const button = (name: string | RegExp) => panel().getByRole('button', { name, exact: true });
/**
 * Returns the lines the editor has drawn, which for a long body is not the whole text.
 */
const linesOf = (name: string) => panel().getByRole('textbox', { name }).locator('.cm-line').allInnerTexts();
const json = (response: ServerResponse, body: string) =>
  response.writeHead(200, { 'Content-Type': 'application/json' }).end(body);
/** A section with a line of prose for the cursor. */
const section = (name: string, ...blocks: string[]) =>
  `${separator(name)}about ${name}\n\n${blocks.join('')}`;

/** A button that has just become Stop, or Run again, takes no click: it would be meant for what it was. */
const untilRead = () => application.page.waitForTimeout(300);

/**
 * The exact match keeps a section's prose apart from longer lines that contain it. The click
 * matters because the shortcut sends the section that holds the cursor.
 */
async function send(editor: Locator, name: string): Promise<void> {
  await editor.getByText(`about ${name}`, { exact: true }).click();
  await application.page.keyboard.press('Control+Enter');
}

test('a response shows its body, assertions and masked credentials, and a captured value is never filled again', async () => {
  // The body has a placeholder as plain data, a number too large for JavaScript and a repeated
  // key. Parsing and writing it again would lose the last two, so they show whether the text is
  // kept.
  const server = await recordingServer(({ target }, response) =>
    target === '/mcp'
      ? response.writeHead(403).end('hidden-k3y2 is locked')
      : json(response, '{"next":"{{apiKey}}","n":1e400,"n":2}'),
  );
  // The status check passes and the check of n fails, as n is not the key. The capture stores the
  // placeholder text that the server sent.
  const login = [
    request('POST', '{{base}}/login?token=hidden-1'),
    table('auth', { token: '{{apiKey}}' }, { authType: 'bearer' }),
    block('json_body', { body: '{"password":"{{apiKey}}"}' }),
    table('assertions-table', { status: '200', 'body.n': '{{apiKey}}' }),
    table('runtime-variables', { next: '{{$res.body.next}}' }),
  ];
  const use = [request('GET', '{{base}}/use'), table('headers-table', { 'X-Next': '{{process.next}}' })];
  const tools = [{ type: 'mcpurl', content: '{{base}}/mcp' }, { type: 'mcp-operation' }];
  const refused = [
    block('mcp-request', {}, tools),
    table('auth', { token: '{{apiKey}}' }, { authType: 'bearer' }),
  ];
  application = await Application.start({
    files: {
      '.env': `base=http://${server.host}\napiKey=hidden-k3y2\n`,
      'a.pelm': section('Prose') + section('Login', ...login) + section('Use', ...use),
      'refused.pelm': section('Refused', ...refused),
    },
  });
  const { page } = application;
  const editor = await application.open('a.pelm');
  // A section of prose alone must say so rather than send a neighbour's request.
  await send(editor, 'Prose');
  await page.getByText('Nothing to run').waitFor();

  await send(editor, 'Login');
  await shown('1 of 2 passed').waitFor();
  // Of the two values for n, the assertion sees the last, as JSON.parse does, while the view below
  // keeps both.
  await shown('Actual: 2').waitFor();
  expect(await linesOf('Response body')).toEqual([
    '{',
    '  "next": "{{apiKey}}",',
    '  "n": 1e400,',
    '  "n": 2',
    '}',
  ]);
  await button('Expand all nodes').click();
  await shown('Authorization: ••••••').waitFor();
  // Looks at the markup rather than the visible text, so attributes count too. The prefix covers
  // both the token in the URL and the key from the env file.
  expect(await panel().innerHTML()).not.toContain('hidden-');
  await button('Show').first().click();
  await shown('Authorization: Bearer hidden-k3y2').waitFor();

  // The body itself doesn't contain the word, so both matches lie elsewhere in the panel: finding
  // covers more than the body.
  await panel().getByRole('textbox', { name: 'Response body' }).press('Control+f');
  await page.keyboard.type('json');
  await shown(/^1 of 2$/).waitFor();
  await expect.poll(() => panel().locator('.find-match').count()).toBeGreaterThan(0);
  await page.keyboard.press('Escape');
  // Closing the search removes the marks, returns the focus to an editor and leaves the current
  // match selected.
  expect(await panel().locator('.find-match').count()).toBe(0);
  await panel().locator('.cm-content:focus').waitFor();
  expect(await page.evaluate('String(getSelection())')).toBe('json');

  await page.getByRole('button', { name: 'Run All' }).click();
  await button(/200 OK.*Use/).waitFor();
  // After a run of several requests, the entry with a failed assertion stays folded and tells of
  // the failure in its heading.
  expect(await button(/200 OK.*Login.*1 failed/).getAttribute('aria-expanded')).toBe('false');
  // Login was sent once alone and once in the run, Use only in the run, and the prose section not
  // at all.
  expect(server.requests.map(({ target }) => target)).toEqual([
    '/login?token=hidden-1',
    '/login?token=hidden-1',
    '/use',
  ]);
  // The captured text reaches the server with its braces. Had it been resolved a second time, the
  // server's answer could have drawn the key out of the environment.
  expect(server.requests.flatMap((sent) => headerValues(sent, 'X-Next'))).toEqual(['{{apiKey}}']);

  // Here the server itself repeats the credential in an error, and the message must mask it as
  // well.
  await send(await application.open('refused.pelm'), 'Refused');
  await shown(/•••••• is locked/).waitFor();
});

test('a line that is broken for display is copied as it came', async () => {
  // Three characters repeated 20,000 times make one line of 60,000, with writing that runs in both
  // directions.
  const text = 'لاa'.repeat(20_000);
  const server = await recordingServer((_request, response) => response.end(text));
  const get = request('GET', `http://${server.host}`);
  application = await Application.start({ files: { 'a.pelm': section('Letters', get) } });
  const { page } = application;
  // Needed for the test to read the clipboard from the page.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await send(await application.open('a.pelm'), 'Letters');
  await shown('Very long lines are broken for display.').waitFor();
  await panel().getByRole('textbox', { name: 'Response body' }).press('Control+a');
  await page.keyboard.press('Control+c');
  // Compares inside the poll, so a failure reports false instead of printing both long texts. A
  // line break added for display would make them differ.
  await expect.poll(async () => (await page.evaluate('navigator.clipboard.readText()')) === text).toBe(true);
});

test('where a status message has no room, its code is left, and the name of the section', async () => {
  const message = 'Request Header Fields Too Large';
  // No message is given, so Node supplies its standard one for 431, the long text that the test
  // looks for.
  const server = await recordingServer((_request, response) => response.writeHead(431).end());
  const list = request('GET', `http://${server.host}`);
  application = await Application.start({ files: { 'a.pelm': section('One', list) + section('Two', list) } });
  const { page } = application;
  await application.open('a.pelm');
  await page.getByRole('button', { name: 'Run All' }).click();
  await button(/431.*Two/).waitFor();
  // Gives the visible share of the message: 0 when it has no width left, 1 when it fits whole. The
  // name of the section has to be visible at either width.
  const widthAt = async (width: number) => {
    await page.setViewportSize({ width, height: 600 });
    await shown('Two').waitFor();
    return panel()
      .getByText(message)
      .first()
      .evaluate(({ clientWidth, scrollWidth }) => clientWidth / scrollWidth);
  };
  // Polled, because the layout follows a new window size with some delay.
  await expect.poll(() => widthAt(900)).toBe(0);
  await expect.poll(() => widthAt(2000)).toBe(1);
});

test('each failure says why, Stop closes the connection, and the next send works', async () => {
  // Counts the endless responses whose connection is still open. It falls only on the close event,
  // so it shows whether stopping reaches the server and not just the panel.
  let open = 0;
  const server = await recordingServer(({ target }, response) => {
    if (target !== '/endless') return json(response, '"fine"');
    open += 1;
    response.setHeader('Content-Type', 'application/json');
    // Writes a first piece and never ends, so the request stays under way until the client lets
    // go.
    response.on('close', () => (open -= 1)).write('more');
  });
  // Its certificate is signed by itself, so the connection fails before a request can be made.
  const untrusted = await recordingServer(undefined, await selfSignedCertificate());
  const fine = request('GET', `${server.host}/fine`);
  // Each entry pairs a section with the reason it must show. The first two fail in the network,
  // the others before anything is sent: an unknown variable, YAML with an open bracket, a missing
  // plugin, an unread block type and a link to a file that doesn't exist.
  const failures: [name: string, blocks: string, reason: RegExp][] = [
    ['Refused', request('GET', 'http://127.0.0.1:9'), /ECONNREFUSED/],
    ['Untrusted', request('GET', `https://${untrusted.host}`), /self.signed certificate/],
    [
      'Unknown',
      request('GET', `${server.host}/{{nobody}}`),
      /unresolved environment variable\(s\): `nobody`/,
    ],
    ['Broken', `${fine}\`\`\`pelm\n---\ntype: [auth\n---\n\`\`\`\n\n`, /can't be read/],
    ['Plugin', fine + block('signature', { pluginId: 'signer' }), /"signer", which isn't installed/],
    ['Mistyped', fine + block('assertion-table'), /a type that no plugin reads/],
    ['Link', fine + block('linkedBlock', { originalFile: 'gone.pelm', blockUid: 'b' }), /gone\.pelm/],
  ];
  const mcp = block('mcp-request', {}, [
    { type: 'mcpurl', content: `http://${server.host}/endless` },
    { type: 'mcp-operation' },
  ]);
  const others =
    section('Endless', request('GET', `${server.host}/endless`)) +
    section('Tools', mcp) +
    section('Fine', fine);
  application = await Application.start({
    files: { 'a.pelm': failures.map(([name, blocks]) => section(name, blocks)).join('') + others },
  });
  const { page } = application;
  const editor = await application.open('a.pelm');
  for (const [name, , reason] of failures) {
    await send(editor, name);
    await shown(reason).waitFor();
    // The advice about the connection would mislead where the document itself is at fault, so it
    // must appear for the first two alone.
    const isOfNetwork = /Refused|Untrusted/.test(name);
    expect(await shown('Check your network connection').count()).toBe(isOfNetwork ? 1 : 0);
  }
  // It leads to itself.
  await symlink('.pelmor-inherited.pelm', at('.pelmor-inherited.pelm'));
  await send(editor, 'Fine');
  await shown(/What the folder hands down can't be read/).waitFor();
  await rm(at('.pelmor-inherited.pelm'));
  // Proves that the failures above stopped before sending, including those built on the otherwise
  // working request.
  expect(server.requests).toEqual([]);

  await send(editor, 'Endless');
  await shown('Executing request...').waitFor();
  await expect.poll(() => open).toBe(1);
  // The same shortcut stops a request that is under way. The outcome must read as cancelled and
  // not as failed.
  await page.keyboard.press('Control+Enter');
  await shown('Request was cancelled.').waitFor();
  expect(await shown('Failed').count()).toBe(0);
  await expect.poll(() => open).toBe(0);
  // The same steps for an MCP request, this time stopped with the button in the document.
  await send(editor, 'Tools');
  await expect.poll(() => open).toBe(1);
  await editor.locator('button:text-is("Stop")').waitFor();
  await untilRead();
  await editor.locator('button:text-is("Stop")').click();
  await expect.poll(() => open).toBe(0);
  await send(editor, 'Fine');
  await shown('"fine"').waitFor();

  await send(editor, 'Endless');
  await expect.poll(() => open).toBe(1);
  // Closing the tab has to end the request too, or the connection would stay open with nowhere to
  // show its response.
  await page.getByLabel('Close a.pelm').click();
  await expect.poll(() => open).toBe(0);
});

test('a run leaves the cursor where the user types, and a double click sends once', async () => {
  // Responses are kept here unanswered, so the test decides when each request ends.
  const waiting: ServerResponse[] = [];
  const server = await recordingServer((_request, response) => waiting.push(response));
  // Waits until exactly this many requests have arrived, then answers the latest. Counting starts
  // at 1, so request 3 is at index 2.
  const answer = async (count: number) => {
    await expect.poll(() => server.requests.length).toBe(count);
    json(waiting[count - 1] as ServerResponse, '1');
  };
  const get = (name: string) => section(name, request('GET', `${server.host}/${name}`));
  // The section in the middle has no URL, so the run meets a failure between two requests that
  // work.
  application = await Application.start({
    files: { 'a.pelm': get('First') + section('Empty', request('GET', '')) + get('Last') },
  });
  const { page } = application;
  const editor = await application.open('a.pelm');
  await editor.getByText('about Last', { exact: true }).click();
  await page.keyboard.press('End');
  // As slow as a hand, so that the button is Stop by the second click.
  const twice = { clickCount: 2, delay: 220 };
  await page.getByRole('button', { name: 'Run All' }).click(twice);
  // The click on Run All took the focus, so the cursor is put back to where the user would be
  // typing.
  await editor.getByText('about Last', { exact: true }).click();
  await page.keyboard.press('End');
  // Releasing the first response lets the run reach the failing section and go on to Last. The
  // text typed next must still land after about Last, so neither event may move the cursor.
  await answer(1);
  await button(/Error.*Empty/i).waitFor();
  await page.keyboard.type(' secret');
  await editor.getByText('about Last secret', { exact: true }).waitFor();
  await answer(2);
  await button(/200 OK.*Last/i).waitFor();

  await editor.getByRole('button', { name: 'Run' }).first().click(twice);
  await answer(3);
  await expect.poll(() => shown('200 OK').count()).toBe(1);
  // Two double clicks gave one run and one send: a second start would add a path, and a stop would
  // have lost /Last.
  expect(server.requests.map(({ target }) => target)).toEqual(['/First', '/Last', '/First']);
  // Only a single send leads to what is missing.
  await send(editor, 'Empty');
  await shown(/has no URL/).waitFor();
  // Typed without a click: the failed send has put the cursor where the URL is missing, so the
  // text arrives there.
  await page.keyboard.type('typed.test');
  await editor.getByText('typed.test', { exact: true }).waitFor();
});

test('two tabs send at once, and each response and capture lands where it was sent from', async () => {
  // Keeps each response by its path, so the two can be released separately and in a chosen order.
  const waiting = new Map<string, ServerResponse>();
  const server = await recordingServer(({ target }, response) => waiting.set(target, response));
  // The path depends on the active environment and the captured name on the document, so a mix-up
  // of either shows in the stored file.
  const document = (name: string) =>
    section(
      name,
      request('GET', `${server.host}/{{place}}`),
      table('runtime-variables', { [name]: '{{$res.body.said}}' }),
    );
  application = await Application.start({
    files: {
      '.pelmor/env-public.yaml':
        'one: { variables: { place: first } }\ntwo: { variables: { place: second } }',
      'a.pelm': document('a'),
      'b.pelm': document('b'),
    },
  });
  const { page } = application;
  await page.evaluate("bridge.env.setActive('one')");
  await send(await application.open('a.pelm'), 'a');
  // Changed while the first request is still unanswered. That request must keep the environment it
  // was sent with.
  await page.evaluate("bridge.env.setActive('two')");
  await send(await application.open('b.pelm'), 'b');
  // No environment is active when the responses come, so the captures can't take theirs from the
  // current choice.
  await page.evaluate("bridge.env.setActive('')");
  await expect.poll(() => [...waiting.keys()]).toEqual(['/first', '/second']);

  const answer = (target: string) => json(waiting.get(target) as ServerResponse, `{"said":"to ${target}"}`);
  // Gives null while the file is missing or only partly written, so that polling goes on instead
  // of failing.
  const captured = () => readFile(at('.pelmor/.process.env.json'), 'utf8').then(JSON.parse, () => null);
  answer('/first');
  await expect.poll(captured).toEqual({ one: { a: 'to /first' } });
  // The tab in front is still b, and the answer to a must not end its waiting state.
  await shown('Executing request...').waitFor();
  await application.open('a.pelm');
  await shown('"to /first"').waitFor();
  answer('/second');
  await expect.poll(captured).toEqual({ one: { a: 'to /first' }, two: { b: 'to /second' } });
  // Tab a is in front when the second response arrives, and it must not show there.
  expect(await shown('"to /second"').count()).toBe(0);
  await application.open('b.pelm');
  await shown('"to /second"').waitFor();
});

test('the sections of a linked file shift no other, and a capture that is not saved keeps its response', async () => {
  const server = await recordingServer(({ target }, response) => json(response, `"from ${target}"`));
  const get = (name: string) => section(name, request('GET', `${server.host}/${name}`));
  // The folder hands down a header and also a socket request. The document's own HTTP request
  // takes precedence over the latter, while the header is added.
  application = await Application.start({
    files: {
      '.pelmor-inherited.pelm':
        table('headers-table', { 'X-Team': 'all' }) + socketRequest('GET', 'ws://gives.way'),
      'shared.pelm': get('x') + get('y'),
      'a.pelm':
        separator('Linked') +
        block('linkedFile', { originalFile: 'shared.pelm' }) +
        get('own') +
        table('runtime-variables', { a: 'b' }),
    },
  });
  const { page } = application;
  // Empties the list as it reads, so each check sees just the requests since the last one. The
  // header is therefore read before this is called.
  const targets = () => server.requests.splice(0).map(({ target }) => target);
  // A folder in the place of the file makes saving the captured variable fail, without touching
  // the request itself.
  await mkdir(at('.pelmor/.process.env.json'), { recursive: true });
  const editor = await application.open('a.pelm');
  await send(editor, 'own');
  // The response appears although the capture couldn't be stored; the failure is reported beside
  // it.
  await shown('"from /own"').waitFor();
  await page.getByText("Couldn't save the runtime variables").waitFor();
  expect(server.requests.flatMap((sent) => headerValues(sent, 'X-Team'))).toEqual(['all']);
  expect(targets()).toEqual(['/own']);

  await untilRead();
  // Runs the linked file's sections, x and then y, and not the document's own request.
  await editor.getByRole('button', { name: 'Run section requests' }).click();
  await shown('"from /y"').waitFor();
  expect(targets()).toEqual(['/x', '/y']);
  // Puts a new section in front, which moves x and y down by one. A retry that went by position
  // would now send x in place of y.
  await writeFile(at('shared.pelm'), get('new') + (await readFile(at('shared.pelm'), 'utf8')));
  await button('Retry request').last().click();
  await expect.poll(() => server.requests.map(({ target }) => target)).toEqual(['/y']);
});

test('every kind of body has its view, foreign markup runs nothing, and Save writes what was served', async () => {
  // Leaves two traces if it runs: a mark on the top window and a request for /leak. Both are
  // looked for at the end.
  const attack = "top.attacked = true; fetch('/leak')";
  // Three million bytes with values from 0 to 250, index 1 giving 7919 % 251 = 138. Many don't
  // form valid text, so a body decoded to a string on its way to disk would be changed.
  const noise = Buffer.from(Array.from({ length: 3_000_000 }, (_, index) => (index * 7919) % 251));
  // The key is at once the name of the section and the path. The sends below follow the order of
  // these entries, which the last check relies on.
  const bodies: Record<string, [type: string, body: string | Buffer, headers?: object]> = {
    gzip: ['application/problem+json', gzipSync('{"packed":[]}'), { 'Content-Encoding': 'gzip' }],
    list: ['application/json', '[1,2]'],
    broken: ['application/json', '[1 2]'],
    xml: ['application/atom+xml', '<a><b>x y</b><c/></a>'],
    latin: ['text/plain; charset=iso-8859-1', Buffer.from('grün', 'latin1')],
    html: [
      'text/html',
      `<script>${attack}</script><img src="HOST/leak" onerror="${attack}"><a target="_self" href="HOST/leak">a link</a>`,
    ],
    svg: [
      'image/svg+xml',
      `<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20" onload="${attack}"/>`,
    ],
    none: ['application/json', ''],
    other: ['application/zip', noise, { 'Content-Disposition': 'attachment; filename="../../.noise.zip"' }],
    pdf: ['application/pdf', `<script>${attack}</script>`],
  };
  const server = await recordingServer(({ target }, response) => {
    // An unknown path such as /leak gets an empty body, but the server still records it.
    const [type = '', body = '', headers] = bodies[target.slice(1)] ?? [];
    response.writeHead(200, { 'Content-Type': type, ...headers });
    // The address is filled in on request, as it isn't known when the bodies are written. Buffers
    // go out untouched.
    response.end(typeof body === 'string' ? body.replaceAll('HOST', `http://${server.host}`) : body);
  });
  const text = Object.keys(bodies).map((name) => section(name, request('GET', `${server.host}/${name}`)));
  application = await Application.start({ files: { 'a.pelm': text.join('') } });
  const { page } = application;
  const editor = await application.open('a.pelm');
  // Polled, since the last response may still be in the view when the next is asked for.
  const expectLines = (...lines: string[]) =>
    expect.poll(() => linesOf('Response body'), { timeout: 10_000 }).toEqual(lines);

  await send(editor, 'gzip');
  await expectLines('{', '  "packed": []', '}');
  await send(editor, 'list');
  await expectLines('[', '  1,', '  2', ']');
  await panel().getByTitle('Fold', { exact: true }).click();
  await expectLines('[…]');
  await send(editor, 'broken');
  // Text that doesn't parse is shown as it came, with a notice, instead of being formatted.
  await expectLines('[1 2]');
  await shown("This isn't valid JSON").waitFor();
  await send(editor, 'xml');
  await expectLines('<a>', '  <b>x y</b>', '  <c/>', '</a>');
  await panel().getByTitle('Fold', { exact: true }).click();
  await expectLines('<a>…</a>');
  // Raw undoes the formatting and shows the XML on one line, as served.
  await button('Raw').click();
  await expectLines('<a><b>x y</b><c/></a>');
  await send(editor, 'latin');
  // The bytes are Latin-1, so reading them as UTF-8 would spoil the ü.
  await expectLines('grün');
  await send(editor, 'html');
  await button('Preview').click();
  const link = panel().frameLocator('iframe').getByText('a link');
  // The link aims at its own frame. That it is still there after the click shows the preview
  // didn't follow it.
  await link.click();
  await link.waitFor();
  await send(editor, 'svg');
  // The size comes from the width and height of the SVG, so the image was really drawn, and its
  // onload must still have done nothing.
  await shown('30 × 20').waitFor();
  await send(editor, 'none');
  await shown('The response has no body.').waitFor();
  await send(editor, 'other');
  await button('Save…').click();
  await application.answer('Save');
  // The served name climbs two folders and starts with a dot, yet the file must be noise.zip in
  // the project. A missing or half-written file counts as false and is tried again.
  await expect
    .poll(
      () =>
        readFile(at('noise.zip')).then(
          (saved) => saved.equals(noise),
          () => false,
        ),
      { timeout: 10_000 },
    )
    .toBe(true);
  // At the end: the browser's viewer takes the keyboard once it has loaded.
  await send(editor, 'pdf');
  await panel().getByTitle('The response as a PDF').waitFor();
  // The body gives way to what is opened below it, and the panel needn't scroll.
  await button('Request and Security').click();
  const scroller = panel().locator('[data-response-scroller]').filter({ visible: true });
  // A difference of 0 means the content is no taller than its box.
  expect(await scroller.evaluate((box) => box.scrollHeight - box.clientHeight)).toBe(0);
  expect(await page.evaluate('window.attacked')).toBeUndefined();
  // One request for each body, in order, and none for /leak, so neither the image, the link nor
  // the scripts reached the server.
  expect(server.requests.map(({ target }) => target.slice(1))).toEqual(Object.keys(bodies));
});

test('a response that is saved in a document is shown when it opens', async () => {
  const headers = [{ type: 'response-headers', attrs: { headers: [{ key: 'X-Saved', value: 'yes' }] } }];
  // The label is an object where text would be expected, and the document must open regardless.
  // The headers are listed as open, so they show without a click.
  const saved = block(
    'response-doc',
    {
      statusCode: 201,
      statusMessage: 'Created',
      sectionLabel: { not: 'text' },
      openNodes: ['response-headers'],
    },
    headers,
  );
  application = await Application.start({ files: { 'a.pelm': saved } });
  await application.open('a.pelm');
  // Nothing has been sent here, so the panel is opened by hand and what it shows comes from the
  // file.
  await application.page.getByRole('button', { name: 'Toggle response panel' }).click();
  await shown('201 Created').waitFor();
  await shown('X-Saved: yes').waitFor();
});
