/*
 * Builds the page with Vite into the given folder, then has `removeOldParts` go over its assets.
 */
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build as buildPage } from 'vite';
import { removeOldParts } from '../../scripts/removeOldParts.mjs';

/**
 * Resolves against this script, so the working directory doesn't matter.
 */
const here = (path) => fileURLToPath(new URL(path, import.meta.url));

export async function build(output = here('dist')) {
  await buildPage({ configFile: here('vite.config.ts'), logLevel: 'warn', build: { outDir: output } });
  removeOldParts(join(output, 'assets'));
}
