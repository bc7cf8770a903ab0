// Makes the Debian package from a fresh build, and the update feed's `latest.json` for it:
// `npm run package [-- --version 0.2.0-beta.1 --out folder --fast]`. `--fast` packs loosely, for tests.
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { findCarriedNode } from './package/carriedNode.mjs';
import { debianArchitecture, packDeb } from './package/debian.mjs';
import { installDependencies } from './setup.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

async function makePackage() {
  const manifest = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  const { version, out, fast } = parseArgs({
    options: {
      version: { type: 'string', default: manifest.version },
      out: { type: 'string', default: join(root, 'dist') },
      fast: { type: 'boolean', default: false },
    },
  }).values;
  // This and the architecture come before the installation, so that a machine that can't make the
  // package fails at once.
  const node = findCarriedNode();
  const architecture = debianArchitecture();
  installDependencies();
  // Imported only here, because a fresh clone has no `semver` until `installDependencies` has run.
  const { valid } = await import('semver');
  // `valid` gives the cleaned version, or null for what is none. Comparing also refuses `v0.2.0`,
  // which it would turn into `0.2.0`.
  if (valid(version) !== version)
    throw new Error(`"${version}" is no version such as 0.2.0 or 0.2.0-beta.1.`);

  // The builds read it when they are imported.
  process.env.PELMOR_PACKAGED_VERSION = version;
  const { stageFiles } = await import('./package/stageFiles.mjs');
  // npm runs scripts in the package's folder and keeps the caller's in INIT_CWD, so a relative
  // `--out` means the folder where the user typed it. The default is absolute and stays as it is.
  const folder = resolve(process.env.INIT_CWD ?? '.', out);
  const name = `pelmor_${version}_${architecture}.deb`;
  const stage = mkdtempSync(join(tmpdir(), 'pelmor-package-'));
  try {
    await stageFiles(stage, { node, version, description: manifest.description });
    mkdirSync(folder, { recursive: true });
    packDeb(stage, join(folder, name), { version, architecture, description: manifest.description, fast });
  } finally {
    // The stage holds a whole Node and all the builds, so it goes even when a step fails.
    rmSync(stage, { recursive: true, force: true });
  }
  // Taken from the finished file on disk, so it has to follow `packDeb`.
  const digest = createHash('sha256')
    .update(readFileSync(join(folder, name)))
    .digest('hex');
  // `deb` is a bare file name, as the package lies beside `latest.json`.
  const latest = { version, deb: name, sha256: { deb: digest } };
  writeFileSync(join(folder, 'latest.json'), `${JSON.stringify(latest, null, 2)}\n`);
  console.log(`Made ${join(folder, name)}, with latest.json beside it.`);
}

// Shows the message without a stack, so errors thrown above should read as sentences.
await makePackage().catch((failure) => {
  console.error(failure.message);
  process.exitCode = 1;
});
