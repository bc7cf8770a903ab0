import { writeSync } from 'node:fs';
import { homedir } from 'node:os';
import { messageOf } from '@pelmor/contract';
import { CommanderError } from 'commander';
import { createProgram } from './createProgram';

// Whoever reads the report may stop early: `pelmor run . | head`.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

// In a container the user may have no home folder.
try {
  homedir();
} catch {
  process.env.HOME = import.meta.dirname;
}

// Node ends with 0 when it has nothing left to wait for, also in the middle of a run.
let isDone = false;
process.on('exit', () => {
  if (isDone) return;
  process.exitCode ||= 1;
  writeSync(process.stderr.fd, '  ✗  The program ended before it had told its result.\n');
});

async function main(): Promise<void> {
  // Plugins can't call it.
  const exit = process.exit.bind(process);
  try {
    await createProgram().parseAsync();
  } catch (error) {
    // A wrong use ends with 2, so that it can't be taken for a failed request.
    if (error instanceof CommanderError) process.exitCode = error.exitCode === 0 ? 0 : 2;
    else {
      process.stderr.write(`  ✗  ${messageOf(error)}\n`);
      process.exitCode = 2;
    }
  }

  // A connection or timer that a plugin left open must not hold the program.
  const written = [process.stdout, process.stderr].map(
    (stream) => new Promise((done) => stream.write('', () => done(undefined))),
  );
  await Promise.all(written);
  isDone = true;
  exit();
}

void main();
