import { pathToFileURL } from 'node:url';

/**
 * An esbuild plugin for `await import('package')`: where a bundle is split, a CommonJS package read late would lose
 * all its named exports.
 */
export const lateImports = {
  name: 'late-imports',
  setup(build) {
    build.onResolve({ filter: /^[^./]/ }, async ({ path, kind, resolveDir }) => {
      if (kind !== 'dynamic-import' || path.startsWith('node:')) return undefined;
      const found = await build.resolve(path, { kind: 'import-statement', resolveDir });
      if (found.external || found.errors.length > 0 || !/\.[cm]?js$/.test(found.path)) return found;
      return { path: found.path, namespace: 'late-imports' };
    });
    build.onLoad({ filter: /./, namespace: 'late-imports' }, async ({ path }) => {
      const names = Object.keys(await import(pathToFileURL(path).href));
      return { contents: `export { ${names.join(', ')} } from ${JSON.stringify(path)};`, resolveDir: '/' };
    });
  },
};
