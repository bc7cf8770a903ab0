/*
 * Builds the package into a temporary folder, unpacks it there and runs the window and command
 * benchmarks on its launchers, one after the other. Other platforms than Linux give no
 * measurements. The folder is removed even when a step fails.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import measureRun from '../../apps/cli/src/run.bench';
import measureWindow from '../../packages/shell/src/chromium/shell.bench';

/** The package keeps the limits of the clone. It is only unpacked, so that measuring needs no root. */
export default async function measure() {
  if (process.platform !== 'linux') return [];
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-bench-'));
  const launcher = async (name: string) => {
    const path = join(folder, 'usr/bin', name);
    // The launchers name their programs under `/opt/`, where nothing is installed here, so those
    // paths are turned to the unpacked copy.
    await writeFile(path, (await readFile(path, 'utf8')).replaceAll('/opt/', `${folder}/opt/`));
    return path;
  };
  try {
    execFileSync('npm', ['run', '-s', 'package', '--', '--fast', '--out', folder], { stdio: 'pipe' });
    const { deb } = JSON.parse(await readFile(join(folder, 'latest.json'), 'utf8'));
    execFileSync('dpkg-deb', ['--extract', join(folder, deb), folder]);
    return [
      ...(await measureWindow(await launcher('pelmor-desktop'))),
      ...(await measureRun(await launcher('pelmor'))),
    ];
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
