/*
 * Turns the authentication block of a collection export into one shape: a kind, a record of text
 * fields and, for OAuth 2, extra settings. `readAuth` settles the inherited, absent and disabled
 * cases first, then hands OAuth 2 to `readOAuth2` and maps other kinds through the `kinds` table.
 * The closure `field` goes along, so both paths try alternative source names in the same way. What
 * can't be carried over is reported by pushing onto the caller's `notes`, which changes in place.
 */
import { aroundReferences } from '@pelmor/sdk';
import type { Auth } from '../Collection';
import { entriesOf, type Fields, isFields, listOf, lookUp, noteIf, recordsOf, rowOf, textOf } from './values';

/**
 * Stands for an explicit "none", unlike `undefined`, which means inherit. It is handed out by
 * reference, so a change to its `fields` would show wherever it is in use.
 */
export const noAuth: Auth = { kind: 'none', fields: {} };

const login = { username: 'username', password: 'password' };

/** By the sources' name of a kind: ours, and for each of our fields the names that the sources have for it. */
const kinds: Record<string, [kind: string, fields: Record<string, string>]> = {
  basic: ['basic', login],
  digest: ['digest', { ...login, realm: 'realm', algorithm: 'algorithm' }],
  bearer: ['bearer', { token: 'token' }],
  apikey: ['apiKey', { key: 'key', value: 'value', add_to: 'in addTo placement' }],
  oauth1: [
    'oauth1',
    {
      consumer_key: 'consumerKey',
      consumer_secret: 'consumerSecret',
      access_token: 'token tokenKey accessToken',
      token_secret: 'tokenSecret accessTokenSecret',
      signature_method: 'signatureMethod',
    },
  ],
  awsv4: [
    'awsSignature',
    {
      access_key: 'accessKey accessKeyId',
      secret_key: 'secretKey secretAccessKey',
      region: 'region',
      service: 'service',
    },
  ],
  ntlm: ['ntlm', { ...login, domain: 'domain', workstation: 'workstation' }],
  hawk: ['hawk', { id: 'authId id', key: 'authKey key', algorithm: 'algorithm' }],
  asap: ['atlassianAsap', { issuer: 'issuer iss', private_key: 'privateKey' }],
};

const unsupportedFields = ['sessionToken', 'verifier', 'profileName'];

/**
 * Takes names parted by spaces and gives the first text that isn't empty, so the order of the
 * names is their precedence. Without a match the result is an empty text.
 */
type Field = (names: string) => string;

/** What the sources add to their requests for a token, by their names for the lists. */
function readTokenParameters(values: Fields, notes: string[]): string {
  // Postman keeps each of several under an id.
  const named = ['audience', 'resource'].flatMap((key) =>
    (isFields(values[key]) ? Object.values(values[key]) : [values[key]])
      .filter(Boolean)
      .map((value) => ({ key, value: textOf(value) })),
  );
  const lists = [
    ...['authRequestParams', 'tokenRequestParams', 'refreshRequestParams'].map((name) => values[name]),
    ...entriesOf(values.additionalParameters).map(([, list]) => list),
  ];
  // Entries that have no key or are switched off go before the test for headers, so a disabled
  // header causes no note.
  const added = recordsOf(lists.flatMap(listOf)).filter((entry) => rowOf(entry).key && !rowOf(entry).isOff);
  const isHeader = ({ send_as, sendIn, placement }: Fields) =>
    /header/.test(textOf(send_as ?? sendIn ?? placement));
  notes.push(...noteIf(added.some(isHeader), 'The headers of its token requests were left out.'));
  const pairs = [...named, ...added.filter((entry) => !isHeader(entry)).map(rowOf)].map(({ key, value }) =>
    [key, value].map((text) => aroundReferences(text, encodeURIComponent)).join('='),
  );
  // The same parameter may stand in the lists for several token requests; the set keeps one copy
  // of equal pairs. An empty result makes the caller leave out `customParams`.
  return [...new Set(pairs)].join('&');
}

