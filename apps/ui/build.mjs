import { fileURLToPath } from 'node:url';
import { build as buildPage } from 'vite';

export async function build() {
  await buildPage({
    configFile: fileURLToPath(new URL('vite.config.ts', import.meta.url)),
    logLevel: 'warn',
  });
}
