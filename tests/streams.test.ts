/*
 * Drives the real application against local WebSocket, gRPC, GraphQL and MCP servers and checks
 * what the Responses panel shows beside what the servers received. A document is built from
 * sections, run puts the cursor into one of them and starts it, and write sends a further message
 * on the open stream. The helpers read the shared application variable when they are called, so a
 * test must assign it before using them. The steps within a test build on one another: message
 * lists and client arrays grow from the start of the test to its end.
 */
import { writeFile } from 'node:fs/promises';
import type { Locator } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { mcpServer } from '../packages/engine/src/node/testing/mcpServer';
import {
  echoSocketServer,
  orderServer,
  subscriptionServer,
} from '../packages/engine/src/node/testing/streamServers';
import { Application } from './harness';
import { block, request, separator, socketRequest, table } from './requestDocuments';

let application: Application;
// Closes whichever application the test assigned last, also after a failure.
afterEach(() => application.close());

const panel = () => application.page.getByRole('region', { name: 'Responses' });
const stream = () => panel().getByRole('region', { name: 'Stream' });
const press = (name: string) => stream().getByRole('button', { name, exact: true }).click();
const reaches = (state: string) => stream().getByRole('status').filter({ hasText: state }).waitFor();
/**
 * Picks the rows whose icon has this name and returns their texts as they are now. It does not
 * wait for a row to come, so callers poll it unless an earlier step has already waited.
 */
const messages = (kind: string) =>
  stream()
    .getByRole('option')
    .filter({ has: application.page.getByRole('img', { name: kind }) })
    .locator('.truncate')
    .allInnerTexts();
/**
 * The line "about name" is there for run, which clicks it to put the cursor into the section.
 */
const section = (name: string, ...blocks: string[]) =>
  `${separator(name)}about ${name}\n\n${blocks.join('')}`;

/**
 * Control+Enter runs the section that holds the cursor, hence the click before it.
 */
async function run(editor: Locator, name: string): Promise<void> {
  await editor.getByText(`about ${name}`, { exact: true }).click();
  await application.page.keyboard.press('Control+Enter');
}

/**
 * The same keys as in run, but with the focus in the message field they send its text.
 */
async function write(text: string): Promise<void> {
  const field = stream().getByRole('group', { name: 'Message' }).getByRole('textbox');
  // The click keeps a document from taking the focus that only just comes back.
  await field.click();
  await field.fill(text);
  await application.page.keyboard.press('Control+Enter');
}

test('a WebSocket loses and repeats nothing while its view comes and goes, and ends with its tab', async () => {
  const { host, clients } = await echoSocketServer();
  application = await Application.start({
    files: {
      '.env': `base=http://${host}\n`,
      '.pelmor/env-private.yaml':
        'dev: { variables: { token: secret } }\nlive: { variables: { token: other } }',
      'a.pelm':
        section(
          'Feed',
          socketRequest('WSS', '{{base}}/feed'),
          table('auth', { token: '{{token}}' }, { authType: 'bearer' }),
        ) + section('Other', request('GET', 'http://127.0.0.1:9')),
      'b.pelm': 'other\n',
    },
  });
  const { page } = application;
  await page.evaluate('bridge.env.setActive("dev")');
  const editor = await application.open('a.pelm');
  await run(editor, 'Feed');
  await reaches('Open');
  // The token came from dev, the environment that was active at the time of Run.
  expect(clients[0]?.request.headers.authorization).toBe('Bearer secret');
  // Its server gets no secret of another environment.
  await page.evaluate('bridge.env.setActive("live")');
  await write('{"token":"{{token}}"}');
  await expect.poll(() => messages('Received')).toEqual(['{"token":"secret"}']);
  await write('{{missing}}');
  await stream().getByText('Not sent. No value for {{missing}}.').waitFor();
  // No such environment is in the file above, so sending is refused instead of going out with
  // values missing.
  await page.evaluate('bridge.env.setActive("gone")');
  await write('for whom?');
  await stream().getByText('Not sent. The environment "gone" is missing.').waitFor();
  await page.evaluate('bridge.env.setActive("live")');
  await press('Pause');
  await reaches('Paused');
  // Refused while paused, this text stays in the field. After the reconnection below, Send
  // delivers it to the second client.
  await write('kept');
  await stream().getByText('Not sent. The connection is paused.').waitFor();
  await press('Resume');
  await reaches('Open');

  await application.open('b.pelm');
  // Arrives while another tab covers the stream and must still be listed. Binary data is shown in
  // hex, so 0 and 255 become "00 ff".
  clients[0]?.socket.send(Buffer.from([0, 255]));
  await application.open('a.pelm');
  await stream().getByRole('option', { name: '00 ff' }).click();
  // Goes to the first entry and one down, which moves the selection from the binary message to one
  // with the secret.
  await page.keyboard.press('Home');
  await page.keyboard.press('ArrowDown');
  await stream().getByRole('region', { name: 'Selected message' }).getByText('"secret"').waitFor();
  // Running another section of the document replaces the response but must not end the stream.
  await run(editor, 'Other');
  await panel().getByText('Still open').waitFor();
  clients[0]?.socket.send('later');
  await expect.poll(() => messages('Received')).toEqual(['{"token":"secret"}', '00 ff', 'later']);
  expect(await messages('Sent')).toEqual(['{"token":"secret"}']);

  // Cuts the connection without a closing handshake, which WebSocket reports as 1006.
  clients[0]?.socket.terminate();
  await reaches('Closed · 1006');
  await press('Reconnect');
  await reaches('Open');
  await press('Send');
  await expect.poll(() => clients[1]?.received).toEqual(['kept']);
  await run(editor, 'Feed');
  // The first client was cut off, the second was closed with 4000 when Feed ran again, and the
  // third is still open until its tab closes.
  await expect.poll(() => clients.map(({ closeCode }) => closeCode)).toEqual([1006, 4000, undefined]);
  await page.keyboard.press('Control+w');
  await expect.poll(() => clients[2]?.closeCode).toBe(4000);
});

