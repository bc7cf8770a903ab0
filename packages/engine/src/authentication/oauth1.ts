import type { RequestAuthConfigs } from '@pelmor/contract';
import { getHeader } from '../request/getHeader';
import type { OutgoingRequest } from './authorizeRequest';

type Credentials = RequestAuthConfigs['oauth1'];
type Pair = [name: string, value: string];

/** The hash of each signature method; "RSA" methods take a private key in the consumer secret's place. */
const hashes: Record<string, string> = {
  'HMAC-SHA1': 'SHA-1',
  'HMAC-SHA256': 'SHA-256',
  'HMAC-SHA512': 'SHA-512',
  'RSA-SHA1': 'SHA-1',
  'RSA-SHA256': 'SHA-256',
  'RSA-SHA512': 'SHA-512',
};

export interface OAuth1Moment {
  timestamp: string;
  nonce: string;
}

/** The `Authorization` header of OAuth 1.0 (RFC 5849) for one request. */
export async function oauth1Header(
  credentials: Credentials,
  request: OutgoingRequest,
  moment: OAuth1Moment = now(),
): Promise<string> {
  const method = credentials.signatureMethod.trim().toUpperCase() || 'HMAC-SHA1';
  const parameters: Pair[] = [
    ['oauth_consumer_key', credentials.consumerKey],
    ['oauth_token', credentials.token],
    ['oauth_signature_method', method],
    ['oauth_timestamp', moment.timestamp],
    ['oauth_nonce', moment.nonce],
    ['oauth_version', '1.0'],
  ];
  const sent = parameters.filter(([, value]) => value !== '');
  const signature = await sign(method, credentials, baseString(request, sent));
  return `OAuth ${[...sent, ['oauth_signature', signature] as Pair]
    .map(([name, value]) => `${name}="${percentEncode(value)}"`)
    .join(', ')}`;
}

function now(): OAuth1Moment {
  return {
    timestamp: String(Math.floor(Date.now() / 1000)),
    // Common validators take 20 to 30 letters and digits.
    nonce: crypto.randomUUID().replaceAll('-', '').slice(0, 30),
  };
}

function baseString(request: OutgoingRequest, parameters: Pair[]): string {
  const url = new URL(request.url);
  const all = [...parameters, ...url.searchParams, ...formFields(request)]
    .map(([name, value]): Pair => [percentEncode(name), percentEncode(value)])
    .sort(([a, x], [b, y]) => compare(a, b) || compare(x, y))
    .map((pair) => pair.join('='))
    .join('&');
  // The server rebuilds the address from the `Host` header, in lower case and without the scheme's own port.
  const host = (getHeader(request.headers, 'Host') || url.host)
    .toLowerCase()
    .replace(url.protocol === 'https:' ? /:443$/ : /:80$/, '');
  return [request.method.toUpperCase(), `${url.protocol}//${host}${url.pathname}`, all]
    .map(percentEncode)
    .join('&');
}

/** The fields of a url-encoded form are signed, those of any other body are not. */
function formFields({ headers, body }: OutgoingRequest): Pair[] {
  const contentType = getHeader(headers, 'Content-Type');
  if (!contentType?.toLowerCase().startsWith('application/x-www-form-urlencoded') || !body) return [];
  return [...new URLSearchParams(typeof body === 'string' ? body : new TextDecoder().decode(body))];
}

async function sign(method: string, credentials: Credentials, text: string): Promise<string> {
  const secrets = `${percentEncode(credentials.consumerSecret)}&${percentEncode(credentials.tokenSecret)}`;
  if (method === 'PLAINTEXT') return secrets;
  const hash = Object.hasOwn(hashes, method) ? hashes[method] : undefined;
  if (!hash)
    throw new Error(
      `OAuth 1 can't sign with "${method}". Choose one of ${Object.keys(hashes).join(', ')} or PLAINTEXT.`,
    );
  const key = method.startsWith('RSA')
    ? await importPrivateKey(credentials.consumerSecret, hash)
    : await crypto.subtle.importKey('raw', new TextEncoder().encode(secrets), { name: 'HMAC', hash }, false, [
        'sign',
      ]);
  const algorithm = method.startsWith('RSA') ? 'RSASSA-PKCS1-v1_5' : 'HMAC';
  const signature = await crypto.subtle.sign(algorithm, key, new TextEncoder().encode(text));
  return btoa(String.fromCharCode(...new Uint8Array(signature)));
}

async function importPrivateKey(pem: string, hash: string): ReturnType<typeof crypto.subtle.importKey> {
  try {
    const base64 = pem.replace(/-----[^-]+-----/g, '').replace(/\\n|\s/g, '');
    const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
    const algorithm = { name: 'RSASSA-PKCS1-v1_5', hash };
    return await crypto.subtle.importKey('pkcs8', bytes, algorithm, false, ['sign']);
  } catch {
    throw new Error(
      'OAuth 1 can\'t read the private key in consumer_secret. It must be a PKCS #8 key ("BEGIN PRIVATE KEY").',
    );
  }
}

function compare(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}

/** Percent-encoding of RFC 3986, stricter than that of a URI component. */
function percentEncode(text: string): string {
  return encodeURIComponent(text).replace(
    /[!'()*]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  );
}
