import { AsyncLocalStorage } from 'node:async_hooks';
import { resolve } from 'node:path';
import type { BlockSection } from '@pelmor/contract';
import { eachSection, mergeInheritedBlocks, readBlocks } from '@pelmor/document';
import { readTextSync } from '@pelmor/engine/node';
import { applyBlockSchemaDefaults } from '../plugins/blockSchemas';
import { loadedPlugins } from '../plugins/loadActivePlugins';
import { collectPelmFiles } from './collectPelmFiles';
import { findLostChecks, type ProjectLinks } from './findLostChecks';
import { findProjectRoot, inheritanceRoot } from './findProjectRoot';
import { followLinks } from './followLinks';
import { getRequestPreview } from './getRequestPreview';
import { noteVariables } from './knownSecrets';
import type { RunResult } from './RunResult';
import { readInheritedDocuments } from './readInheritedDocuments';
import { runSection } from './runSection';
import { separateRequests } from './separateRequests';

export interface RunFileOptions {
  /** Variables by name, for `{{name}}`. */
  env?: Record<string, string>;
  /** Variables of `env` that reports mask, whatever their names say. */
  privateNames?: readonly string[];
  /** Captured values; pass the same object again to let later documents use them. */
  runtimeVars?: Record<string, unknown>;
  /** Runs only the sections with this label, unless the document has a single one. */
  sectionLabel?: string;
  /** That of `findProjectRoot`, when absent. */
  projectRoot?: string;
  /** Stops after the first request that failed. */
  bail?: boolean;
  /** Ends the run with the request that is under way. */
  signal?: AbortSignal;
  /** The process outlives the run, so the signal must also close the request's connection. */
  closesOnAbort?: boolean;
  /** Other documents follow, whose requests may use the same connections. */
  keepConnections?: boolean;
  /** Pass the same object for all documents of a run. */
  projectLinks?: ProjectLinks;
  /** A document of text alone is passed over instead of failing. */
  passesOverText?: boolean;
  /** False drops the bodies and headers of responses once values were captured from them. */
  keepBodies?: boolean;
}

export interface SectionOutcome {
  label?: string;
  result: RunResult;
}

export interface RunFileOutcome {
  results: SectionOutcome[];
  activePlugins: string[];
}

const runByHooks = new AsyncLocalStorage<string[]>();

/** What runner plugins get to run documents of their own. */
export const runnerPrimitives = {
  collectPelmFiles,
  getRequestPreview,
  async runPelmFile(path: string, options?: RunFileOptions): Promise<RunFileOutcome> {
    const running = runByHooks.getStore() ?? [];
    const whole = resolve(path);
    // The hook runs for the document's own requests too, and would run it for ever.
    if (running.includes(whole)) throw new Error(`${path} is being run by this hook already.`);
    return runByHooks.run([...running, whole], () => runPelmFile(path, options));
  },
};

/** Sends the requests of one document in order. Throws only when the document can't be read. */
export async function runPelmFile(path: string, options: RunFileOptions = {}): Promise<RunFileOutcome> {
  const { env = {}, runtimeVars = {}, privateNames, sectionLabel } = options;
  const { projectRoot = findProjectRoot(path) } = options;
  const activePlugins = loadedPlugins();
  const failed = (error: string): RunFileOutcome => ({
    results: [{ result: { protocol: 'unknown', url: '', success: false, durationMs: 0, error } }],
    activePlugins,
  });

  const text = readTextSync(path);
  const written = readBlocks(text);
  const blocks = /linked(?:Block|File)/.test(text)
    ? await followLinks(written, projectRoot ?? process.cwd())
    : written;
  const document = {
    path,
    root: projectRoot ?? process.cwd(),
    readBlocks: () => [...(blocks === written ? readBlocks(text) : blocks)],
    projectLinks: options.projectLinks ?? new Map(),
  };
  let sections: Iterable<BlockSection> = eachSection(blocks);
  if (sectionLabel !== undefined) {
    const all = [...sections];
    const wanted = all.length > 1 ? all.filter((section) => section.label === sectionLabel) : all;
    if (all.length > wanted.length && wanted.length === 0) {
      return failed(`No section labelled "${sectionLabel}" found in ${path}`);
    }
    sections = wanted;
  }

  const inherited = readInheritedDocuments(path, inheritanceRoot(path, projectRoot));
  const variables = { env, privateNames, runtimeVars };
  noteVariables(variables);
  const results: SectionOutcome[] = [];
  const reading = sections[Symbol.iterator]();
  let current = reading.next();
  if (current.done && options.passesOverText) return { results, activePlugins };
  if (current.done) return failed(`No pelm blocks found in ${path}`);
  let following = reading.next();
  while (!current.done) {
    const { label, blocks: own } = current.value;
    const merged = applyBlockSchemaDefaults(mergeInheritedBlocks(own, inherited));
    const keepConnections = options.keepConnections || !following.done;
    const { blocks: sent, unsent } = separateRequests(merged, own.length);
    const running = runSection(
      sent,
      {
        ...variables,
        projectRoot,
        keepConnections,
        signal: options.signal,
        closesOnAbort: options.closesOnAbort,
      },
      options.keepBodies,
    );
    // While the server works there is time to read on.
    const ahead = new Promise<typeof following>((resolve) => setImmediate(() => resolve(reading.next())));
    const first = (await running) ?? findLostChecks(current.value, document);
    // A later section may capture other values in the place of those that this result tells.
    if (first?.error || first?.reportEntries || following.done) noteVariables(variables);
    const outcomes = first ? [first, ...unsent] : unsent;
    for (const result of outcomes) results.push(label === undefined ? { result } : { label, result });
    if (options.signal?.aborted || (options.bail && outcomes.some(({ success }) => !success))) break;
    current = following;
    following = await ahead;
  }
  return { results, activePlugins };
}
