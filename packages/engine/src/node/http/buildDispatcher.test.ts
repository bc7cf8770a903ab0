/*
 * Checks which addresses go through the proxy when one domain pattern is excluded, with differing
 * case and a scheme other than http.
 */
import { expect, test } from 'vitest';
import { buildDispatcher } from './buildDispatcher';

// "*.example.com" covers example.com and names ending in ".example.com"; myexample.com lacks that
// dot, so it stays proxied.
test.each([
  ['Intern.Example', 'https://intern.example/a', false],
  ['intern.example', 'grpc://INTERN.example:50051', false],
  ['*.Example.com', 'http://API.example.com', false],
  ['*.Example.com', 'http://example.com', false],
  ['*.example.com', 'http://myexample.com', true],
  ['intern.example', 'http://api.intern.example', true],
])('with %s excluded from the proxy, whether %s is reached through it: %s', (domain, url, isProxied) => {
  const entry = {
    id: 'p',
    name: 'Office',
    host: 'proxy.test',
    port: 8080,
    auth: false,
    excludedDomains: [domain],
  };
  const settings = { proxy: { enabled: true, activeProxyId: 'p', proxies: [entry] } };
  expect(Boolean(buildDispatcher(settings, url).dispatcher.proxy)).toBe(isProxied);
});
