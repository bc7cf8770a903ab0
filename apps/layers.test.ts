/*
 * Guards the folder structure of the desktop and ui sources by reading their import statements as
 * text. Each file is reduced to its folder, each folder to a layer, and the imports between
 * folders form a graph. The tests then demand that no import points to a higher layer and that the
 * graph has no loop. A separate test keeps `activeDirectory` out of most of the desktop code.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join, posix } from 'node:path';
import { describe, expect, it } from 'vitest';

interface Side {
  root: string;
  /** Folders that count apart from the folder that they lie in. Those of the page's `core` are named without it. */
  nested: string[];
  /** Every folder that isn't named here is a feature. */
  base: string[];
  frame: string[];
  start: string[];
}

const sides: Side[] = [
  {
    root: 'desktop/src',
    nested: [],
    base: ['shell', 'ipc', 'log', 'storage', 'disk'],
    frame: ['windows', 'settings', 'project', 'tabs', 'sidebar', 'watcher'],
    start: ['main', 'startup', 'registerAllChannels', 'testing'],
  },
  {
    root: 'ui/src',
    nested: ['editors/pelmor', 'plugins/host'],
    base: ['bridge', 'storage', 'helpers', 'cache', 'log', 'theme', 'focus', 'elements'],
    frame: [
      'plugins',
      'commands',
      'events',
      'slots',
      'settings',
      'getting-started',
      'find-bar',
      'project',
      'drafts',
      'file-system',
      'sidebar',
      'panels',
      'tabs',
      'feature',
      'layout',
    ],
    start: ['main', 'boot'],
  },
];

/**
 * The order is the ranking: a layer's index is its height, and a folder may import from its own
 * height or below.
 */
const LAYERS = ['base', 'frame', 'features', 'start'] as const;
/**
 * Catches relative specifiers in single quotes after `from`, `import` or `import(`; package
 * imports don't start with a dot and fall through.
 */
const IMPORT = /(?:from|import) ?\(?'(\.[^']*)'/g;

/**
 * `core/agents/McpButton.tsx` gives `agents`, `core/plugins/host/x.ts` gives `plugins/host`, and a
 * file at the top such as `main.tsx` gives `main`. The nested folders must be tried first, or they
 * would be counted as their parent.
 */
function folderOf(path: string, { nested }: Side): string {
  const name = path.replace(/^core\/|\.tsx?$/g, '');
  return nested.find((folder) => name.startsWith(`${folder}/`)) ?? name.replace(/\/.*/, '');
}

const layerOf = (folder: string, side: Side) =>
  LAYERS.find((layer) => layer !== 'features' && side[layer].includes(folder)) ?? 'features';

/** For each folder the folders that it imports, each with one of the imports as the example. */
function readImports(side: Side): Map<string, Map<string, string>> {
  const root = join(import.meta.dirname, side.root);
  const imports = new Map<string, Map<string, string>>();
  for (const name of readdirSync(root, { recursive: true, encoding: 'utf8' })) {
    if (!/\.tsx?$/.test(name) || /\.(test|bench)\./.test(name)) continue;
    const file = name.replaceAll('\\', '/');
    const from = folderOf(file, side);
    for (const [, specifier = ''] of readFileSync(join(root, file), 'utf8').matchAll(IMPORT)) {
      const target = posix.join(posix.dirname(file), specifier);
      const to = folderOf(target, side);
      // Imports within a folder, targets outside the root, and styles, data and images don't count
      // as edges.
      if (to === from || /^\.\.|\.(css|json|svg)$/.test(target)) continue;
      imports.set(from, (imports.get(from) ?? new Map()).set(to, `${file} imports ${target}`));
    }
  }
  return imports;
}

/** What the window shows matters to what shows it; everybody else asks `projectOf` which project a call means. */
it('the core takes the project from the call, not from the window', () => {
  const root = join(import.meta.dirname, 'desktop/src');
  // The exemption looks at the start of the path, so `tabs/x.ts` may mention the word while
  // `sidebar/tabs.ts` may not.
  const asking = readdirSync(root, { recursive: true, encoding: 'utf8' }).filter(
    (name) =>
      /(?<!\.test|\.bench)\.ts$/.test(name) &&
      !/^(windows|project|tabs|testing)\b/.test(name) &&
      readFileSync(join(root, name), 'utf8').includes('activeDirectory'),
  );
  expect(asking).toEqual([]);
});

describe.each(sides)('the folders of $root', (side) => {
  const imports = readImports(side);

  it('import nothing from a higher layer', () => {
    const height = (folder: string) => LAYERS.indexOf(layerOf(folder, side));
    const upwards = [...imports].flatMap(([from, targets]) =>
      [...targets].filter(([to]) => height(to) > height(from)).map(([, example]) => example),
    );
    expect(upwards).toEqual([]);
  });

  it('import each other in no loop', () => {
    const loops: string[][] = [];
    const visited = new Set<string>();
    const visit = (folder: string, path: string[], examples: string[]) => {
      // This has to come before the visited check, because a folder on the current path is already
      // visited and its loop would go unseen. `examples[i]` is the import that leaves `path[i]`:
      // with path x, a, b and a reached again, the slice from 1 leaves the imports a to b and b to
      // a.
      if (path.includes(folder)) loops.push(examples.slice(path.indexOf(folder)));
      if (visited.has(folder)) return;
      visited.add(folder);
      for (const [to, example] of imports.get(folder) ?? [])
        visit(to, [...path, folder], [...examples, example]);
    };
    for (const folder of imports.keys()) visit(folder, [], []);
    expect(loops).toEqual([]);
  });
});
