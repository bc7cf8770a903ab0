import { open, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProjectSetupScan } from '@pelmor/contract';
import { isDotenvSample } from '@pelmor/engine/node';

const DEEPEST = 6;
const MOST_ENTRIES = 20_000;
const MOST_SPECS = 20;
const SPEC_START_BYTES = 4096;
const NEVER_ENTERED = new Set(
  (
    'node_modules .git .pelmor dist build .next .nuxt .cache .turbo .svelte-kit out .output .vercel ' +
    '__pycache__ .venv venv .tox vendor Pods .gradle target coverage'
  ).split(' '),
);
const OPENAPI_KEY = /^\s*["']?(openapi|swagger)["']?\s*:\s*["']?[23]\./m;

async function describesApi(path: string): Promise<boolean> {
  try {
    const file = await open(path);
    try {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(SPEC_START_BYTES), 0, SPEC_START_BYTES, 0);
      return OPENAPI_KEY.test(buffer.toString('utf8', 0, bytesRead));
    } finally {
      await file.close();
    }
  } catch {
    return false;
  }
}

/** What a folder without documents could begin with: descriptions of its API and samples of its variables. */
export async function scanProjectSetup(folder: string): Promise<ProjectSetupScan> {
  const scan: ProjectSetupScan = { pelmCount: 0, specs: [], envFiles: [] };
  let seen = 0;

  const walk = async (current: string, depth: number): Promise<void> => {
    if (depth > DEEPEST) return;
    const entries = await readdir(current, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      seen += 1;
      if (seen > MOST_ENTRIES) return;
      const path = join(current, entry.name);
      const name = entry.name.toLowerCase();
      if (entry.isDirectory()) {
        if (!NEVER_ENTERED.has(entry.name)) await walk(path, depth + 1);
      } else if (!entry.isFile()) continue;
      else if (name.endsWith('.pelm')) scan.pelmCount += 1;
      else if (isDotenvSample(name)) scan.envFiles.push(path);
      else if (/\.(ya?ml|json)$/.test(name) && scan.specs.length < MOST_SPECS && (await describesApi(path))) {
        scan.specs.push(path);
      }
    }
  };
  await walk(folder, 0);
  return scan;
}
