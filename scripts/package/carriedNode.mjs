/*
 * Picks the Node executable and licence that go into the package, refusing another system, an old
 * Node or one built against shared libraries.
 */
import { existsSync, realpathSync } from 'node:fs';
import { join } from 'node:path';
import { requireRecentNode } from '../setup.mjs';

const ADVICE = 'Make the package with a Node from nodejs.org.';

/** The Node that runs this build, which the package carries. Throws where it would not run on another machine. */
export function findCarriedNode() {
  if (process.platform !== 'linux')
    throw new Error('The package is for Debian and Ubuntu, and is made there.');
  requireRecentNode();
  // Node records its build options here, with one `node_shared…` entry for each library that it
  // can take from the system.
  const shared = Object.entries(process.config.variables).find(
    ([name, value]) => name.startsWith('node_shared') && String(value) === 'true',
  );
  if (shared) {
    // `node_shared_openssl` gives `openssl`; plain `node_shared` leaves nothing, and is called
    // `libnode`.
    const library = shared[0].slice('node_shared_'.length) || 'libnode';
    throw new Error(`This Node needs the shared ${library}, so the package can't carry it. ${ADVICE}`);
  }
  // Links are followed first, because the licence is sought from the real place:
  // `/opt/node/bin/node` leads to `/opt/node/LICENSE`.
  const program = realpathSync(process.execPath);
  const licence = ['LICENSE', 'share/doc/nodejs/LICENSE', 'share/doc/nodejs/copyright']
    .map((path) => join(program, '../..', path))
    .find(existsSync);
  if (!licence) throw new Error(`The licence of ${program} wasn't found. ${ADVICE}`);
  return { program, licence };
}
