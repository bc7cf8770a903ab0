/*
 * Checks what a server receives for each kind of auth block. `send` starts a recording server,
 * builds the request by running a section with both plugins, and sends it with the references
 * filled in. Credentials are thus still references when the request is built. One test stops at
 * that point and compares the references themselves.
 */
import { replaceReferences } from '@pelmor/engine';
import { sendSecureRequest } from '@pelmor/engine/node';
import { expect, test } from 'vitest';
import { headerValues, recordingServer } from '../../../../packages/engine/src/node/testing/recordingServer';
import restApi from '../../../plugin-rest-api/src/runner';
import { pelm, runSection } from '../../../testing/runSection';
import requestBlocks from '.';

/**
 * The `&` and the blank in `SECRET` show where a value gets encoded: it must reach a header as it
 * is, and a query as `s%26c%20ret`.
 */
const environment = { USER: 'Ada', SECRET: 's&c ret', KEY: 'k1' };
const runtimeVariables = { github_access_token: 'tok', github_token_type: 'bearer' };

/**
 * Each entry becomes a row of two cells, `{token: 'x'}` giving `[{"row":["token","x"]}]`, which is
 * valid YAML as well. `more` is pasted inside the braces of `attrs`, so it has to begin with a
 * comma.
 */
const auth = (authType: string, rows: Record<string, string>, more = '') => `
type: auth
attrs: {authType: ${authType}${more}}
content:
  - type: table
    rows: ${JSON.stringify(Object.entries(rows).map((row) => ({ row })))}
`;

async function send(...blocks: string[]) {
  const server = await recordingServer();
  const request = `type: request\ncontent: [{type: url, content: "http://${server.host}/a b?x=1"}]`;
  const { sent } = await runSection([requestBlocks, restApi], pelm(request, ...blocks));
  const [state] = sent;
  if (!state) throw new Error('nothing was built');
  // The variables come in only here, after the build.
  await sendSecureRequest(state, {
    replaceVar: (text) => replaceReferences(text, { environment, runtimeVariables }),
  });
  const [received] = server.requests;
  if (!received) throw new Error('nothing arrived');
  return { target: received.target, authorization: headerValues(received, 'Authorization'), received };
}

test.each<[string, string, string | RegExp]>([
  [
    'basic',
    auth('basic', { username: '{{USER}}', password: '{{SECRET}}' }),
    `Basic ${Buffer.from('Ada:s&c ret').toString('base64')}`,
  ],
  ['bearer', auth('bearer', { token: '{{KEY}}' }), 'Bearer k1'],
  [
    'OAuth 1',
    auth('oauth1', {
      consumer_key: '{{KEY}}',
      consumer_secret: '{{SECRET}}',
      signature_method: 'HMAC-SHA256',
    }),
    /^OAuth oauth_consumer_key="k1", oauth_signature_method="HMAC-SHA256", .*oauth_signature="[^"]{40,}"$/,
  ],
  ['OAuth 2', auth('oauth2', {}, `, oauth2Config: '{"variablePrefix":"github"}'`), 'Bearer tok'],
  [
    'AWS',
    auth('awsSignature', { access_key: '{{KEY}}', secret_key: '{{SECRET}}', region: 'eu-west-1' }),
    /^AWS4-HMAC-SHA256 Credential=k1\/\d{8}\/eu-west-1\/execute-api\/aws4_request, SignedHeaders=host;/,
  ],
])('%s credentials arrive', async (_, block, expected) => {
  const { authorization } = await send(block);
  // The array demands exactly one such header. `stringMatching` takes a string as an expression
  // too, which may match anywhere in the value.
  expect(authorization).toEqual([expect.stringMatching(expected)]);
});

// In the query the `&` has to be encoded, or it would begin another parameter.
test('an API key arrives as a header or in the query', async () => {
  const key = { key: 'X-Key', value: '{{SECRET}}' };
  expect(headerValues((await send(auth('apiKey', key))).received, 'X-Key')).toEqual(['s&c ret']);
  expect((await send(auth('apiKey', { ...key, add_to: 'query' }))).target).toBe(
    '/a%20b?x=1&X-Key=s%26c%20ret',
  );
});

test('an OAuth 2 token that no request captured comes from the variables of the run', async () => {
  const blocks = pelm('type: request\ncontent: [{type: url, content: a.test}]', auth('oauth2', {}));
  const value = async (__cliVars: Record<string, unknown>) => {
    const variables = { __cliEnv: { oauth2_access_token: 'given' }, __cliVars };
    return (await runSection([requestBlocks, restApi], blocks, variables)).sent[0]?.headers?.[0]?.value;
  };
  // Only the run's own variables have the name, so `useTokenAtHand` drops `process.` from the
  // reference.
  expect(await value({})).toBe('Bearer {{oauth2_access_token}}');
  // A captured token goes first, so the reference stays as it was.
  expect(await value({ oauth2_access_token: 'captured' })).toBe('Bearer {{process.oauth2_access_token}}');
});

// `Basic` stands here because the kind is matched by case: `basic` is accepted above.
test.each(['ntlm', 'hawk', 'atlassianAsap', 'netrc', 'Basic'])(
  '%s is refused, unless the request brings its own header',
  async (kind) => {
    const block = auth(kind, { username: 'a' });
    await expect(send(block)).rejects.toThrow('Choose another kind in the auth block');
    // With an authorization header in the request, the same block no longer throws, and that
    // header arrives alone.
    const headers = 'type: headers-table\ncontent: [{type: table, rows: [{row: [authorization, own]}]}]';
    expect((await send(block, headers)).authorization).toEqual(['own']);
  },
);
