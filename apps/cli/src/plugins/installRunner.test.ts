import { createHash } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import { recordingServer } from '../../../../packages/engine/src/node/testing/recordingServer';
import { selfSignedCertificate } from '../../../../packages/engine/src/node/testing/selfSignedCertificate';
import { temporaryProject } from '../../../../packages/engine/src/node/testing/temporaryProject';

afterEach(() => vi.unstubAllEnvs());

test('a runner part is installed when it matches the digest of its release', async () => {
  const part = 'export default () => ({});';
  const digest = createHash('sha256').update(part).digest('hex');
  const digests: Record<string, string | undefined> = { 'v1.2.0': digest, 'v1.3.0': '0'.repeat(64) };
  const server = await recordingServer(
    ({ target }, response) => {
      const tag = target.split('/').at(-1) ?? '';
      if (!target.startsWith('/repos/acme/soap/releases/tags/')) {
        response.writeHead(target === '/asset' ? 302 : 200, { Location: '/moved' }).end(part);
        return;
      }
      const asset = { name: 'acme-soap-runner.js', browser_download_url: `https://${server.host}/asset` };
      const release = { assets: [{ ...asset, ...(digests[tag] && { digest: `sha256:${digests[tag]}` }) }] };
      response.end(JSON.stringify(release));
    },
    await selfSignedCertificate(),
  );
  const home = await temporaryProject({ '.pelmor/plugins.json': '{"installedPlugins": {}}' });
  vi.stubEnv('HOME', home.root);
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  vi.stubEnv('PELMOR_RELEASE_SERVER', `https://${server.host}`);
  const { installCommunityRunner } = await import('./installRunner');
  const install = (version: string, id = 'acme-soap', repo = 'acme/soap') =>
    installCommunityRunner({ id, repo, version });

  expect(await install('1.2.0')).toBe('installed');
  await expect(install('1.3.0')).rejects.toThrow("doesn't match the digest of its release");
  await expect(install('1.4.0')).rejects.toThrow('has no digest to check it against');
  await expect(install('../1.2.0')).rejects.toThrow('is no version of a plugin');
  await expect(install('1.2.0', '..')).rejects.toThrow('is no name of a plugin');
  await expect(install('1.2.0', 'acme-soap', '../..')).rejects.toThrow('names no repository');

  expect(await home.read('.pelmor/extensions/acme-soap/runner.js')).toBe(part);
  const { installedPlugins } = JSON.parse(await home.read('.pelmor/plugins.json'));
  expect(installedPlugins['acme-soap']).toMatchObject({ version: '1.2.0', digest, enabled: true });

  await home.write('.pelmor/plugins.json', '{"installedPlugins": {');
  await expect(install('1.2.0')).rejects.toThrow('is damaged');
  expect(await home.read('.pelmor/plugins.json')).toBe('{"installedPlugins": {');
});