test('a stream lists the results of assertions, scripts and crashed plugins, and goes on while the plugins are reloaded', async () => {
  const { host } = await echoSocketServer();
  const crash =
    "context.pipeline.registerHook('pre-processing', () => { throw new Error('Out of order'); });";
  // The hook throws on every request it prepares. The stream has to open all the same and list the
  // failure among its errors.
  application = await Application.start({
    plugins: { crashing: `export default (context) => ({ onload() { ${crash} } });` },
    files: {
      'a.pelm': section(
        'Feed',
        socketRequest('WS', host),
        table('assertions-table', { status: '101', 'headers.x-key': 'exists' }),
        block('post_request_block', {
          language: 'javascript',
          body: 'pelmor.env.set("seen", pelmor.response.status)',
        }),
      ),
    },
  });
  const editor = await application.open('a.pelm');
  await run(editor, 'Feed');
  await expect
    .poll(() => messages('Error'))
    .toEqual([
      expect.stringContaining(
        'The plugin "crashing" failed while it was preparing the request: Out of order',
      ),
      'Failed: headers.x-key exists. Actual: no value',
    ]);
  expect(await messages('Event')).toContain('Passed: status = 101');
  // The script stored the status of the handshake, so the echo server returns 101.
  await write('{{process.seen}}');
  await expect.poll(() => messages('Received')).toEqual(['101']);

  // The variable and the connection both have to outlive the reload, so the same text yields a
  // second 101.
  await application.page.evaluate("dispatchEvent(new Event('pelmor:reloadPlugins'))");
  await write('{{process.seen}}');
  await expect.poll(() => messages('Received')).toEqual(['101', '101']);
  // Switching off the plugin behind the stream ends it with a reason, but what was received stays
  // listed.
  await application.page.evaluate("bridge.extensions.setEnabled('pelmor-websocket', false)");
  await reaches('Closed · Its plugin was updated or switched off');
  expect(await messages('Received')).toEqual(['101', '101']);
  await application.page.evaluate("bridge.extensions.setEnabled('pelmor-websocket', true)");
  await run(editor, 'Feed');
  // The text last written is still in the field after a new Run.
  await stream().getByRole('textbox').getByText('{{process.seen}}').waitFor();
});

test('gRPC methods are chosen from a proto file, and each Run makes one call', async () => {
  // The path, package and service stay the same, so the sections differ only in method, kind of
  // call and message.
  const call = (method: string, callType: string, body: string) =>
    socketRequest('GRPC', '{{host}}') +
    block('grpc-call', {
      protoFilePath: 'protos/shop/orders.proto',
      package: 'shop.v1',
      service: 'Orders',
      method,
      callType,
      body,
    });
  application = await Application.start({
    files: {
      'a.pelm':
        section('Get', call('Gone', 'unary', '')) +
        section('Watch', call('Watch', 'server_streaming', '{"data": "fail"}')) +
        section('Collect', call('Collect', 'client_streaming', '{"data": "a"}')),
    },
  });
  const { page, project } = application;
  // The server needs the project's folder, which exists once the application has started, and .env
  // needs the server's address. Hence this order.
  const { host, calls } = await orderServer(project ?? '');
  // The id is 2^53 + 1, which a JavaScript number cannot hold: it would turn into
  // 9007199254740992. Its exact return shows that it never passed through one.
  await writeFile(`${project}/.env`, `host=${host}\nid=9007199254740993\n`);
  const editor = await application.open('a.pelm');
  await editor.getByText('Orders/Gone is no longer in the proto file.').waitFor();
  await editor.getByRole('button', { name: 'Orders/Gone' }).click();
  await page.getByRole('option', { name: 'Orders/Chat' }).waitFor();
  // Narrows the list of methods to the one that Enter then takes. The wait for order_id below
  // shows that the message now has that method's fields.
  await page.keyboard.type('get');
  await page.keyboard.press('Enter');
  const message = editor.locator('.cm-content').first();
  await message.getByText('order_id').waitFor();
  await message.fill('{"order_id": {{id}}}');
  await run(editor, 'Get');
  await panel().getByText('0 OK').waitFor();
  await expect.poll(() => messages('Received')).toEqual(['{"order_id":"9007199254740993","data":""}']);

  await run(editor, 'Watch');
  await reaches('Failed · 5 NOT_FOUND: No such order');
  await run(editor, 'Collect');
  await reaches('Open');
  // The field starts with the block's own body, so this sends "a". The broken text is refused and
  // "b" follows, which makes two sent messages and the answer "a+b".
  await press('Send');
  await write('{broken');
  await stream().getByText('Not sent. The message is not valid JSON').waitFor();
  await write('{"data": "b"}');
  await expect.poll(() => messages('Sent')).toHaveLength(2);
  await press('End stream');
  await expect.poll(() => messages('Received')).toEqual(['{"order_id":"0","data":"a+b"}']);
  await reaches('Closed');
  // Once the stream has ended, the focus is on the list of messages and no text is selected.
  expect(await page.evaluate('[document.activeElement.role, String(getSelection())]')).toEqual([
    'listbox',
    '',
  ]);
  // One call each for Get, Watch and Collect: the further messages of Collect did not start calls
  // of their own.
  expect(calls).toHaveLength(3);
});