function readOAuth2(values: Fields, field: Field, notes: string[]): Auth {
  const token_url = field('accessTokenUrl');
  const asked = field('grant_type grantType flow') || 'authorization_code';
  // Without an address to fetch a token from, a token that is already there can still be sent as
  // it is. With neither, the block is built with an empty `token_url`.
  if (!token_url && field('accessToken')) return { kind: 'bearer', fields: { token: field('accessToken') } };
  const grantType = /password/.test(asked)
    ? 'password'
    : /^client/.test(asked)
      ? 'client_credentials'
      : 'authorization_code';
  // A variant such as `authorization_code_with_pkce` begins with the grant's name and passes
  // quietly, while `implicit` falls back to the authorization code and gets the note.
  if (grantType === 'authorization_code' && !asked.startsWith(grantType))
    notes.push(`The OAuth 2 grant "${asked}" has no counterpart. The block asks for an authorization code.`);
  notes.push('OAuth 2 needs a token: press "Get token" in the block.');
  // Some of these names hold a word for the place and others a flag, so the test below accepts
  // `body` as well as `true`.
  const place = field('client_authentication credentialsPlacement credentialsInBody placement');
  const headerPrefix = field('headerPrefix tokenPrefix tokenHeaderPrefix');
  const customParams = readTokenParameters(values, notes);
  return {
    kind: 'oauth2',
    fields: {
      token_url,
      client_id: field('clientId'),
      client_secret: field('clientSecret'),
      scope: field('scope'),
      ...(grantType === 'password' && { username: field('username'), password: field('password') }),
      ...(grantType === 'authorization_code' && {
        auth_url: field('authUrl authorizationUrl'),
        callback_url: field('redirect_uri redirectUrl callbackUrl'),
        state: field('state'),
      }),
    },
    oauth2: {
      grantType,
      addTokenTo: /query|url/.test(field('addTokenTo tokenPlacement')) ? 'query' : 'header',
      clientAuthMethod: /body|true/.test(place) ? 'client_secret_post' : 'client_secret_basic',
      ...(customParams && { customParams }),
      ...(headerPrefix && { headerPrefix }),
    },
  };
}

/** The authentication of any of the collection formats, which differ in little but names. Nothing means "inherit". */
export function readAuth(type: string, values: Fields, notes: string[]): Auth | undefined {
  // An empty type inherits even if `disabled` is set, because that flag is looked at afterwards.
  if (type === '' || type === 'inherit') return undefined;
  if (type === 'none' || type === 'noauth' || values.disabled === true) return noAuth;
  const field: Field = (names) =>
    names
      .split(' ')
      .map((name) => textOf(values[name]))
      .find(Boolean) ?? '';
  for (const name of unsupportedFields)
    if (field(name) && field(name) !== '{}') notes.push(`The authentication's "${name}" was left out.`);
  if (type === 'oauth2') return readOAuth2(values, field, notes);

  // A kind that we don't know stays, so that the request isn't sent without it.
  const [kind, names] = lookUp(kinds, type === 'iam' ? 'awsv4' : type.toLowerCase()) ?? [type, {}];
  // `ntlm`, `hawk` and `asap` are in the table, so their fields are kept, yet they get this note
  // like an unknown kind.
  if (!['basic', 'digest', 'bearer', 'apiKey', 'oauth1', 'awsSignature'].includes(kind))
    notes.push(`Authentication of the kind "${type}" can't be sent. Choose another in the block.`);
  const fields = Object.fromEntries(Object.entries(names).map(([ours, theirs]) => [ours, field(theirs)]));
  const header = (key: string, value: string) => ({
    kind: 'apiKey',
    fields: { key, value, add_to: 'header' },
  });
  // The bearer fields have no place for another prefix, so the whole header is written out: prefix
  // `Token` and token `abc` give `Authorization` with `Token abc`.
  if (kind === 'bearer' && !['', 'Bearer'].includes(field('prefix')))
    return header('Authorization', `${field('prefix')} ${fields.token}`);
  if (kind === 'apiKey' && fields.add_to === 'cookie')
    return header('Cookie', `${fields.key}=${fields.value}`);
  // This must follow the test for `cookie`, which it would overwrite with `header`.
  if (kind === 'apiKey') fields.add_to = /query/.test(fields.add_to ?? '') ? 'query' : 'header';
  return { kind, fields };
}
