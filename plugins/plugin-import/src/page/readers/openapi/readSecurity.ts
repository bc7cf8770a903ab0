/*
 * Chooses how a request logs in from the alternatives that a description gives. An alternative
 * fits if each of its schemes has a counterpart and at most one is something other than an API
 * key. One scheme becomes the request's auth and further API keys become rows for their place. If
 * no alternative fits, a note names the schemes.
 */
import type { Auth, Row } from '../../Collection';
import { at, entriesOf, type Fields, isFields, listOf, recordsOf, textOf, variableName } from '../values';

/**
 * In the order in which readScheme tries them: a scheme that offers both `clientCredentials` and
 * `password` gets the first. An OAuth scheme with just an implicit flow finds nothing here and
 * ends as undefined.
 */
const grants = {
  clientCredentials: 'client_credentials',
  authorizationCode: 'authorization_code',
  password: 'password',
};

/**
 * With references in place of the credentials, which a description doesn't hold. Most name their schemes alike, so the
 * API's title keeps the servers of one from getting what another's environment has.
 */
function readScheme(title: string, name: string, scheme: Fields, scopes: unknown): Auth | undefined {
  // A scheme named `api key` adds `_api_key` to the title's part, and its token's variable then
  // ends in `_api_key_token`.
  const stem = `${variableName(title, 20)}_${name.replace(/[^\w-]+/g, '_')}`;
  const reference = (part: string) => `{{${stem}_${part}}}`;
  const login = { username: reference('username'), password: reference('password') };
  const kind = textOf(scheme.scheme).toLowerCase();
  if (scheme.type === 'apiKey')
    return {
      kind: 'apiKey',
      fields: { key: textOf(scheme.name), value: `{{${stem}}}`, add_to: textOf(scheme.in) },
    };
  if (scheme.type === 'http' && kind === 'bearer') return { kind, fields: { token: reference('token') } };
  if (scheme.type === 'http' && (kind === 'basic' || kind === 'digest')) return { kind, fields: login };
  for (const [flowName, grantType] of Object.entries(grants)) {
    const flow = at(scheme.flows, flowName);
    if (!isFields(flow)) continue;
    // A token address given as a path, such as `/token`, is taken from the API's own server.
    const fields = {
      token_url: textOf(flow.tokenUrl).replace(/^\//, '{{baseUrl}}/'),
      client_id: reference('client_id'),
      client_secret: reference('client_secret'),
      scope: listOf(scopes).map(textOf).join(' '),
      ...(grantType === 'password' && login),
      ...(grantType === 'authorization_code' && {
        auth_url: textOf(flow.authorizationUrl),
        callback_url: '',
        state: '',
      }),
    };
    return { kind: 'oauth2', fields, oauth2: { grantType } };
  }
  return undefined;
}

export interface Security {
  auth?: Auth;
  /** Further credentials that are needed together with it, and those that go into a cookie. */
  rows: (Row & { place: string })[];
  notes: string[];
}

/** The first alternative that can be sent. */
export function readSecurity(title: string, alternatives: unknown, schemes: Map<string, Fields>): Security {
  // An empty alternative, which allows a request without a login, fits too: it gives no auth, no
  // rows and no note.
  for (const alternative of recordsOf(alternatives)) {
    const all = entriesOf(alternative).map(([name, scopes]) =>
      readScheme(title, name, schemes.get(name) ?? {}, scopes),
    );
    // The undefined of a scheme that can't be read passes this filter too, which lets the next
    // line turn the alternative down.
    const others = all.filter((one) => one?.kind !== 'apiKey');
    if (others.length > 1 || others.includes(undefined)) continue;
    // With a bearer token and an API key, the token is the auth and the key a row. Of two keys in
    // headers, the first is the auth. A key for a cookie always ends up as a row.
    const auth = others[0] ?? all.find((one) => one?.fields.add_to !== 'cookie');
    const rows = all.flatMap((one) => {
      const { key = '', value = '', add_to: place = '' } = one?.fields ?? {};
      return one === auth ? [] : { key, value, place };
    });
    return { auth, rows, notes: [] };
  }
  // Without any `security` there are no names, and so no note.
  const names = [...new Set(recordsOf(alternatives).flatMap(Object.keys))];
  return {
    rows: [],
    notes: names.length ? [`Its authentication (${names.join(', ')}) has no counterpart.`] : [],
  };
}
