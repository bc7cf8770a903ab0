// Measures everything that has a limit: each `*.bench.ts` default-exports a function that gives rows
// { what, measured, limit, unit }. `npm run bench [part of a path]` runs some.
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { register } from 'tsx/esm/api';

register();

const wanted = process.argv[2] ?? '';
const files = ['apps', 'packages', 'plugins', 'tests']
  .filter((folder) => existsSync(folder))
  .flatMap((folder) => readdirSync(folder, { recursive: true }).map((name) => join(folder, name)))
  .filter((name) => name.endsWith('.bench.ts') && !name.includes('node_modules') && name.includes(wanted))
  .sort();

let missed = 0;
for (const file of files) {
  console.log(`\n${file}`);
  const { default: measure } = await import(pathToFileURL(file).href);
  for (const { what, measured, limit, unit } of await measure()) {
    // What could not be measured is no number, and keeps no limit.
    const isOver = !(measured <= limit);
    if (isOver) missed += 1;
    console.log(
      `  ${isOver ? 'OVER' : 'ok  '} ${what}: ${measured.toFixed(2)} ${unit} (at most ${limit} ${unit})`,
    );
  }
}
console.log(`\n${missed === 0 ? 'Every limit is kept.' : `${missed} over their limit.`}`);
process.exit(missed === 0 ? 0 : 1);
