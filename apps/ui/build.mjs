import { fileURLToPath } from 'node:url';
import { build as buildPage } from 'vite';
import { removeOldParts } from '../../scripts/removeOldParts.mjs';

const here = (path) => fileURLToPath(new URL(path, import.meta.url));

export async function build() {
  await buildPage({ configFile: here('vite.config.ts'), logLevel: 'warn' });
  removeOldParts(here('dist/assets'));
}
