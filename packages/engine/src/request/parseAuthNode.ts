/*
 * Finds the `auth` block that holds for a section and reads it into a typed configuration.
 * `parseAuthNode` chooses the block, turns its table into a record of keys and values, and hands a
 * lookup on that record to the reader for the block's `authType`. OAuth 2 also draws on settings
 * stored in an attribute of the block. A type without a reader isn't dropped but comes out as
 * `unknown`.
 */
import type { PelmBlock, RequestAuth, RequestAuthConfigs } from '@pelmor/contract';
import { childrenOf, findNodes, textAttribute, textOf } from './nodes';

/**
 * Looks up a table row by its key; a missing row and an empty value both give the fallback.
 */
type Row = (key: string, fallback?: string) => string;

/** What each kind of an `auth` block is read into; the names on the left are the block's `authType`s. */
const readers: Record<string, (row: Row, block: PelmBlock, rows: Record<string, string>) => RequestAuth> = {
  bearer: (row) => enabled('bearer-token', { token: row('token') }),
  basic: (row) => enabled('basic-auth', { username: row('username'), password: row('password') }),
  // Without an `add_to` row the key goes into a header.
  apiKey: (row) => enabled('api-key', { key: row('key'), value: row('value'), in: row('add_to', 'header') }),
  oauth1: (row) =>
    enabled('oauth1', {
      consumerKey: row('consumer_key'),
      consumerSecret: row('consumer_secret'),
      token: row('access_token'),
      tokenSecret: row('token_secret'),
      signatureMethod: row('signature_method', 'HMAC-SHA1'),
    }),
  oauth2: (row, block) => enabled('oauth2', readOAuth2(row, block)),
  digest: (row) =>
    enabled('digest-auth', {
      username: row('username'),
      password: row('password'),
      realm: row('realm'),
      algorithm: row('algorithm', 'MD5'),
    }),
  ntlm: (row) =>
    enabled('ntlm', {
      username: row('username'),
      password: row('password'),
      domain: row('domain'),
      workstation: row('workstation'),
    }),
  awsSignature: (row) =>
    enabled('aws-signature', {
      accessKey: row('access_key'),
      secretKey: row('secret_key'),
      region: row('region', 'us-east-1'),
      service: row('service', 'execute-api'),
    }),
  // This kind and the next two take the table whole, so their keys reach the configuration just as
  // they were typed.
  hawk: (_, __, rows) => enabled('hawk', rows),
  atlassianAsap: (_, __, rows) => enabled('atlassian-asap', rows),
  netrc: (_, __, rows) => enabled('netrc', rows),
};

/**
 * The authentication of a section, or nothing. The section's own block holds; one set to "inherit" or
 * "none" lets an inherited block in.
 */
export function parseAuthNode(section: PelmBlock): RequestAuth | undefined {
  const blocks = findNodes(section, 'auth');
  const own = blocks.find((block) => !textAttribute(block, 'importedFrom'));
  // Inherited blocks that are themselves unset are passed over, so the first one with a real type
  // is found.
  const inherited = blocks.find((block) => textAttribute(block, 'importedFrom') && isSet(block));
  const block = own && isSet(own) ? own : inherited;
  if (!block) return undefined;

  const kind = textAttribute(block, 'authType');
  // The first two cells of a row are its key and value. Rows without a key are dropped, a missing
  // value becomes empty, and of two rows with the same key the later one wins.
  const rows = Object.fromEntries(
    findNodes(block, 'table')
      .flatMap(childrenOf)
      .filter((row) => row.type === 'tableRow')
      .map((row) => childrenOf(row).map(textOf))
      .filter(([key]) => key)
      .map(([key = '', value = '']) => [key, value]),
  );
  // The own-property check keeps a key such as `constructor` from finding something on the
  // prototype.
  const row: Row = (key, fallback = '') => (Object.hasOwn(rows, key) && rows[key]) || fallback;
  // `authType` is free text from the document, so it needs the same check before it picks a
  // reader.
  const read = Object.hasOwn(readers, kind) ? readers[kind] : undefined;
  return read ? read(row, block, rows) : enabled('unknown', { authType: kind });
}

function enabled<Type extends keyof RequestAuthConfigs>(type: Type, config: RequestAuthConfigs[Type]) {
  // The cast is needed because TypeScript can't match the generic pair to one member of the union.
  return { enabled: true, type, config } as RequestAuth;
}

function isSet(block: PelmBlock): boolean {
  // An absent `authType` reads as the empty text and so counts as unset.
  return !['', 'inherit', 'none'].includes(textAttribute(block, 'authType'));
}

function readOAuth2(row: Row, block: PelmBlock): RequestAuthConfigs['oauth2'] {
  const settings = readSettings(block.attrs?.oauth2Config);
  // Only undefined and null take the fallback here; a stored empty text stays empty.
  const setting = (name: string, fallback = '') => String(settings[name] ?? fallback);
  // With `||` an empty prefix falls back as well. A prefix of `crm` makes the access token
  // `{{process.crm_access_token}}`.
  const variablePrefix = setting('variablePrefix') || 'oauth2';
  // The tokens stand in the runtime variables, never in the document.
  const runtimeVariable = (name: string) => `{{process.${variablePrefix}_${name}}}`;
  // For the token address and the client's id and secret, a filled table row goes before the
  // stored setting. `autoRefresh` has to be the boolean true; the text "true" leaves it off.
  return {
    accessToken: runtimeVariable('access_token'),
    tokenType: runtimeVariable('token_type'),
    refreshToken: runtimeVariable('refresh_token'),
    headerPrefix: setting('headerPrefix', 'Bearer'),
    addTokenTo: setting('addTokenTo', 'header'),
    autoRefresh: settings.autoRefresh === true,
    variablePrefix,
    grantType: setting('grantType', 'authorization_code'),
    tokenUrl: row('token_url') || setting('tokenUrl'),
    clientId: row('client_id') || setting('clientId'),
    clientSecret: row('client_secret') || setting('clientSecret'),
    scope: row('scope'),
    authUrl: row('auth_url'),
    callbackUrl: row('callback_url'),
    state: row('state'),
    username: row('username'),
    password: row('password'),
    clientAuthMethod: setting('clientAuthMethod', 'client_secret_post'),
    customParams: settings.customParams ?? '',
  };
}

/**
 * Takes the settings as a record or as its JSON text. Broken JSON, null and plain values all give
 * an empty record, so every setting then uses its fallback.
 */
function readSettings(value: unknown): Record<string, unknown> {
  try {
    const settings = typeof value === 'string' ? JSON.parse(value) : value;
    return typeof settings === 'object' && settings !== null ? settings : {};
  } catch {
    return {};
  }
}
