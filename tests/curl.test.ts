import { expect, onTestFinished, test } from 'vitest';
import { headerValues, recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';

test('a pasted curl command fills an empty request or starts a section, and is sent as curl sends it', async () => {
  const { host, requests } = await recordingServer();
  const application = await Application.start({
    files: { 'a.pelm': '', 'notes.pelm': 'Notes', 'note.txt': 'from a file' },
    plugins: { probe: 'export default (context) => ({ onload() { window.context = context; } });' },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  const document = await DocumentDriver.open(application, 'a.pelm');
  const send = async () => {
    const count = requests.length;
    await document.press('Control+Enter');
    await expect.poll(() => requests.length, { timeout: 20_000 }).toBe(count + 1);
    return requests[count];
  };

  await document.type('/request\n');
  const empty = await document.content();
  const path = '/a/s3cret%2Fs3cret?q=x%20y&next=%2F%3Fk%3Ds3cret%252Fs3cret';
  const command = `curl -k '${host}${path}' \\\n -u ada:s3cret/s3cret -b 'c=1; d=2' --json $'{"a":\\r\\n"$(id)"}'`;
  await document.paste(command);
  await page.getByText('The document now holds secrets: Basic auth, c, d').waitFor();
  await page.getByText('Left out of the curl command: -k.').waitFor();
  const first = 'request query-table headers-table cookies-table auth json_body paragraph';
  expect(await document.blockTypes()).toBe(first);
  await document.press('Control+z');
  expect(await document.content()).toBe(empty);
  await document.press('Control+Shift+z');
  const sent = await send();
  expect(sent).toMatchObject({ method: 'POST', target: path });
  expect(String(sent?.body)).toBe('{"a":\r\n"$(id)"}');
  expect(['Authorization', 'Cookie'].map((name) => sent && headerValues(sent, name))).toEqual([
    [`Basic ${btoa('ada:s3cret/s3cret')}`],
    ['c=1; d=2'],
  ]);

  await page.getByRole('button', { name: 'Move them there' }).click();
  await expect.poll(() => document.content()).not.toContain('s3cret');
  expect(await document.content()).toContain('"{{127Credentials}}"');
  expect(await send()).toEqual(sent);

  // The cursor is in the first request, whose other blocks must stay with it.
  await document.paste(`curl --globoff ${host}/b -F f=@note.txt --form-string 'g=@x;y'`);
  expect(await document.blockTypes()).toMatch(
    /^request-separator request query-table .* json_body request-separator request multipart-table paragraph$/,
  );
  expect(String((await send())?.body)).toMatch(/filename="note.txt".*from a file.*name="g"\r\n\r\n@x;y\r\n/s);

  const unclosed = `curl ${host} \\\n  -d '*a* -H "b: c"`;
  await document.paste(unclosed);
  await page.getByText('a quote that is never closed').waitFor();
  expect(await document.evaluate('doc.children.map((node) => node.attrs.body)')).toContain(unclosed);

  const notes = await DocumentDriver.open(application, 'notes.pelm');
  await notes.press('Control+End', 'Enter');
  await notes.paste(`curl ${host}/c`);
  expect(await notes.blockTypes()).toBe('paragraph request paragraph');
  expect(await notes.save()).not.toContain('EMPTY_LINE');

  await page.evaluate(`context.project.importCurl('imported', 'curl ${host}/imported')`);
  await page.getByText(`${host}/imported`).click();
  expect(await send()).toMatchObject({ method: 'GET', target: '/imported' });
});
