import { generateKeyPairSync, verify } from 'node:crypto';
import type { RequestAuth } from '@pelmor/contract';
import { afterEach, expect, test, vi } from 'vitest';
import { authorizeRequest, fillCredentials, type OutgoingRequest } from './authorizeRequest';
import { oauth1Header } from './oauth1';

const get = (url: string, rest: Partial<OutgoingRequest> = {}): OutgoingRequest => ({
  method: 'GET',
  url,
  headers: {},
  ...rest,
});
const basic = (username: string, password: string): RequestAuth => ({
  enabled: true,
  type: 'basic-auth',
  config: { username, password },
});

afterEach(() => vi.useRealTimers());

test.each([
  ['Aladdin', 'open sesame', 'Basic QWxhZGRpbjpvcGVuIHNlc2FtZQ=='], // RFC 7617
  ['test', '123£', 'Basic dGVzdDoxMjPCow=='], // RFC 7617, UTF-8
  ['user', '', 'Basic dXNlcjo='],
])('basic credentials %s:%s', async (username, password, expected) => {
  expect(await authorizeRequest(basic(username, password), get('http://a.test/'))).toEqual({
    Authorization: expected,
  });
});

test('credentials are filled before they are encoded, and a name without a value stops the request', async () => {
  const replace = (text: string) => text.replace('{{user}}', 'Aladdin');
  expect((await fillCredentials(basic('{{user}}', 'x'), replace)).config).toMatchObject({
    username: 'Aladdin',
  });
  await expect(fillCredentials(basic('{{user}}', '{{secret}}'), replace)).rejects.toThrow('`secret`');
});

test('one variable may hold name and password', async () => {
  const { config } = await fillCredentials(basic('{{both}}', ''), (text) =>
    text.replace('{{both}}', 'a:b:c'),
  );
  expect(config).toEqual({ username: 'a', password: 'b:c' });
});

const photos = { consumerKey: 'dpf43f3p2l4k3l03', consumerSecret: 'kd94hf93k423kf44' };
const photosToken = { token: 'nnch734d00sl2jdk', tokenSecret: 'pfkkdhi9sl3r4s00' };
test.each([
  [
    'OAuth Core 1.0, appendix A.5',
    { ...photos, ...photosToken, signatureMethod: 'HMAC-SHA1' },
    get('http://photos.example.net/photos?file=vacation.jpg&size=original'),
    { timestamp: '1191242096', nonce: 'kllo9940pd9333jh' },
    'tR3%2BTy81lMeYAr%2FFid0kMTYa%2FWM%3D',
  ],
  [
    'the host that is sent',
    { ...photos, ...photosToken, signatureMethod: 'HMAC-SHA1' },
    get('http://10.0.0.1:8080/photos?file=vacation.jpg&size=original', {
      headers: { host: 'Photos.example.net:80' },
    }),
    { timestamp: '1191242096', nonce: 'kllo9940pd9333jh' },
    'tR3%2BTy81lMeYAr%2FFid0kMTYa%2FWM%3D',
  ],
  [
    'a form whose fields are signed',
    {
      consumerKey: 'xvz1evFS4wEEPTGEFPHBog',
      consumerSecret: 'kAcSOqF21Fu85e7zjz7ZN2U4ZRhfV3WpwPAoE3Z7kBw',
      token: '370773112-GmHxMAgYyLbNEtIKZeRNFsMKPR9EyMZeS9weJAEb',
      tokenSecret: 'LswwdoUaIvS8ltyTt5jkRh4J50vUPVVHtR2YPi5kE',
      signatureMethod: 'HMAC-SHA1',
    },
    get('https://api.twitter.com/1.1/statuses/update.json?include_entities=true', {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body: 'status=Hello%20Ladies%20%2b%20Gentlemen%2c%20a%20signed%20OAuth%20request%21',
    }),
    { timestamp: '1318622958', nonce: 'kYjzVBB8Y0ZFabxSWbWovY3uYSQ2pTgmZeNu2VS4cg' },
    'hCtSmYh%2BiHYCEqBWrE7C7hYmtUk%3D',
  ],
  [
    'PLAINTEXT',
    { ...photos, ...photosToken, signatureMethod: 'PLAINTEXT' },
    get('http://photos.example.net/photos'),
    { timestamp: '1', nonce: '2' },
    'kd94hf93k423kf44%26pfkkdhi9sl3r4s00',
  ],
])('OAuth 1: %s', async (_, credentials, request, moment, signature) => {
  expect(await oauth1Header(credentials, request, moment)).toContain(`oauth_signature="${signature}"`);
});