test('two subscriptions run on one endpoint, and a wrong field shows the message of the server', async () => {
  const { host, sockets } = await subscriptionServer();
  // The scheme is the only difference in the address, so http and ws subscriptions meet at the
  // same host.
  const subscribe = (scheme: string, field: string) =>
    block('gqlquery', {}, [
      { type: 'gqlurl', content: `${scheme}://${host}` },
      { type: 'gqlbody', attrs: { body: `subscription { ${field} }` } },
    ]);
  application = await Application.start({
    files: {
      'a.pelm':
        section('One', subscribe('http', 'tick(name: "a")')) +
        section('Two', subscribe('ws', 'tick(name: "b")')) +
        section('Wrong', subscribe('ws', 'wrong')),
    },
  });
  const editor = await application.open('a.pelm');
  await run(editor, 'Wrong');
  await reaches('Cannot query field "wrong"');
  await run(editor, 'One');
  await expect.poll(() => messages('Received')).toEqual(['{"tick":"a"}']);
  await run(editor, 'Two');
  await expect.poll(() => messages('Received')).toEqual(['{"tick":"a"}', '{"tick":"b"}']);
  // Stops the first of the two streams. The one socket that is left shows that the other
  // subscription goes on.
  await stream().getByRole('button', { name: 'Stop' }).first().click();
  await expect.poll(() => sockets.size).toBe(1);
});

test('an MCP tool is picked from the server and called, and failures say why', async () => {
  const { url } = await mcpServer();
  // The token is wrong on purpose: the refusal has to tell where to authorise and how to add the
  // result.
  const locked = [
    block('mcp-request', {}, [{ type: 'mcpurl', content: url }, { type: 'mcp-operation' }]),
    table('auth', { token: 'wrong' }, { authType: 'bearer' }),
  ];
  application = await Application.start({
    files: { 'a.pelm': section('Locked', ...locked) + section('New') },
  });
  const { page } = application;
  const editor = await application.open('a.pelm');
  await run(editor, 'Locked');
  await panel()
    .getByText(/Authorise at http:.*\/authorize\s+Add them to this section with \/auth/)
    .waitFor();

  // Opens a fresh line in the empty section, since the block is inserted by a typed command.
  await editor.getByText('about New').click();
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await page.keyboard.type('/mcp');
  await page.getByRole('option', { name: 'MCP Request' }).waitFor();
  await page.keyboard.press('Enter');
  await page.keyboard.type(url);
  // The Locked section has the same button, so the last one belongs to the new block.
  await editor.getByRole('button', { name: 'Operation: List tools' }).last().click();
  await page.getByRole('menuitemradio', { name: 'Call tool' }).click();
  await editor.getByRole('button', { name: 'Pick…' }).click();
  // From the list's second page.
  await page.getByRole('option', { name: 'wave' }).waitFor();
  await page.getByRole('option', { name: 'greet' }).click();
  await editor.getByText('Says hello').waitFor();
  // Finds the arguments by the empty name that picking greet has filled in.
  await editor.locator('.cm-content').filter({ hasText: '"name": ""' }).fill('{"name": "Ada"}');
  await page.keyboard.press('Control+Enter');
  await panel().getByText('Hello Ada').waitFor();
  // Alters the picked name, so that the call asks for a different tool and comes back as a tool
  // error.
  await editor.getByRole('textbox', { name: 'tool' }).pressSequentially('no-');
  await page.keyboard.press('Control+Enter');
  await panel().getByText('Tool error').waitFor();
});
