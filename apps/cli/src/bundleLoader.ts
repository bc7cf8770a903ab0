// Built as a file of its own that Node loads itself: code that `loadBundle` has compiled can't use `import()`.
import { readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { Script } from 'node:vm';

const compiled = new Map<string, { script: Script; module: { exports: unknown } }>();
const cachePath = (path: string) => `${path}.cache`;

/**
 * Runs a CommonJS bundle of our own build and gives its exports. Parsing would take half of a short run, so V8 gets the
 * code that it compiled during the build. It ignores the cache of another Node, and compiles as usual.
 */
export function loadBundle(path: string): unknown {
  if (path === __filename) return module.exports;
  const known = compiled.get(path);
  if (known) return known.module.exports;

  const source = `(function(exports,require,module,__dirname){'use strict';${readFileSync(path)}\n})`;
  const script = new Script(source, { filename: path, cachedData: readCache(path) });
  const loaded = { exports: {} };
  compiled.set(path, { script, module: loaded });
  const folder = dirname(path);
  const requireHere = (name: string) =>
    name.startsWith('./') ? loadBundle(join(folder, name)) : require(name);
  script.runInThisContext()(loaded.exports, requireHere, loaded, folder);
  return loaded.exports;
}

function readCache(path: string): Buffer | undefined {
  try {
    return readFileSync(cachePath(path));
  } catch {
    return undefined;
  }
}

/** For the build: keeps every function that this process has run so far. */
export function writeCodeCaches(): void {
  for (const [path, { script }] of compiled) writeFileSync(cachePath(path), script.createCachedData());
}

/** Node caches a module by its address, and CommonJS by its path too: after an update it would run the old code. */
export function importVersion(path: string, address: string): Promise<unknown> {
  delete require.cache[require.resolve(path)];
  return import(address);
}
