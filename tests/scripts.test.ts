import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';
import { block, request } from './requestDocuments';

const before = (body: string, language = 'javascript') => block('pre_request_block', { body, language });
const after = (body: string, language = 'javascript') => block('post_request_block', { body, language });

test('scripts run around a request as in the command line, and none can hold the window up', async () => {
  const server = await recordingServer((_request, response) => response.end('{"id": 7}'));
  const get = (path: string) => request('GET', `http://${server.host}/${path}`);
  const application = await Application.start({
    files: {
      'typed.pelm': `${get('{{made}}/{{process.made}}')}Start`,
      'python.pelm':
        get('{{made}}') +
        before('print("making")\npelmor.env.set("made", "py")', 'python') +
        after('pelmor.test("has the id", pelmor.response.json()["id"] == 7)\nnothing()', 'python'),
      'broken.pelm': get('never') + before('console.log("got here");\nJSON.parse("{")'),
      'long.pelm':
        get('long') +
        after(`console.log('x'.repeat(5e6));
          for (let i = 0; i < 3000; i++) pelmor.test('number ' + i, () => i !== 2500)`),
      'endless.pelm': `${get('never') + before('for (;;);')}Notes`,
    },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  const send = async (name: string) => {
    const opened = await DocumentDriver.open(application, name);
    await opened.text.getByRole('button', { name: 'Run' }).click();
    return opened;
  };
  const results = page.getByRole('group', { name: 'Scripts' }).filter({ visible: true });

  const typed = await DocumentDriver.open(application, 'typed.pelm');
  await typed.text.getByText('Start').click();
  await typed.press('End', 'Enter');
  await typed.type('/pre-script\npelmor.env.set("made", "js")');
  // Known before it has a value.
  await typed.text.locator('[data-variable="made"][data-var-value=""]').waitFor();
  await typed.press('ArrowDown');
  await typed.type('/post-script\npelmor.test("seven", () => pelmor.response.json().id === 7)');
  await typed.press('Control+Enter');
  await results.getByText('1 of 1 passed').waitFor();
  expect(await page.evaluate('bridge.variables.read()')).toEqual({ made: 'js' });

  await send('python.pelm');
  await results.getByText("name 'nothing' is not defined (line 2)").waitFor();
  await page.getByText('200 OK').filter({ visible: true }).waitFor();
  await results.getByText('making').waitFor();
  const shown = await results.innerText();
  const command = join(import.meta.dirname, '../apps/cli/dist/pelmor.cjs');
  const report = await new Promise<string>((resolve) =>
    execFile(
      process.execPath,
      [command, 'run', 'python.pelm'],
      { cwd: application.project ?? '' },
      (_, output) => resolve(output),
    ),
  );
  for (const said of ['has the id', "name 'nothing' is not defined (line 2)"])
    expect([shown, report]).toEqual([expect.stringContaining(said), expect.stringContaining(said)]);

  await send('broken.pelm');
  await results.getByText('got here').waitFor();
  await results.getByText(/Pre-request script error: .* \(line 2\)/).waitFor();

  await send('long.pelm');
  await results.getByText('number 2500').waitFor();
  await results.getByText('2001 more').waitFor();
  expect((await results.innerText()).length).toBeLessThan(600_000);

  const endless = await send('endless.pelm');
  const legacy = (body: string) =>
    page.evaluate(`__pelmor_shims__['@/core/request-engine/getRequestFromJson']
      .getRequest({ type: 'doc', content: [
        { type: 'request', content: [{ type: 'url', content: '{{a}}' }] },
        { type: 'pre_request_block', attrs: { body: '${body}' } },
      ] }, 'id', { a: 'old' }).then(({ url, preRequestResult }) => [url, preRequestResult.left])`);
  const endlessLegacy = legacy('for (;;);');
  expect(await legacy('pelmor.env.set("a", typeof bridge)')).toEqual(['undefined', '']);
  await endless.text.getByText('Notes').click();
  await endless.type('typed meanwhile');
  await endless.text.getByText('typed meanwhile').waitFor();
  await results.getByText('The script still ran after ten seconds, and was ended.').waitFor();
  expect(await endlessLegacy).toEqual(['{{a}}', expect.stringContaining('took too long')]);
  expect(server.requests.map(({ target }) => target)).toEqual(['/js/js', '/py', '/py', '/long']);
});
