/*
 * Checks which fields the validation rejects and what entry is made from a filled form.
 */
import { expect, test } from 'vitest';
import { type ProxyForm, proxyEntry, proxyForm, validateProxyForm } from './proxyForm';

/**
 * The blanks around name and host are there to show that `proxyEntry` trims them.
 */
const valid = { ...proxyForm(), name: ' Office ', host: ' proxy.test ' };

test.each<[Partial<ProxyForm>, string[]]>([
  [{ port: '65535' }, []],
  [{ port: '65536' }, ['port']],
  [{ name: ' ', host: '', port: 'abc' }, ['name', 'host', 'port']],
  [{ auth: true, username: ' ', password: ' ' }, ['username', 'password']],
])('%j has errors in %j', (typed, fields) => {
  // The order counts too, as the dialog focuses the first field with an error.
  expect(Object.keys(validateProxyForm({ ...valid, ...typed }))).toEqual(fields);
});

test.each<[Partial<ProxyForm>, object]>([
  [{ username: 'ann', password: 'left over' }, {}],
  [
    { auth: true, username: ' ann ', password: ' pw ' },
    { auth: true, username: 'ann', password: ' pw ' },
  ],
  [{ excludedDomains: ' a.test,, *.b ' }, { excludedDomains: ['a.test', '*.b'] }],
])('%j is stored with %j', (typed, stored) => {
  const plain = { id: 'proxy-1', name: 'Office', host: 'proxy.test', port: 8080, auth: false };
  // Strict equality also fails on keys set to undefined, so credentials must be absent when
  // authentication is off.
  expect(proxyEntry('proxy-1', { ...valid, ...typed })).toStrictEqual({ ...plain, ...stored });
});
