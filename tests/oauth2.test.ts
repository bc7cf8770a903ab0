/*
 * Drives the OAuth 2 login of the running application through its window, and checks which token
 * requests reach a mock issuer and which tokens the API requests carry. Each test starts its
 * issuers first, because the application's `dev` environment needs an issuer's address. The
 * documents take their auth table from `auth`, and `{{issuer}}` and `{{secret}}` in it are filled
 * from that environment. A test shapes an answer by setting `next` before the click or send that
 * leads to the token request.
 */
import { once } from 'node:events';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { OAuth2Server } from 'oauth2-mock-server';
import { expect, onTestFinished, test, vi } from 'vitest';
import { listenLocally } from '../packages/engine/src/node/testing/listenLocally';
import { headerValues, recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';
import { request, table } from './requestDocuments';

const patiently = { timeout: 20_000 };

/** `asked` has the token requests, `issued` their access tokens; `next` is added to the next answer. */
async function startIssuer() {
  const server = new OAuth2Server();
  await server.issuer.keys.generate('ES256');
  await server.start(0, '127.0.0.1');
  onTestFinished(() => server.stop());
  const issuer = {
    url: `http://127.0.0.1:${server.address().port}`,
    asked: [] as Record<string, string>[],
    issued: [] as string[],
    next: {},
  };
  server.service.on('beforeResponse', ({ body }, incoming) => {
    issuer.asked.push({ ...incoming.body, authorization: incoming.headers.authorization });
    // Object.assign changes the answer's body in place, so the application receives the added
    // fields. A field set to undefined drops out of the JSON, which is how a test withholds an
    // access token or a refresh token.
    issuer.issued.push(Object.assign(body, issuer.next).access_token);
    // Each change serves one answer. The request after a forced error therefore gets a normal
    // token again without any reset in the test.
    issuer.next = {};
  });
  return issuer;
}

async function start(files: Record<string, string>, issuer: string) {
  // The plus sign in the secret shows whether it is encoded properly: unescaped in a form it would
  // arrive as a space.
  const variables = `{ issuer: "${issuer}", secret: "s+1" }`;
  const application = await Application.start({
    files: {
      ...files,
      '.pelmor/env-public.yaml': `dev: { variables: ${variables} }\nother: { variables: {} }`,
    },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  await page.evaluate("bridge.env.setActive('dev')");
  return {
    application,
    page,
    // Several documents are open at once, so the filter keeps hidden matches out of a click that
    // must find exactly one button.
    click: (name: string) => page.getByRole('button', { name }).filter({ visible: true }).click(),
    see: (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first().waitFor(),
  };
}

const client = {
  token_url: '{{issuer}}/token',
  client_id: 'shop',
  client_secret: '{{secret}}',
  scope: 'read',
};
/**
 * `rows` comes after `client`, so a row of the same name wins: `auth({ token_url }, …)` replaces
 * only the address.
 */
const auth = (rows: object, oauth2Config: object) =>
  table('auth', { ...client, ...rows }, { authType: 'oauth2', oauth2Config });

test('a token is got, sent, renewed once for two tabs, and forgotten', async () => {
  const issuer = await startIssuer();
  const api = await recordingServer();
  // Holds token requests back, so that both tabs wait at once.
  let held = Promise.resolve();
  // Stands between the application and the issuer as its token address. It reads `held` anew for
  // each request, so a test can replace the promise at any time before the request arrives.
  const gate = await recordingServer(async ({ body, headers }, response) => {
    await held;
    const passed = headers.filter(([name]) => /^(content-type|authorization)$/i.test(name));
    response.end(
      await (await fetch(`${issuer.url}/token`, { method: 'POST', headers: passed, body })).text(),
    );
  });
  const text = () =>
    request('GET', api.host) +
    auth({ username: 'ada', password: 'pw' }, { grantType: 'password', autoRefresh: true });
  const { application, page, click, see } = await start(
    { 'a.pelm': text(), 'b.pelm': text() },
    `http://${gate.host}`,
  );
  // Collects the tokens of all API requests so far. The later comparison with exactly two entries
  // thus also proves that neither the send without a token nor the expired token reached the API.
  const sentTokens = () => api.requests.flatMap((sent) => headerValues(sent, 'Authorization'));
  const send = async (name: string) => (await DocumentDriver.open(application, name)).press('Control+Enter');

  await send('a.pelm');
  await see('This request has no OAuth 2 token. Press "Get token"');
  // One second of life makes the token expire while the test watches. The refresh token looks like
  // a variable on purpose: text from the provider must be sent back as it is, not filled in as
  // `s+1`.
  issuer.next = { expires_in: 1, refresh_token: '{{secret}}' };
  await click('Get token');
  await see('Expired');
  expect(issuer.asked).toMatchObject([{ grant_type: 'password', username: 'ada', client_secret: 's+1' }]);

  let release = () => {};
  // Must be in place before the send, or the renewal would pass the gate at once and the second
  // tab would have nothing to wait for.
  held = new Promise((resolve) => {
    release = resolve;
  });
  // This answer brings no new refresh token, so the stored one has to survive the renewal, as
  // checked below.
  issuer.next = { refresh_token: undefined, access_token: 'renewed-{{secret}}' };
  await send('a.pelm');
  // The first request at the gate came from "Get token", the second is the renewal. Only then is
  // the other tab sent, while that renewal hangs.
  await expect.poll(() => gate.requests.length, patiently).toBe(2);
  await send('b.pelm');
  await page.getByRole('button', { name: 'Stop' }).filter({ visible: true }).first().waitFor();
  release();
  await expect
    .poll(sentTokens, patiently)
    .toEqual(['Bearer renewed-{{secret}}', 'Bearer renewed-{{secret}}']);
  // toMatchObject also compares the length of arrays, so a second renewal for the second tab would
  // fail here.
  expect(issuer.asked.slice(1)).toMatchObject([{ grant_type: 'refresh_token', refresh_token: '{{secret}}' }]);
  expect(await page.evaluate("bridge.variables.get('oauth2_refresh_token')")).toBe('{{secret}}');
  await see('Valid until');

  await click('Forget token');
  await see('No token');
  expect(await page.evaluate('bridge.variables.read()')).toEqual({});

  const choose = async (label: string, name: string) => {
    await click(label);
    await page.getByRole('menuitemradio', { name }).click();
    // The button carries the chosen value in its name, so this waits until the choice has taken
    // effect before the next step.
    await page.getByRole('button', { name: `${label} ${name}` }).waitFor();
  };
  await choose('Grant:', 'Client Credentials');
  await click('Advanced');
  await choose('Client credentials:', 'As Basic header');
  await page.getByLabel('Custom parameters').pressSequentially('audience=a b');
  // An error in place of a token. It is used up by the first click, so the second click succeeds
  // with the same settings.
  issuer.next = { access_token: undefined, error: 'invalid_scope', error_description: 'Not yours' };
  await click('Get token');
  await see('invalid_scope: Not yours');
  await click('Get token');
  await see('Valid until');
  // toEqual allows no further fields, so the client's id and secret must be gone from the body. In
  // the header the secret is form-encoded before Base64: `s+1` becomes `s%2B1`.
  expect(issuer.asked.at(-1)).toEqual({
    grant_type: 'client_credentials',
    scope: 'read',
    audience: 'a b',
    authorization: `Basic ${btoa('shop:s%2B1')}`,
  });

  await click('Forget token');
  await see('No token');
  issuer.next = { expires_in: 1, refresh_token: 'ended' };
  await click('Get token');
  // The text of a setting has "expired", too.
  await see(/^Expired$/);
  // Refuses the renewal. This grant needs no user, so a new token is asked for straight away, and
  // the last two requests are `refresh_token` and then `client_credentials`.
  issuer.next = { access_token: undefined, error: 'invalid_grant' };
  await send('b.pelm');
  await expect.poll(() => sentTokens().at(-1) === `Bearer ${issuer.issued.at(-1)}`, patiently).toBe(true);
  expect(issuer.asked.slice(-2).map((asked) => asked.grant_type)).toEqual([
    'refresh_token',
    'client_credentials',
  ]);
  const saved = await (await DocumentDriver.open(application, 'b.pelm')).save();
  expect(saved).toContain('audience=a b');
  expect(saved).not.toContain(issuer.issued.at(-1));
});

test('two providers get only their own tokens, and each stays valid', async () => {
  const [bank, shop] = [await startIssuer(), await startIssuer()];
  const [bankApi, shopApi] = [await recordingServer(), await recordingServer()];
  // The environment's `issuer` is the bank, while the shop's address is written out in its
  // document. `plain.pelm` names no provider and depends on the logins stored in the environment.
  const settings = { grantType: 'client_credentials', autoRefresh: true };
  const text = (api: string, token_url: string) => request('GET', api) + auth({ token_url }, settings);
  const { application, page, click, see } = await start(
    {
      'bank.pelm': text(bankApi.host, '{{issuer}}/token'),
      'shop.pelm': text(shopApi.host, `${shop.url}/token`),
      'plain.pelm': request('GET', bankApi.host) + table('auth', {}, { authType: 'oauth2' }),
    },
    bank.url,
  );
  const tokensOf = ({ requests }: typeof bankApi) =>
    requests
      .flatMap((sent) => headerValues(sent, 'Authorization'))
      .map((value) => value.replace('Bearer ', ''));
  const send = async (name: string) => (await DocumentDriver.open(application, name)).press('Control+Enter');

  await application.open('bank.pelm');
  await click('Get token');
  await see('Valid until');
  await send('plain.pelm');
  await expect.poll(() => tokensOf(bankApi), patiently).toEqual(bank.issued);
  // Empties the array in place, so that the bank's later requests are counted from here.
  bankApi.requests.length = 0;
  await send('shop.pelm');
  await see('This request has no OAuth 2 token. Press "Get token"');
  await see('No token');
  shop.next = { expires_in: 1, refresh_token: 'of the shop' };
  await click('Get token');
  await see(/^Expired$/);
  // With one login stored this document used the bank's token. Now there are two, and it has to
  // refuse instead of picking one.
  await send('plain.pelm');
  await see('This environment has no OAuth 2 login, or several. Fill in the token_url');
  await send('bank.pelm');
  await expect.poll(() => tokensOf(bankApi), patiently).toEqual(bank.issued);
  await send('shop.pelm');
  await expect.poll(() => tokensOf(shopApi), patiently).toHaveLength(1);
  // The shop's first token expired before it was sent, so the API sees only the second, got with
  // the shop's own refresh token.
  expect(tokensOf(shopApi)).toEqual([shop.issued[1]]);
  expect(shop.asked[1]).toMatchObject({ refresh_token: 'of the shop' });
  expect(bank.asked).toHaveLength(1);

  // The shop's tab is in front, so only its login goes. The bank's API then gets the same token a
  // second time, with no new token request.
  await click('Forget token');
  await see('No token');
  await send('bank.pelm');
  await expect.poll(() => tokensOf(bankApi), patiently).toEqual([...bank.issued, ...bank.issued]);
  await click('Forget token');
  await see('No token');
  expect(await page.evaluate('bridge.variables.read()')).toEqual({});
});

test.runIf(process.platform === 'linux')(
  'the code grant takes only the right answer, and frees its port',
  async () => {
    const issuer = await startIssuer();
    // In place of the system's browser.
    const folder = await mkdtemp(join(tmpdir(), 'pelmor-browser-'));
    onTestFinished(() => rm(folder, { recursive: true }));
    await writeFile(join(folder, 'xdg-open'), '#!/bin/sh\necho "$1" >> "$0.log"\n', { mode: 0o755 });
    // Has to come before the application starts, which takes its PATH from this process. The
    // script appends each address it is given to a log beside itself.
    vi.stubEnv('PATH', folder + delimiter + process.env.PATH);
    onTestFinished(() => void vi.unstubAllEnvs());
    // Before the first call there is no log: the failed read gives an empty text, the match gives
    // null, and the result is an empty list.
    const opened = async () =>
      (await readFile(join(folder, 'xdg-open.log'), 'utf8').catch(() => '')).match(/.+/g) ?? [];

    const other = createServer();
    // This server occupies the callback's port, so the first login must fail. Closing it later
    // frees the same port for the others.
    const callback = `http://localhost:${await listenLocally(other)}/back`;
    const text = auth({ auth_url: '{{issuer}}/authorize', callback_url: callback }, {});
    const { application, page, click, see } = await start({ 'a.pelm': text }, issuer.url);
    await application.open('a.pelm');
    const signIn = async () => {
      // The count is taken before the click, so the new address is the one at index `length`, not
      // one from an earlier login.
      const { length } = await opened();
      await click('Get token');
      await see('Waiting for the browser…');
      await expect.poll(opened, patiently).toHaveLength(length + 1);
      return new URL((await opened())[length] ?? '');
    };

    await click('Get token');
    await see('is taken by another program');
    await once(other.close(), 'close');

    const denied = await signIn();
    await fetch(`${callback}?error=access_denied&state=${denied.searchParams.get('state')}`);
    await see('access_denied');
    // A refused connection shows that the login has stopped listening. Each way for a login to end
    // is followed by this check.
    await expect(fetch(callback)).rejects.toThrow();

    await signIn();
    await click('Cancel');
    await see('Cancelled');
    await expect(fetch(callback)).rejects.toThrow();

    // The state belongs to the denied login, so it is well formed but wrong for this one.
    await signIn();
    expect((await fetch(`${callback}?code=forged&state=${denied.searchParams.get('state')}`)).status).toBe(
      400,
    );
    await see('An answer with a wrong state was ignored');
    await expect(fetch(callback)).rejects.toThrow();

    const address = await signIn();
    expect(address.searchParams.get('code_challenge_method')).toBe('S256');
    // The environment changes while the login is pending. The token must still land in `dev`,
    // where the login began, and `other` must show none.
    await page.evaluate("bridge.env.setActive('other')");
    // fetch follows the issuer's redirect to the callback, as a browser would, so the text is the
    // application's own page.
    expect(await (await fetch(address)).text()).toContain('go back to Pelmor');
    const stored = () => page.evaluate("bridge.variables.get('oauth2_access_token', 'dev')");
    await expect.poll(stored, patiently).toBeTruthy();
    expect([await stored()]).toEqual(issuer.issued);
    // A single entry means that the denied, cancelled and forged logins never led to a token
    // request.
    expect(issuer.asked).toMatchObject([{ client_secret: 's+1', code_verifier: expect.any(String) }]);
    await see('No token');
    await expect(fetch(callback)).rejects.toThrow();
  },
);
