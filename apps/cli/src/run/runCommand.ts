import { constants } from 'node:os';
import { messageOf } from '@pelmor/contract';
import { maskerOf } from '@pelmor/engine';
import { envFilesOutside, loadEnvFile } from '@pelmor/engine/node';
import { collectDocuments } from '../document/collectPelmFiles';
import { knownSecrets } from '../document/knownSecrets';
import { maskCredentialHeaders, sentCredentials } from '../document/maskCredentialHeaders';
import type { RunResult } from '../document/RunResult';
import { runnerPrimitives, runPelmFile } from '../document/runPelmFile';
import { outlivePlugins, untilIdle } from '../plugins/callPlugin';
import { loadActivePlugins } from '../plugins/loadActivePlugins';
import { describeMissingPlugin } from '../plugins/loadFailures';
import { formatResult, type ReportOptions, readWarnings } from '../report/formatResult';
import { formatSummary } from '../report/formatSummary';
import { plainJson, plainText } from '../report/plainText';
import { reserveStandardOutput, writeTo } from '../report/standardOutput';
import { createPaint, showsColour } from '../report/terminalPaint';
import { onceInterrupted } from './onceInterrupted';

export interface RunOptions extends ReportOptions {
  env?: string;
  environment?: string;
  bail?: boolean;
  json?: boolean;
  scripts?: boolean;
}

/** One section that was run, as `--json` prints it. */
export interface RunJsonRow {
  file: string;
  label?: string;
  success: boolean;
  error?: string;
  /** Captures that found nothing, and why a script's signature may be wrong. */
  warnings?: string[];
  outsideFiles?: string[];
}

interface ReportedResult {
  file: string;
  label?: string;
  result: RunResult;
}

/**
 * The exit code: 0 when every request passed, 1 when one or a plugin failed, 2 when there was nothing to run or a plugin
 * that every request may need wasn't loaded, and what is usual for the signal that ended the run.
 */
export async function runCommand(paths: string[], options: RunOptions): Promise<number> {
  const print = options.json ? reserveStandardOutput() : writeTo(process.stdout);

  const variables = readProcessVariables();
  let privateNames: string[] = [];
  if (options.env !== undefined) {
    try {
      const loaded = await loadEnvFile(options.env, options.environment);
      Object.assign(variables, loaded.variables);
      ({ privateNames } = loaded);
      for (const file of envFilesOutside(options.env))
        process.stderr.write(`  Variables come from outside the project: ${plainText(file)}\n`);
    } catch (error) {
      return refuse(messageOf(error));
    }
  }
  const found = await Promise.all(paths.map(collectDocuments));
  const missing = paths.filter((_, index) => !found[index]);
  const files = found.flatMap((documents) => documents ?? []);
  if (missing.length > 0 || files.length === 0) {
    return refuse(`No .pelm files found at: ${(missing.length > 0 ? missing : paths).join(', ')}`);
  }
  const empty = paths.filter((_, index) => found[index]?.length === 0);
  if (empty.length > 0) process.stderr.write(`  Without .pelm files: ${plainText(empty.join(', '))}\n`);

  const failuresOfPlugins: string[] = [];
  outlivePlugins((sentence) => failuresOfPlugins.push(sentence));
  const skipPlugins = new Set(options.scripts === false ? ['pelmor-scripts'] : []);
  await loadActivePlugins(runnerPrimitives, false, skipPlugins);
  const runtimeVars = {};
  const projectLinks = new Map();
  const signal = listenForInterruption();
  const start = performance.now();
  const reported: ReportedResult[] = [];
  for (const file of files) {
    const { results } = await runPelmFile(file, {
      env: variables,
      privateNames,
      runtimeVars,
      projectLinks,
      bail: options.bail,
      signal,
      keepBodies: options.showRes === true,
      keepConnections: files.length > 1,
      passesOverText: files.length > 1,
    }).catch((error) => ({ results: [{ label: undefined, result: unreadable(error) }] }));
    reported.push(...results.map((outcome) => ({ file, ...outcome })));
    if (signal.aborted || (options.bail && results.some(({ result }) => !result.success))) break;
  }
  const durationMs = performance.now() - start;
  if (!signal.aborted) await untilIdle();
  if (reported.length === 0) return refuse(`No requests found at: ${paths.join(', ')}`);

  const failures = maskFailures(failuresOfPlugins, reported);
  for (const outcome of reported) {
    const { result } = outcome;
    // Nothing shows them, and masking them would take a share of a long run.
    if (result.success && !result.reportEntries && !options.showReq)
      Object.assign(result, { requestHeaders: undefined, requestBody: undefined });
    outcome.result = maskCredentialHeaders(result);
  }
  if (options.json) {
    for (const line of failures) process.stderr.write(`${line}\n`);
    await print(`${plainJson(reported.map(toJsonRow))}\n`);
  } else await print(formatReport(reported, failures, durationMs, options));
  if (signal.aborted) return 128 + constants.signals[(signal.reason as Interruption).signal];
  if (describeMissingPlugin()) return 2;
  return countFailed(reported) + failures.length > 0 ? 1 : 0;
}

/** What plugins have failed in outside of the requests, as lines of the report. */
function maskFailures(sentences: string[], reported: ReportedResult[]): string[] {
  if (sentences.length === 0) return [];
  const sent = reported.flatMap(({ result }) => [...(result.secrets ?? []), ...sentCredentials(result)]);
  const { message } = maskerOf([], [...knownSecrets(), ...sent]);
  return sentences.map((sentence) => `  ✗  ${plainText(message(sentence))}`);
}

const countFailed = (reported: ReportedResult[]) => reported.filter(({ result }) => !result.success).length;

class Interruption extends Error {
  constructor(readonly signal: NodeJS.Signals) {
    super(`The run was interrupted (${signal}) before this request ended.`);
  }
}

/** The report still tells what was done. */
function listenForInterruption(): AbortSignal {
  const run = new AbortController();
  onceInterrupted((signal) => run.abort(new Interruption(signal)));
  return run.signal;
}

function formatReport(
  reported: ReportedResult[],
  failures: string[],
  durationMs: number,
  options: ReportOptions,
): string {
  const paint = createPaint(showsColour(process.stdout));
  const total = reported.length;
  const lines = reported.flatMap(({ file, result }, index) =>
    formatResult(result, { file, number: index + 1, total }, options, paint),
  );
  const others = failures.flatMap((line) => ['', paint.red(line)]);
  const failed = countFailed(reported);
  return [...lines, ...others, ...formatSummary(total - failed, failed, durationMs, paint), ''].join('\n');
}

function toJsonRow({ file, label, result }: ReportedResult): RunJsonRow {
  const status = result.status && [result.status, result.statusText].filter(Boolean).join(' ');
  const error = result.error ?? (!result.success && status ? status : undefined);
  const warnings = readWarnings(result.reportEntries);
  return {
    file,
    ...(label !== undefined && { label }),
    success: result.success,
    ...(error && { error }),
    ...(warnings.length > 0 && { warnings }),
    ...(result.outsideFiles && { outsideFiles: result.outsideFiles }),
  };
}

function unreadable(error: unknown): RunResult {
  return { protocol: 'unknown', url: '', success: false, durationMs: 0, error: messageOf(error) };
}

function readProcessVariables(): Record<string, string> {
  const variables: Record<string, string> = {};
  for (const [name, value] of Object.entries(process.env)) if (value !== undefined) variables[name] = value;
  return variables;
}

function refuse(message: string): number {
  process.stderr.write(`  ✗  ${plainText(message)}\n`);
  return 2;
}
