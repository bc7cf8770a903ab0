/*
 * Runs user scripts through the real window and the built command line, and checks that both give
 * the same results. The first test sends documents whose scripts pass, fail, print too much or
 * loop, and reads the results panel. The second makes scripts sign the resolved URL and body, then
 * recomputes each signature from what the server received. In both, the recording server's request
 * list is the final evidence, so the order of sends matters. The command line steps need a built
 * program in the CLI's dist folder.
 */
import { execFile } from 'node:child_process';
import { createHmac } from 'node:crypto';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { headerValues, recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { pelmor } from './agentSession';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';
import { block, request, separator, table } from './requestDocuments';

const before = (body: string, language = 'javascript') => block('pre_request_block', { body, language });
const after = (body: string, language = 'javascript') => block('post_request_block', { body, language });

test('scripts run around a request as in the command line, and none can hold the window up', async () => {
  // The id of 7 is what the JavaScript and Python tests in the documents below compare with.
  const server = await recordingServer((_request, response) => response.end('{"id": 7}'));
  const get = (path: string) => request('GET', `http://${server.host}/${path}`);
  const application = await Application.start({
    files: {
      'typed.pelm': `${get('{{made}}/{{process.made}}')}Start`,
      'python.pelm':
        get('{{made}}') +
        before('print("making")\npelmor.env.set("made", "py")', 'python') +
        after('pelmor.test("has the id", pelmor.response.json()["id"] == 7)\nnothing()', 'python'),
      '.env': 'apiKey=hidden-k3y2\n',
      'broken.pelm':
        get('never') + before('console.log("got here");\nthrow Error("for " + pelmor.env.get("apiKey"))'),
      'long.pelm':
        get('long') +
        after(`console.log('x'.repeat(5e6));
          for (let i = 0; i < 3000; i++) pelmor.test('number ' + i, () => i !== 2500);
          throw Error('x'.repeat(5e6))`),
      'endless.pelm': `${get('never') + before('for (;;);')}Notes`,
    },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  // Opens a document and starts its request without waiting for a result, so that the caller can
  // act while a script still runs.
  const send = async (name: string) => {
    const opened = await DocumentDriver.open(application, name);
    await opened.text.getByRole('button', { name: 'Run' }).click();
    return opened;
  };
  // Documents opened earlier can leave their own results behind, so only the visible group counts.
  const results = page.getByRole('group', { name: 'Scripts' }).filter({ visible: true });

  const typed = await DocumentDriver.open(application, 'typed.pelm');
  await typed.text.getByText('Start').click();
  await typed.press('End', 'Enter');
  await typed.type('/pre-script\npelmor.env.set("made", "js")');
  // Known before it has a value.
  await typed.text.locator('[data-variable="made"][data-var-value=""]').waitFor();
  // Moves the cursor out of the script block; otherwise the next slash command would be typed into
  // the script.
  await typed.press('ArrowDown');
  await typed.type('/post-script\npelmor.test("seven", () => pelmor.response.json().id === 7)');
  await typed.press('Control+Enter');
  await results.getByText('1 of 1 passed').waitFor();
  // The URL uses the variable both plainly and through process, so the value js makes the path
  // /js/js, which the last check of this test expects.
  expect(await page.evaluate('bridge.variables.read()')).toEqual({ made: 'js' });

  await send('python.pelm');
  // The script's first line records a passing test before its second line fails, so results from
  // before an error have to survive it.
  await results.getByText("name 'nothing' is not defined (line 2)").waitFor();
  await page.getByText('200 OK').filter({ visible: true }).waitFor();
  await results.getByText('making').waitFor();
  const shown = await results.innerText();
  const command = join(import.meta.dirname, '../apps/cli/dist/pelmor.cjs');
  // The error argument is ignored and the output is kept, because the script fails here and an
  // exit code other than zero must not lose the report. This run also sends the second /py
  // request.
  const report = await new Promise<string>((resolve) =>
    execFile(
      process.execPath,
      [command, 'run', 'python.pelm'],
      { cwd: application.project ?? '' },
      (_, output) => resolve(output),
    ),
  );
  // Both texts must appear in both places, so a message worded differently in the window and the
  // command line fails here.
  for (const said of ['has the id', "name 'nothing' is not defined (line 2)"])
    expect([shown, report]).toEqual([expect.stringContaining(said), expect.stringContaining(said)]);

  await send('broken.pelm');
  // The line logged before the throw must still show. The thrown message contains the value of
  // apiKey, which must be masked in the panel and in the toast alike.
  await results.getByText('got here').waitFor();
  await results.getByText('Pre-request script error: for •••••• (line 2)').waitFor();
  await page.locator('[data-sonner-toast]').getByText('error: for •••••• (line 2)').waitFor();

  await send('long.pelm');
  // Number 2500 is the single failing test out of 3000. It has to be visible although it comes
  // late in a list that is cut short.
  await results.getByText('number 2500').waitFor();
  await results.getByText('2002 more').waitFor();
  // The script logs five million characters and throws as many again, so this bound proves that
  // both texts are cut before they reach the page.
  expect((await results.innerText()).length).toBeLessThan(600_000);

  const endless = await send('endless.pelm');
  // The body is pasted into a single-quoted string inside evaluated code, so it may hold double
  // quotes but no single quote or line break.
  const legacy = (body: string) =>
    page.evaluate(`__pelmor_shims__['@/core/request-engine/getRequestFromJson']
      .getRequest({ type: 'doc', content: [
        { type: 'request', content: [{ type: 'url', content: '{{a}}' }] },
        { type: 'pre_request_block', attrs: { body: '${body}' } },
      ] }, 'id', { a: 'old' }).then(({ url, preRequestResult }) => [url, preRequestResult.left])`);
  // Deliberately not awaited: the next call has to finish while this loop and the one in the open
  // document are still running.
  const endlessLegacy = legacy('for (;;);');
  // The script sees no bridge, so typeof gives the text undefined. That value replaces the old one
  // in the URL, and the empty second entry means no error.
  expect(await legacy('pelmor.env.set("a", typeof bridge)')).toEqual(['undefined', '']);
  // Typing has to appear while the loops run, which shows that the scripts don't occupy the
  // window's own thread.
  await endless.text.getByText('Notes').click();
  await endless.type('typed meanwhile');
  await endless.text.getByText('typed meanwhile').waitFor();
  await results.getByText('The script still ran after ten seconds, and was ended.').waitFor();
  // A script that was ended sets nothing, so the placeholder stays in the URL as written, even
  // though a value for it was passed in.
  expect(await endlessLegacy).toEqual(['{{a}}', expect.stringContaining('took too long')]);
  // The path never is absent: neither the script that threw nor the one that looped let its
  // request go out.
  expect(server.requests.map(({ target }) => target)).toEqual(['/js/js', '/py', '/py', '/long']);
});

test('scripts sign the very text that is sent, in the window and in a run', async () => {
  // The key contains a double quote, so a key that was escaped for JSON before signing would give
  // another signature.
  const hmac = (text: string) => createHmac('sha256', 'k"1').update(text).digest('hex');
  // The note combines quotes, a backslash, a line break, a placeholder and a letter outside ASCII,
  // each of which can change when a value is put into JSON, a form or a URL.
  const order = { id: 12, note: 'say "hi"\\\n{{key}} ü' };
  const server = await recordingServer((_, response) =>
    response.setHeader('Content-Type', 'application/json').end(JSON.stringify(order)),
  );
  // The nonce is set before anything is resolved, because the bodies and the query contain it.
  // Where the request has no body text, resolve is called without an argument, and its result must
  // equal the body that is sent.
  const sign = {
    javascript: `const { createHmac, randomUUID } = require('node:crypto');
      pelmor.env.set('nonce', randomUUID() + ' "{{key}}"');
      const { url, body } = pelmor.request;
      // An empty text stays empty, also where a form is sent.
      const signed = pelmor.env.resolve('') + pelmor.env.resolve('id="{{key}}"') + pelmor.env.resolve(url)
        + (body ? pelmor.env.resolve(body) : pelmor.env.resolve());
      pelmor.env.set('signature', createHmac('sha256', pelmor.env.get('key')).update(signed).digest('hex'));`,
    python: `import hashlib, hmac, uuid
pelmor.env.set("nonce", str(uuid.uuid4()) + ' "{{key}}"')
request = pelmor.request
signed = pelmor.env.resolve('id="{{key}}"') + pelmor.env.resolve(request.url)
signed += pelmor.env.resolve(request.body) if request.body else pelmor.env.resolve()
pelmor.env.set("signature", hmac.new(pelmor.env.get("key").encode(), signed.encode(), hashlib.sha256).hexdigest())`,
  };
  // The order and the count stand without quotes and must arrive as JSON values, while the others
  // are filled into strings. The faker values are random, so signing and sending must use the same
  // draw.
  const values = `"made": "{{made}}", "order": {{process.order}}, "note": "{{process.order.note}}", "count": {{count}},
    "nonce": "{{nonce}}", "kept": "{{process.nonce}}", "name": "{{$faker.person.fullName}}", "mail": "{{mail}}"`;
  const url = `${server.host}/ü?a=b`;
  const bodies = {
    json: request('POST', url) + block('json_body', { body: `{${values}}` }),
    text:
      request('POST', url) +
      block('text_body', { body: values, contentType: 'application/x-www-form-urlencoded' }),
    graphql:
      block('gqlquery', {}, [
        { type: 'gqlurl', content: url },
        { type: 'gqlbody', attrs: { body: '{ find(text: "{{made}}", nonce: "{{nonce}}") { id } }' } },
      ]) + block('gqlvariables', { body: `{${values}}` }),
    form:
      request('POST', url) +
      table('url-table', {
        'a b': '{{made}}&{{nonce}}',
        '{{key}}': '{{process.order.note}}',
        mail: '{{mail}}',
      }),
    none: request('GET', url),
    unsent: request('GET', url) + block('json_body', { body: `{${values}}` }),
  };
  // Six kinds of body times two languages gives twelve sections, each with its own script and
  // signature.
  const sections = Object.entries(bodies).flatMap(([name, blocks]) =>
    Object.entries(sign).map(
      ([language, script]) =>
        separator(`${name} ${language}`) +
        blocks +
        table('headers-table', { 'X-Id': 'id="{{key}}"', 'X-Signature': '{{signature}}' }) +
        table('query-table', { '{{key}}': "it's {{made}}", nonce: '{{nonce}}' }) +
        before(script, language),
    ),
  );
  // Resolving made takes two steps: it leads to quoted and key, whose values bring in quotes, a
  // backslash and a line break.
  const variables = { key: 'k"1', made: '{{quoted}}/{{key}}', quoted: 'a "b" \\ c\n', count: 7 };
  const application = await Application.start({
    files: {
      '.pelmor/env-public.yaml': JSON.stringify({
        dev: { variables: { ...variables, mail: '{{$faker.internet.email}}' } },
      }),
      'a.pelm':
        request('GET', url) + table('runtime-variables', { order: '{{$res.body}}' }) + sections.join(''),
    },
  });
  onTestFinished(() => application.close());
  const check = () => {
    // Taking the requests out of the list lets the second check start from nothing. The first
    // request is dropped because it only captures the order and carries no signature.
    const [, ...signed] = server.requests.splice(0);
    for (const sent of signed) {
      // Rebuilt from what arrived, so the encoding of ü and the added query parameters must match
      // what the script signed.
      const text = `id="k"1"http://${server.host}${sent.target}${sent.body}`;
      expect(headerValues(sent, 'X-Signature'), text).toEqual([hmac(text)]);
    }
    // Without this count, a run that sent no signed request would pass the loop above.
    expect(signed).toHaveLength(sections.length);
  };

  const { page, home, project } = application;
  await page.evaluate('bridge.env.setActive("dev")');
  await application.open('a.pelm');
  await page.getByRole('button', { name: 'Run All' }).click();
  // One capturing request plus twelve signed ones makes thirteen.
  await expect.poll(() => server.requests.length, { timeout: 30_000 }).toBe(1 + sections.length);
  check();

  const choice = ['--env', '.pelmor/env-public.yaml', '--environment', 'dev'];
  expect(await pelmor(project ?? '', home, 'run', 'a.pelm', ...choice)).toMatchObject({ code: 0 });
  check();
});
