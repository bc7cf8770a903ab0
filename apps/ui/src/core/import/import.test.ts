import type { EnvVariables } from '@pelmor/contract';
import { readCurl } from '@pelmor/engine';
import { expect, test } from 'vitest';
import { projectNameFromSource } from './importProject';
import { parseCurlPreview, type RequestPreview } from './parseCurlPreview';
import { planImportedVariables } from './planImportedVariables';
import { templatizeCurl } from './templatizeCurl';

function previewOf(text: string): RequestPreview {
  const preview = parseCurlPreview(text);
  if ('error' in preview) throw new Error(preview.error);
  return preview;
}

test.each([
  ['curl -o out.json example.com', 'GET http://example.com/ example'],
  [
    'curl -F a=b https://a.test/v2/7/{id}/Pets.json',
    'POST https://a.test/v2/7/{id}/Pets.json pets-json, Body',
  ],
  [
    'curl -XPUT a.test?a=1&a=2 --json {}',
    'PUT http://a.test/?a=1&a=2 a, JSON body, 2 query params, Accept header',
  ],
  ['curl -G a.test -d b=1 --digest -ua:b', 'GET http://a.test/?b=1 a, 1 query param, Digest auth'],
  [
    'curl a.test --header=authorization:BEARER\\ t -H "B: 1" -u a:b',
    'GET http://a.test/ a, Bearer auth, B header',
  ],
  // The title becomes a file's name.
  [
    'curl a.test/bot7:k3y-k3y-k3y/me -H "Token: 7:k3y-k3y-k3y"',
    'GET http://a.test/bot7:k3y-k3y-k3y/me me, Token header',
  ],
])('the preview of %s', (text, expected) => {
  const { method, origin, path, title, chips } = previewOf(text);
  expect([`${method} ${origin}${path} ${title}`, ...chips].join(', ')).toBe(expected);
});

test.each([
  [' ', 'Paste a curl command'],
  ['Curl a.test', "doesn't start with"],
  ['curl', "Couldn't find a URL"],
  ['curl -o a.json', "Couldn't find a URL"],
  ['curl http://', "doesn't look valid"],
  ['curl ftp://a.test', "doesn't look valid"],
  ['curl a.test -d "a', 'never closed'],
  ['curl -Uri a.test -Headers @{ a = "b" }', "PowerShell's own curl"],
])('%j has no preview', (text, error) =>
  expect(parseCurlPreview(text)).toEqual({ error: expect.stringContaining(error) }),
);

test('a body of backslashes, or of quotes behind them, is read in no time', () => {
  const start = performance.now();
  for (const body of ['\\'.repeat(100_000), `{"${'\\"'.repeat(50_000)}`])
    expect(previewOf(`curl.exe 'a.test' -d '${body}'`)).toMatchObject({ chips: ['Body'], secrets: [] });
  expect(performance.now() - start).toBeLessThan(2000);
});

test('every value gets a name of its own, and no variable gets another value', () => {
  const preview = previewOf(
    'curl https://api.shop.test -H "A-Token: 1" -H "B-Token: 2" -H "C-Token: 3" -H "D-Token: 1"',
  );
  const environments = [{ baseUrl: 'https://api.shop.test', apiKey: '0' }, { shopApiKey: '2' }];
  const { baseUrlVar, secretVars } = planImportedVariables(preview, { label: '', environments });
  expect([baseUrlVar, ...secretVars.map(({ name }) => name)]).toEqual([
    'baseUrl',
    'shopApiKey2',
    'shopApiKey',
    'shopApiKey3',
  ]);
});

test('beside an origin that stays, no environment has a secret of the same name', () => {
  const preview = previewOf('curl https://api.shop.test -u a:b -b c=d');
  const namesFor = (environments: EnvVariables[]) =>
    planImportedVariables(preview, { label: '', environments }, true).secretVars.map(({ name }) => name);
  expect(namesFor([{ credentials: 'b' }])).toEqual(['shopCredentials', 'shopC']);
  expect(namesFor([{ shopC: 'd' }, { shopC: 'e' }])).toEqual(['shopCredentials', 'shopC2']);
});

