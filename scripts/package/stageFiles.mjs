import { cpSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { build as buildCommand } from '../../apps/cli/build.mjs';
import { build as buildCore, external } from '../../apps/desktop/build.mjs';
import { build as buildPage } from '../../apps/ui/build.mjs';
import { build as buildPlugins } from '../plugins/buildPlugins.mjs';
import { copyLibraries, libraryLicences } from './libraries.mjs';

const root = join(import.meta.dirname, '../..');

/** Its folders lie to each other as those of `apps` do: core, page and command find each other that way. */
const HOME = '/opt/pelmor';
const DOCS = '/usr/share/doc/pelmor';
const RESOURCES = ['default.settings.json', 'themes', 'skills', 'playground-project', 'sample-project'];

const launcher = (script) => `#!/bin/sh\nexec ${HOME}/runtime/node ${HOME}/${script} "$@"\n`;

const desktopEntry = (description) => `[Desktop Entry]
Type=Application
Name=Pelmor
Comment=${description}
Exec=pelmor-desktop %F
Icon=pelmor
Terminal=false
Categories=Development;
Keywords=API;HTTP;REST;GraphQL;gRPC;
StartupWMClass=pelmor
`;

/** Trying a starter project in the clone leaves history and captured values in its `.pelmor` folder. */
const isShipped = (path) => basename(dirname(path)) !== '.pelmor' || /^env-.*\.yaml$/.test(basename(path));

/** Builds anew, and lays out below `stage` all that the package installs. The clone's own build stays as it is. */
export async function stageFiles(stage, { node, version, description }) {
  const home = join(stage, HOME);
  const copy = (from, to) =>
    cpSync(from, join(stage, to), { recursive: true, dereference: true, filter: isShipped });
  const write = (to, text, mode) => {
    mkdirSync(dirname(join(stage, to)), { recursive: true });
    writeFileSync(join(stage, to), text, { mode });
  };

  await buildPlugins(join(home, 'desktop'));
  await buildCore(join(home, 'desktop/dist'));
  await buildPage(join(home, 'ui/dist'));
  await buildCommand(join(home, 'cli/dist'));
  copyLibraries(external, home);
  for (const name of readdirSync(home, { recursive: true }))
    if (name.endsWith('.map')) rmSync(join(home, name));

  for (const name of RESOURCES) copy(join(root, 'apps/desktop', name), `${HOME}/desktop/${name}`);
  copy(join(root, 'plugins/plugin-registry/extensions.json'), `${HOME}/desktop/extensions.json`);
  copy(node.program, `${HOME}/runtime/node`);
  write(`${HOME}/package.json`, `${JSON.stringify({ name: 'pelmor', version, type: 'module' }, null, 2)}\n`);

  for (const path of ['/usr/bin/pelmor', `${HOME}/desktop/bin/pelmor`])
    write(path, launcher('cli/dist/pelmor.cjs'), 0o755);
  write('/usr/bin/pelmor-desktop', launcher('desktop/dist/main.js'), 0o755);
  write('/usr/share/applications/pelmor.desktop', desktopEntry(description));
  copy(join(root, 'apps/ui/src/icon.svg'), '/usr/share/icons/hicolor/scalable/apps/pelmor.svg');

  copy(join(root, 'LICENSE'), `${DOCS}/copyright`);
  // Not among the documents, which small systems leave out.
  copy(node.licence, `${HOME}/runtime/LICENSE`);
  write(`${HOME}/THIRD-PARTY-LICENSES`, `${libraryLicences()}\n`);
}
