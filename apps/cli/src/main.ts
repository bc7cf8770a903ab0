import { homedir } from 'node:os';
import { messageOf } from '@pelmor/contract';
import { createProgram } from './createProgram';

// Whoever reads the report may stop early: `pelmor run . | head`.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

// In a container the user may have no home folder.
try {
  homedir();
} catch {
  process.env.HOME = import.meta.dirname;
}

async function main(): Promise<void> {
  try {
    await createProgram().parseAsync();
  } catch (error) {
    process.stderr.write(`  ✗  ${messageOf(error)}\n`);
    process.exitCode = 2;
  }

  // A connection or timer that a plugin left open must not hold the program.
  const written = [process.stdout, process.stderr].map(
    (stream) => new Promise((done) => stream.write('', () => done(undefined))),
  );
  await Promise.all(written);
  process.exit();
}

void main();