test.each([
  [
    'curl https://api.a.test/api?api=rapid -H "X-Api-Key: api"',
    'curl {{baseUrl}}/api?api=rapid -H "X-Api-Key: {{apiKey}}"',
  ],
  [
    'curl a.test --header="X-Token: a\\"b" -uada:ada',
    'curl {{baseUrl}} -H "X-Token: {{apiKey}}" -u ada:{{credentials}}',
  ],
  ['curl a.test -u sk_1: -H "Token: {{own}}"', 'curl {{baseUrl}} -u {{credentials}}: -H "Token: {{own}}"'],
  [
    'curl "a.test?k=a%2Fb" -H "Token: a/b" -b "k=a/b; l=a/bc" -d \'{"a/b":["a/b","{{a/b}}"]}\'',
    'curl {{baseUrl}}?k={{apiKey}} -H "Token: {{apiKey}}" -b "k={{apiKey}}; l={{l}}" -d \'{"a/b":["{{apiKey}}","{{a/b}}"]}\'',
  ],
  [
    'curl https://a.test -H "Authorization: Bearer t"\ncurl https://a.test.other -H "B: t" -d k=t',
    'curl {{baseUrl}} -H "Authorization: Bearer {{aApiToken}}"\ncurl https://a.test.other -H "B: {{aApiToken}}" -d k={{aApiToken}}',
  ],
  [
    'curl "a.test?access_token=a%2Fb&page=1" -b "session_id=s%2F1; seen=1" -d "user=ada&password=p%26w"',
    'curl "{{baseUrl}}?access_token={{access_token}}&page=1" -b "session_id={{session_id}}; seen={{seen}}" -d "user=ada&password={{password}}"',
  ],
  // Where a comma keeps the query from being a table, a variable is sent as it stands.
  ['curl "a.test?f=a,b&token=a%2Fb"', 'curl "{{baseUrl}}?f=a,b&token={{token}}"'],
  [
    `curl a.test -H "cookie: a=1" -F "pwd=x;type=text/plain" -F key=@file -F 'b="1"'`,
    `curl {{baseUrl}} -H "cookie: a={{a}}" -F "pwd={{pwd}};type=text/plain" -F key=@file -F 'b="1"'`,
  ],
  [
    'curl a.test --json \'{"key":"1","login":{"password":"2","pin":["1"]}}\'',
    'curl {{baseUrl}} --json \'{"key":"1","login":{"password":"{{password}}","pin":["1"]}}\'',
  ],
  // A long secret also within other values, and there as it is written.
  [
    `curl "a.test/k3y%2fk3y-k3y-k3y/a?next=b%3Fk%3Dk3y%252fk3y-k3y-k3y&a=(k3y%2Fk3y-k3y-k3y)" -H "Token: k3y/k3y-k3y-k3y" \
      -e a.test/k3y/k3y-k3y-k3y -d "<a>k3y/k3y-k3y-k3y</a>"`,
    `curl "{{baseUrl}}/{{aApiKey}}/a?next=b%3Fk%3D{{aApiKey}}&a=({{apiKey}})" -H "Token: {{apiKey}}" \
      -e a.test/{{apiKey}} -d "<a>{{apiKey}}</a>"`,
  ],
  // However a value is written, and also as a number.
  [
    String.raw`curl a.test --json '{"password":"S3cr\"et","p\u0061sswd":"\u00e9\/","api_secret": -12.5e3}'`,
    `curl {{baseUrl}} --json '{"password":"{{password}}","p\\u0061sswd":"{{passwd}}","api_secret": {{api_secret}}}'`,
  ],
  [
    `curl {{own}} -H 'Token: $HF_TOKEN' --json '{"max_tokens":9,"public_key":"a","token":"example string"}'`,
    null,
  ],
  ['curl https://a.test -T d/f.txt', 'curl {{baseUrl}}/f.txt -T d/f.txt'],
  ['curl HTTPS://A.test:443/a', 'curl {{baseUrl}}/a'],
  ['curl https://me:p%40w@a.test/p%40w', 'curl {{baseUrl}}/p%40w -u me:{{credentials}}'],
  [
    'curl a.test -u a:b -H "Authorization: Bearer t"',
    'curl {{baseUrl}} -H "Authorization: Bearer {{apiToken}}"',
  ],
  ['curl https://{{shop}}.test -H "Token: t"', 'curl https://{{shop}}.test -H "Token: {{shopApiKey}}"'],
  ["curl {{own}} -d '' -d $'\\r\\n\\'\\\\n'", null],
  ["curl {{own}}/a --data-binary @- <<E\nit's $a\nE", null],
])('with variables, %j sends the same', (text, expected) => {
  const preview = previewOf(text);
  const written = templatizeCurl(preview, planImportedVariables(preview, { label: '', environments: [] }));
  const requestsOf = (command: string) => readCurl(command, (request) => request)?.requests;
  expect(requestsOf(written)).toEqual(requestsOf(expected ?? text));
});

test.each([
  ['curl a.test -d f=a -d token=a%2Bb', 'a+b'],
  // The comma and the "+" keep the fields from being a table, which would encode a variable's value.
  ['curl a.test -d f=a,b -d token=a%2Bb', 'a%2Bb'],
  ['curl -G a.test --data-urlencode "f=a b" --data-urlencode token=a+b', 'a%2Bb'],
  // What keeps the fields from being a table leaves with the cookie's value.
  ["curl a.test -d 's=long~secret(1)&token=a%2Bb' -b 'a=long~secret(1)'", 'a+b'],
])('the secret of %j is kept as it will be sent', (text, value) =>
  expect(previewOf(text).secrets).toContainEqual(expect.objectContaining({ label: 'token', value })),
);

test.each([
  ['api.shop.test', 'shop'],
  ['localhost:3000', 'localhost-3000'],
  ['127.0.0.1:3000', '127.0.0.1-3000'],
  ['My API.postman_collection.json', 'my-api'],
  ['pets.yaml', 'pets'],
  ['...json', 'imported-api'],
])('a project for %s is named %s', (source, name) => expect(projectNameFromSource(source)).toBe(name));
