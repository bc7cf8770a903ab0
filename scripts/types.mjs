// Page, Node and shared code each know only their own globals, so each is checked alone.
import { spawn } from 'node:child_process';

const runs = ['shared', 'node', 'page'].map(
  (name) =>
    new Promise((done) => {
      const compiler = spawn('node_modules/.bin/tsc', ['-p', `tsconfig.${name}.json`], { stdio: 'inherit' });
      compiler.on('exit', (code) => done(code ?? 1));
    }),
);
process.exit(Math.max(...(await Promise.all(runs))));