test('the nonce of OAuth 1 has the length that validators take', async () => {
  const header = await oauth1Header(
    { ...photos, ...photosToken, signatureMethod: '' },
    get('http://a.test/'),
  );
  expect(header).toMatch(/oauth_nonce="[a-z\d]{20,30}"/i);
});

test('OAuth 1 signs with a private key, also when its lines were joined in a table cell', async () => {
  const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 });
  const pem = `${privateKey.export({ type: 'pkcs8', format: 'pem' })}`.replaceAll('\n', ' ');
  const credentials = { consumerKey: 'k', consumerSecret: pem, token: '', tokenSecret: '' };
  const moment = { timestamp: '1', nonce: '2' };
  const sign = (signatureMethod: string, consumerSecret = pem) =>
    oauth1Header({ ...credentials, consumerSecret, signatureMethod }, get('http://a.test:80/b'), moment);
  const signature = /oauth_signature="([^"]+)"/.exec(await sign('RSA-SHA1'))?.[1] ?? '';
  const signed =
    'GET&http%3A%2F%2Fa.test%2Fb&oauth_consumer_key%3Dk%26oauth_nonce%3D2%26oauth_signature_method%3DRSA-SHA1%26oauth_timestamp%3D1%26oauth_version%3D1.0';
  const bytes = Buffer.from(decodeURIComponent(signature), 'base64');
  expect(verify('sha1', Buffer.from(signed), publicKey, bytes)).toBe(true);
  await expect(sign('RSA-SHA1', 'secret')).rejects.toThrow('private key');
  await expect(sign('MD5')).rejects.toThrow('Choose one of HMAC-SHA1');
});

// The signature test suite that the service publishes, for 2015-08-30T12:36:00Z.
test.each([
  ['GET', '/', {}, '5fa00fa31553b73ebf1942676e86291e8372ff2a2260956d9b8aae1d763fbf31'],
  [
    'GET',
    ':8443/',
    { Host: 'example.amazonaws.com' },
    '5fa00fa31553b73ebf1942676e86291e8372ff2a2260956d9b8aae1d763fbf31',
  ],
  ['POST', '/', {}, '5da7c1a2acd57cee7505fc6676e4e544621c30862966e37dddb68e92efbe5d6b'],
  [
    'GET',
    '/?Param2=value2&Param1=value1',
    {},
    'b97d918cfa904a5beff61c982a1b6f458b799221646efd99d3219ec94cdf2500',
  ],
])('AWS signature of %s %s', async (method, path, headers, signature) => {
  vi.useFakeTimers({ now: Date.UTC(2015, 7, 30, 12, 36) });
  const auth: RequestAuth = {
    enabled: true,
    type: 'aws-signature',
    config: {
      accessKey: 'AKIDEXAMPLE',
      secretKey: 'wJalrXUtnFEMI/K7MDENG+bPxRfiCYEXAMPLEKEY',
      region: 'us-east-1',
      service: 'service',
    },
  };
  const request = { method, url: `https://example.amazonaws.com${path}`, headers };
  expect(await authorizeRequest(auth, request)).toEqual({
    authorization: `AWS4-HMAC-SHA256 Credential=AKIDEXAMPLE/20150830/us-east-1/service/aws4_request, SignedHeaders=host;x-amz-date, Signature=${signature}`,
    'x-amz-date': '20150830T123600Z',
  });
});

test('the token of temporary AWS credentials is signed and not sent twice', async () => {
  const config = { accessKey: 'a', secretKey: 'b', region: 'us-east-1', service: 'execute-api' };
  const headers = { 'X-Amz-Security-Token': 'token' };
  const signed = await authorizeRequest(
    { enabled: true, type: 'aws-signature', config },
    get('https://a.test/', { headers }),
  );
  expect(signed.authorization).toContain('SignedHeaders=host;x-amz-date;x-amz-security-token');
  expect(Object.keys(signed).sort()).toEqual(['authorization', 'x-amz-date']);
});

test('a kind that cannot be sent is refused, unless the request brings its own header', async () => {
  const auth: RequestAuth = { enabled: true, type: 'hawk', config: {} };
  await expect(authorizeRequest(auth, get('http://a.test/'))).rejects.toThrow('Hawk authentication');
  expect(await authorizeRequest(auth, get('http://a.test/', { headers: { authorization: 'x' } }))).toEqual(
    {},
  );
});
