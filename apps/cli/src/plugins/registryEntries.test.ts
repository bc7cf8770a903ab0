import { afterEach, expect, test, vi } from 'vitest';
import { recordingServer } from '../../../../packages/engine/src/node/testing/recordingServer';
import { selfSignedCertificate } from '../../../../packages/engine/src/node/testing/selfSignedCertificate';
import { temporaryProject } from '../../../../packages/engine/src/node/testing/temporaryProject';

afterEach(() => vi.unstubAllEnvs());

const hour = 60 * 60 * 1000;
const soap = (version: string) => ({ id: 'acme-soap', type: 'community', version });

test.each([
  ['a fresh copy serves without a request', 23, 200, '1.9.0', 0],
  ['an old copy is renewed', 25, 200, '1.10.0', 1],
  ['an old copy serves when there is no answer', 25, 500, '1.9.0', 1],
])('%s', async (_, age, status, latestVersion, requests) => {
  const server = await recordingServer(
    (_request, response) => {
      response.writeHead(status).end(JSON.stringify([soap('1.10.0')]));
    },
    await selfSignedCertificate(),
  );
  const cache = { fetchedAt: Date.now() - age * hour, entries: [soap('1.9.0')] };
  const record = { name: 'acme-soap', enabled: true, version: '1.2.0' };
  const home = await temporaryProject({
    '.pelmor/registry-cache.json': JSON.stringify(cache),
    '.pelmor/plugins.json': JSON.stringify({ installedPlugins: { 'acme-soap': record } }),
  });
  vi.stubEnv('HOME', home.root);
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  vi.stubEnv('PELMOR_REGISTRY_URL', `https://${server.host}/extensions.json`);
  vi.resetModules();
  const { fetchRegistryEntries } = await import('./registryEntries');
  const { listPluginUpdates } = await import('./listPluginUpdates');

  const entries = await fetchRegistryEntries();
  expect(entries[0]?.id).toMatch(/^pelmor-/);
  expect(await listPluginUpdates(entries)).toEqual([
    { id: 'acme-soap', type: 'community', installedVersion: '1.2.0', latestVersion },
  ]);
  expect(server.requests).toHaveLength(requests);
});
