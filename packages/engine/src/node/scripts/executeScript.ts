import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import type { Duplex } from 'node:stream';
import { messageOf, type ScriptRunRequest, type ScriptRunResult } from '@pelmor/contract';
import { answerScript, type CreateReplacer } from './answerScript';
import { endWithApplication } from './endWithApplication';
import { augmentedPath, findNodeExecutable, findPythonExecutable } from './findInterpreter';

/** Just before, the wrapper ends a script that doesn't block it, with the tests and logs that it has. */
const SCRIPT_TIMEOUT_MS = 10_500;
/** A script that prints without pause gives gigabytes within its time. */
const MOST_OUTPUT_MB = 50;

export type ScriptLanguage = 'javascript' | 'python';

export interface ScriptRun {
  language: ScriptLanguage;
  /** The program that reads the payload, runs the script in it and prints the result as its last line. */
  wrapper: string;
  payload: ScriptRunRequest;
  folder?: string;
  /** For the request of the payload, which the script can then fill as it will be sent. */
  createReplacer?: CreateReplacer;
  timeoutMs?: number;
}

const names = { javascript: 'Node.js', python: 'Python' };
const wrapperNames = { javascript: 'Node host', python: 'Python' };

/** Runs a user's script in a process of its own. Every failure comes back as a result. */
export async function executeScript(run: ScriptRun): Promise<ScriptRunResult> {
  const name = names[run.language];
  if (!run.wrapper.trim())
    return failed(`${wrapperNames[run.language]} wrapper source missing from renderer payload.`);
  const interpreter = await (run.language === 'javascript' ? findNodeExecutable() : findPythonExecutable());
  if (!interpreter)
    return failed('Python not found. Install Python 3 or ensure python3/python is in your PATH.');
  try {
    const { exitCode, output, errors, isTooLong, warning } = await runInterpreter(interpreter, run);
    if (isTooLong) return failed(`The script was ended, since it printed more than ${MOST_OUTPUT_MB} MB.`);
    if (exitCode !== 0 && !output.trim())
      return failed(errors.trim() || `${name} exited with code ${exitCode}`, exitCode ?? -1);
    return { ...readResult(name, output, exitCode ?? -1), warning };
  } catch (error) {
    return failed(`Failed to spawn ${name}: ${messageOf(error)}`);
  }
}

function failed(error: string, exitCode = -1): ScriptRunResult {
  return { success: false, logs: [], error, cancelled: false, exitCode };
}

function readResult(name: string, output: string, exitCode: number): ScriptRunResult {
  // A program that the script has left running may print after the result.
  for (const line of output.split('\n').reverse()) {
    const result = parseResult(line);
    if (result) return { ...result, exitCode: result.success || exitCode !== 0 ? exitCode : 1 };
  }
  return failed(`Failed to parse ${name} output: ${output.slice(0, 500)}`, exitCode);
}

function parseResult(line: string): ScriptRunResult | undefined {
  try {
    const value = JSON.parse(line);
    return typeof value?.success === 'boolean' ? value : undefined;
  } catch {
    return undefined;
  }
}

interface Ended {
  /** Null when the time limit ended it. */
  exitCode: number | null;
  output: string;
  errors: string;
  isTooLong: boolean;
  warning: string | undefined;
}

function runInterpreter(interpreter: string, run: ScriptRun): Promise<Ended> {
  const child = spawn(interpreter, [run.language === 'javascript' ? '-e' : '-c', run.wrapper], {
    cwd: run.folder,
    env: run.language === 'javascript' ? { ...process.env, PATH: augmentedPath() } : process.env,
    // The last is for the script's questions.
    stdio: ['pipe', 'pipe', 'pipe', 'pipe'],
  }) as ChildProcessWithoutNullStreams;
  const questions = child.stdio[3] as Duplex;
  const describeEmpty = answerScript(questions, run.payload.request, run.createReplacer);
  // A script can ignore a gentler signal.
  const limit = setTimeout(() => child.kill('SIGKILL'), run.timeoutMs ?? SCRIPT_TIMEOUT_MS);
  // The wrapper writes a space as the script begins. Until then, its interpreter may have taken seconds to start.
  questions.once('data', () => limit.refresh());
  // A child that ends before it has read everything shows in its exit code.
  child.stdin.on('error', () => {});
  child.stdin.end(
    JSON.stringify(run.payload, (_, value) => (typeof value === 'bigint' ? `${value}` : value)),
  );
  endWithApplication(child);
  const output: Buffer[] = [];
  const errors: Buffer[] = [];
  let left = MOST_OUTPUT_MB * 1024 * 1024;
  const keepIn = (pieces: Buffer[]) => (piece: Buffer) => {
    left -= piece.length;
    if (left >= 0) pieces.push(piece);
    else child.kill('SIGKILL');
  };
  child.stdout.on('data', keepIn(output));
  child.stderr.on('data', keepIn(errors));
  // What the script leaves running may hold its output open for as long as it likes.
  const letGo = () => {
    child.stdout.destroy();
    child.stderr.destroy();
    questions.destroy();
  };
  child.on('exit', () => {
    clearTimeout(limit);
    setTimeout(() => setImmediate(letGo), 200).unref();
  });
  return new Promise<Ended>((resolve, reject) => {
    child.on('error', reject);
    child.on('close', (exitCode) =>
      resolve({
        exitCode,
        output: `${Buffer.concat(output)}`,
        errors: `${Buffer.concat(errors)}`,
        isTooLong: left < 0,
        warning: describeEmpty(),
      }),
    );
  });
}
