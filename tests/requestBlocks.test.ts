import { expect, onTestFinished, test } from 'vitest';
import { headerValues, recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';

test('two requests are written into an empty document and sent, by keyboard alone', async () => {
  const server = await recordingServer((_request, response) => {
    response.writeHead(201, { 'Content-Type': 'application/json' }).end('{"id":"ord_7"}');
  });
  const variables = `{ baseUrl: "http://${server.host}", user: ada }`;
  const application = await Application.start({
    files: { 'orders.pelm': '', '.pelmor/env-public.yaml': `dev: { variables: ${variables} }` },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  await page.evaluate("bridge.env.setActive('dev')");
  const document = await DocumentDriver.open(application, 'orders.pelm');
  const type = (letters: string) => document.type(letters);
  const press = (...keys: string[]) => document.press(...keys);

  await type('/request\npo\n{{baseUrl}}/orders\n');
  await type('/headers\nX-Shop\n7\nX-Dry-Run\ntrue');
  await press('Control+/', 'ArrowDown');

  await type('/auth\n\n');
  await page.getByRole('menuitemradio', { name: 'Inherit' }).and(page.locator(':focus')).waitFor();
  await type('ba');
  await page.getByRole('menuitemradio', { name: 'Basic' }).and(page.locator(':focus')).waitFor();
  await press('Enter');
  await document.text.getByText('username').waitFor();
  await type('{{user}}\nsecret\n');

  await type('/json\n"sku": "MUG", // the blue one');
  await press('ArrowDown', 'ArrowDown');
  await type('/assertions\nstatus\n201');
  await press('ArrowDown');
  await type('/runtime-variables\norder\n{{$res.body.id}}');
  await press('Control+Enter');
  await page.getByText('201 Created').waitFor();
  await page.getByText('1 of 1 passed').waitFor();

  await press('ArrowDown');
  await type('/new-request\n');
  await type('/request\n\n{{baseUrl}}/orders/{id}\n/path\n{{process.order}}');
  await press('Control+Shift+Enter');
  await expect.poll(() => server.requests.length).toBe(3);

  const [first, again, second] = server.requests;
  expect(again).toEqual(first);
  expect(first).toMatchObject({ method: 'POST', target: '/orders' });
  expect(String(first?.body)).toBe('{\n "sku": "MUG" \n}');
  const sent = ['X-Shop', 'X-Dry-Run', 'Authorization'].map((name) => first && headerValues(first, name));
  expect(sent).toEqual([['7'], [], [`Basic ${btoa('ada:secret')}`]]);
  expect(second).toMatchObject({ method: 'GET', target: '/orders/ord_7' });
  expect(await document.save()).toContain('// the blue one');
});
