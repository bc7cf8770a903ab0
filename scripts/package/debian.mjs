import { spawnSync } from 'node:child_process';
import { chmodSync, mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const DEPENDS = [
  // In the order of `findBrowser`.
  'chromium | google-chrome-stable | microsoft-edge-stable | chromium-browser',
  'git (>= 1:2.31)',
  'xdg-utils',
  // For the carried Node.
  'libc6 (>= 2.28)',
  'libstdc++6',
];

export function debianArchitecture() {
  const architecture = { x64: 'amd64', arm64: 'arm64' }[process.arch];
  if (!architecture) throw new Error(`There is no package for ${process.arch}, only for x64 and arm64.`);
  return architecture;
}

/** dpkg would rank `0.2.0-beta.1` above `0.2.0`, and take what follows a hyphen for a revision. */
const debianVersion = (version) => version.replaceAll('-', '~');

/** Makes everything readable by all and writable by root alone, whatever the builder's umask. Gives the size in KiB. */
function settleModes(path) {
  const found = statSync(path);
  chmodSync(path, found.mode & 0o100 ? 0o755 : 0o644);
  if (!found.isDirectory()) return Math.ceil(found.size / 1024);
  return readdirSync(path).reduce((size, name) => size + settleModes(join(path, name)), 1);
}

/** Packs `stage`, which stands for the root of the file system, into `file`. */
export function packDeb(stage, file, { version, architecture, description, fast }) {
  mkdirSync(join(stage, 'DEBIAN'));
  const control = `Package: pelmor
Version: ${debianVersion(version)}
Architecture: ${architecture}
Maintainer: Pelmor <maintainers@pelmor.example>
Installed-Size: ${settleModes(stage)}
Depends: ${DEPENDS.join(', ')}
Recommends: pkexec, python3
Section: devel
Priority: optional
Description: ${description}
 Requests are blocks in plain-text documents in your own project folder. The
 workbench edits and sends them, and the pelmor command runs them in a terminal.
`;
  writeFileSync(join(stage, 'DEBIAN/control'), control);
  const compression = fast ? '-Znone' : '-Zxz';
  const { status, error } = spawnSync(
    'dpkg-deb',
    ['--root-owner-group', compression, '--build', stage, file],
    {
      stdio: ['ignore', 'ignore', 'inherit'],
    },
  );
  if (error) throw new Error(`dpkg-deb, which makes the package, could not be started: ${error.message}`);
  if (status !== 0) throw new Error('dpkg-deb could not make the package.');
}
