// A page imports a community bundle from memory, where no module name resolves. So the few names that a bundle may
// import are rewritten to small shim files, which hand on the page's own copies from its module map.
import { spawnSync } from 'node:child_process';
import { SHIM_FILE_NAMES } from '@pelmor/contract';
import * as sdk from '@pelmor/sdk';
import sharedLibraries from '@pelmor/sdk/sharedLibraries.json';
import { init, parse } from 'es-module-lexer';

// The lexer's `parse` needs its WebAssembly compiled first. Modules that import this one wait
// here, so the functions below can stay synchronous.
await init;

type SharedModule = keyof typeof SHIM_FILE_NAMES;

const ALLOWED_BARE_IMPORTS = Object.keys(SHIM_FILE_NAMES);
/**
 * As a type guard it lets `SHIM_FILE_NAMES` and `SHIMS` be indexed by a name taken from a bundle.
 */
const isAllowed = (name: string): name is SharedModule => ALLOWED_BARE_IMPORTS.includes(name);

/** The editors refuse the objects of a second copy. */
const NEVER_BUNDLED = Object.entries(sharedLibraries).flatMap(([name, use]) =>
  use.endsWith('editor') ? name : [],
);

const JSX_NAMES = 'Fragment, jsx, jsxs';
/**
 * Written out because an ES module's named exports must stand in its text. A bundle that imports a
 * name missing here fails to link.
 */
const REACT_NAMES = `Activity, Children, Component, Fragment, Profiler, PureComponent, StrictMode, Suspense, cloneElement,
  createContext, createElement, createRef, forwardRef, isValidElement, lazy, memo, startTransition, use, useActionState,
  useCallback, useContext, useDebugValue, useDeferredValue, useEffect, useEffectEvent, useId, useImperativeHandle,
  useInsertionEffect, useLayoutEffect, useMemo, useOptimistic, useReducer, useRef, useState, useSyncExternalStore,
  useTransition, version`;

/**
 * For `react-dom/client` this gives a line that reads the page's copy into `shared` and then
 * `export const { createRoot, hydrateRoot } = shared;`. A name that the copy lacks is exported as
 * undefined.
 */
const shim = (key: string, names: string) =>
  `const shared = window.__pelmor_shims__['${key}'];\nexport const { ${names} } = shared;\n`;
/**
 * Without a `default` of its own, the whole shared module serves as the default export.
 */
const WITH_DEFAULT = 'export default shared.default ?? shared;\n';

/**
 * The type demands a shim for every name in `SHIM_FILE_NAMES`. The dev runtime draws on the copy
 * of the normal one and falls back to `jsx` for `jsxDEV`.
 */
const SHIMS: Record<SharedModule, string> = {
  'react/jsx-dev-runtime': `${shim('react/jsx-runtime', JSX_NAMES)}export const jsxDEV = shared.jsxDEV ?? jsx;\n`,
  'react/jsx-runtime': shim('react/jsx-runtime', JSX_NAMES),
  'react-dom/client': shim('react-dom/client', 'createRoot, hydrateRoot'),
  'react-dom':
    shim('react-dom', 'createPortal, flushSync, render, unmountComponentAtNode, findDOMNode') + WITH_DEFAULT,
  react: shim('react', REACT_NAMES) + WITH_DEFAULT,
  '@pelmor/sdk/ui': shim('@pelmor/sdk/ui', 'preloadable') + WITH_DEFAULT,
  '@pelmor/sdk': shim('@pelmor/sdk', Object.keys(sdk).join(', ')) + WITH_DEFAULT,
};

/** The reading library finds that something isn't closed, but not where. */
function describeSyntaxError(bundle: string): string {
  // Node may print the faulty source line, and a minified bundle can be one huge line; the default
  // limit on output would end the process early.
  const options = { input: bundle, encoding: 'utf8', maxBuffer: Number.POSITIVE_INFINITY } as const;
  // `--check` only parses the text from stdin and doesn't run it.
  const { stderr } = spawnSync(process.execPath, ['--input-type=module', '--check'], options);
  // Picks out the line number, the blanks before the caret and the message. Output of another form
  // matches nothing and leaves all of them undefined.
  const [, line, before, reason] =
    /^\[stdin\]:(\d+)\n(?:[^\n]*\n([ \t]*)\^)?.*?^SyntaxError: ([^\n]*)/ms.exec(stderr) ?? [];
  // Four blanks before the caret mean column 5. An empty match is column 1, hence the test for
  // undefined.
  const column = before === undefined ? '' : `, column ${before.length + 1}`;
  return line ? ` in line ${line}${column}: ${reason}.` : '.';
}

function parseImports(bundle: string): ReturnType<typeof parse>[0] {
  try {
    return parse(bundle)[0];
  } catch (failure) {
    throw new Error(`Its page part has a syntax error${describeSyntaxError(bundle)}`, { cause: failure });
  }
}

/** Every import whose name stands in the text, with the place of the name between its quotes. */
function importsOf(bundle: string): { name: string; start: number; end: number }[] {
  return parseImports(bundle).flatMap(({ n: name, s: start, e: end, d: dynamicAt }) => {
    // The lexer's range leaves out the quotes of a static import but includes those of a dynamic
    // one. `dynamicAt` is negative for anything but a dynamic import.
    const quote = dynamicAt >= 0 ? 1 : 0;
    // `import.meta` and an `import()` of a computed value have no name and are dropped.
    return name === undefined ? [] : { name, start: start + quote, end: end - quote };
  });
}

export function findBareImports(bundle: string): string[] {
  const names = new Set(importsOf(bundle).map(({ name }) => name));
  return [...names].filter((name) => !/^([./]|[a-z][a-z\d+.-]*:)/i.test(name));
}

export function rewriteBareImports(bundle: string): string {
  // Goes from the last import to the first. With names at 8–13 and 40–49, changing the later one
  // leaves 8–13 valid, while the other order would shift 40–49.
  return importsOf(bundle).reduceRight(
    (text, { name, start, end }) =>
      isAllowed(name) ? `${text.slice(0, start)}./${SHIM_FILE_NAMES[name]}${text.slice(end)}` : text,
    bundle,
  );
}

/**
 * Maps the file name of each shim to its source, under the same names that `rewriteBareImports`
 * writes into the bundle.
 */
export const buildImportShims = (names: string[]): Record<string, string> =>
  Object.fromEntries(names.filter(isAllowed).map((name) => [SHIM_FILE_NAMES[name], SHIMS[name]]));

export function prepareExtensionMain(bundle: string): { main: string; extraFiles: Record<string, string> } {
  // Checked before anything is rewritten, so the error can name all refused imports at once. Only
  // shims that the bundle uses are returned.
  const names = findBareImports(bundle);
  const refused = names.filter((name) => !isAllowed(name));
  if (refused.length > 0) {
    throw new Error(
      `Extension has unsupported bare imports: ${refused.join(', ')}. Bundle all dependencies into main.js, or check the Pelmor extension development guide (docs/plugins.md). Only the libraries of the editors must not be bundled: take ${NEVER_BUNDLED.join(', ')} from window.__pelmor_shims__.`,
    );
  }
  return { main: rewriteBareImports(bundle), extraFiles: buildImportShims(names) };
}
