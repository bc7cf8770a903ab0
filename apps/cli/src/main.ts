import { createProgram } from './createProgram';

try {
  await createProgram().parseAsync();
} catch (error) {
  process.stderr.write(`  ✗  ${error instanceof Error ? error.message : error}\n`);
  process.exitCode = 2;
}
