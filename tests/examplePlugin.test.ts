/*
 * Builds the example plugin from the documentation, installs it in a fresh application and uses it
 * as a reader of the guide would. A local server answers with the x-request-id header that it
 * received, so the text of the response shows whether the plugin's core part really added the
 * header. The page part is checked through the command and the block that it inserts.
 */
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { type BuildOptions, build } from 'esbuild';
import { expect, onTestFinished, test } from 'vitest';
import { Application } from './harness';

const folder = join(import.meta.dirname, '../docs/example-plugin');

/**
 * Nothing is written to disk; the code comes back as a string that can be handed to the
 * application.
 */
async function bundle(name: string, options: BuildOptions): Promise<string> {
  const entryPoints = [join(folder, 'src', name)];
  const { outputFiles } = await build({ entryPoints, bundle: true, write: false, ...options });
  return outputFiles?.[0]?.text ?? '';
}

test('the example in the guide for authors adds its block, its command and its header', async () => {
  const server = createServer(({ headers }, response) => response.end(`Got ${headers['x-request-id']}`));
  // Port 0 lets the system choose a free port, which is known only after listening has begun and
  // goes into the URL below.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  onTestFinished(() => void server.close());
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const request = `type: request\ncontent:\n  - {type: method, content: GET}\n  - {type: url, content: "${url}"}`;
  // React and the SDK stay as imports in the page bundle, so the application has to provide them.
  // The core bundle is built for Node.
  const application = await Application.start({
    files: { 'a.pelm': `Notes\n\n\`\`\`pelm\n---\n${request}\n---\n\`\`\`\n` },
    plugins: {
      'request-id': {
        page: await bundle('page.tsx', {
          format: 'esm',
          jsx: 'automatic',
          external: ['react', '@pelmor/sdk'],
        }),
        core: await bundle('core.ts', { platform: 'node' }),
        manifest: JSON.parse(await readFile(join(folder, 'manifest.json'), 'utf8')),
      },
    },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  const editor = await application.open('a.pelm');
  await editor.getByText('Notes').click();
  await page.keyboard.press('Control+Shift+P');
  await page.keyboard.type('request id');
  await page.getByRole('option', { name: 'Insert a request ID' }).click();
  // The new block starts out with the name of this machine.
  await editor.getByText(hostname(), { exact: true }).waitFor();
  await page.keyboard.press('Escape');
  await editor.getByText(hostname(), { exact: true }).click();
  await page.keyboard.press('End');
  // The typed "-1" shows that the header follows the edited block and not its first value. For a
  // machine called "box" the answer is "Got box-1-" and 36 more characters, the length of a UUID.
  await page.keyboard.type('-1');
  await page.keyboard.press('Control+Enter');
  await page.getByText(new RegExp(`^Got ${hostname()}-1-[\\da-f-]{36}$`)).waitFor();
  expect(await page.getByText('could not be loaded').count()).toBe(0);
});
