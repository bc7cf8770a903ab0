import { readFileSync } from 'node:fs';
import { mergeInheritedBlocks, parsePelmBlocks, splitSections } from '@pelmor/document';
import {
  applyRuntimeCaptures,
  collectRuntimeVariableRows,
  RequestOrchestrator,
  readableBody,
} from '@pelmor/engine';
import type { PelmBlock, SectionDocument } from '@pelmor/sdk';
import { applyBlockSchemaDefaults, findRequestContainerBlock } from '../plugins/blockSchemas';
import { loadActivePlugins } from '../plugins/loadActivePlugins';
import { buildRunResult } from './buildRunResult';
import { checkBlockPlugins } from './checkBlockPlugins';
import { type CliSendOptions, createCliRuntimeContext } from './createCliRuntimeContext';
import { findProjectRoot } from './findProjectRoot';
import { getRequestPreview } from './getRequestPreview';
import type { RunResult } from './RunResult';
import { readInheritedDocuments } from './readInheritedDocuments';

export interface RunFileOptions {
  /** Variables by name, for `{{name}}`. */
  env?: Record<string, string>;
  /** Captured values; pass the same object again to let later documents use them. */
  runtimeVars?: Record<string, unknown>;
  /** The loaded plugins; without them the plugins are loaded first. */
  activePlugins?: string[];
  verbose?: boolean;
  skipPlugins?: ReadonlySet<string>;
  /** Runs only the sections with this label, unless the document has a single one. */
  sectionLabel?: string;
  /** The nearest folder with a `.pelmor` folder, when absent. */
  projectRoot?: string;
  /** Stops after the first request that failed. */
  bail?: boolean;
  /** Other documents follow, whose requests may use the same connections. */
  keepConnections?: boolean;
  /** False drops response bodies once values were captured from them. */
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

/** Sends the requests of one document in turn. Throws only when the document or the plugins can't be read. */
export async function runPelmFile(path: string, options: RunFileOptions = {}): Promise<RunFileOutcome> {
  const { env = {}, runtimeVars = {}, sectionLabel, projectRoot = findProjectRoot(path) } = options;
  const activePlugins =
    options.activePlugins ?? (await loadActivePlugins(options.verbose, options.skipPlugins));
  const failed = (error: string): RunFileOutcome => ({
    results: [{ result: { protocol: 'unknown', url: '', success: false, durationMs: 0, error } }],
    activePlugins,
  });

  let sections = splitSections(parsePelmBlocks(readFileSync(path, 'utf8')));
  if (sectionLabel !== undefined && sections.length > 1) {
    sections = sections.filter((section) => section.label === sectionLabel);
    if (sections.length === 0) return failed(`No section labelled "${sectionLabel}" found in ${path}`);
  }
  if (sections.length === 0) return failed(`No pelm blocks found in ${path}`);

  const inherited = projectRoot ? readInheritedDocuments(path, projectRoot) : [];
  const keepConnections = options.keepConnections || sections.length > 1;
  const send = { env, runtimeVars, projectRoot, keepConnections };
  const results: SectionOutcome[] = [];
  for (const { label, blocks } of sections) {
    const merged = applyBlockSchemaDefaults(mergeInheritedBlocks(blocks, inherited));
    const result = await runSection(merged, send, options.keepBodies);
    if (!result) continue;
    results.push({ ...(label !== undefined && { label }), result });
    if (options.bail && !result.success) break;
  }
  return { results, activePlugins };
}

/** Nothing when the section holds no request. */
async function runSection(
  blocks: PelmBlock[],
  send: CliSendOptions,
  keepBody?: boolean,
): Promise<RunResult | undefined> {
  const start = performance.now();
  const section: SectionDocument = {
    getJSON: () => ({ type: 'doc', content: blocks }),
    __cliEnv: send.env,
    __cliVars: send.runtimeVars,
    __cliProjectRoot: send.projectRoot,
  };
  try {
    await checkBlockPlugins(blocks);
    if (!holdsRequest(blocks)) return undefined;
    const context = createCliRuntimeContext(send);
    const response = await RequestOrchestrator.getInstance().executeRequest(section, context);
    const result = buildRunResult(response, () => getRequestPreview(blocks), keepBody);
    const rows = collectRuntimeVariableRows(blocks);
    if (rows.length > 0) {
      const seen = { ...result, headers: response.headers, body: readableBody(response.body) };
      applyRuntimeCaptures(rows, result, seen, send.runtimeVars);
    }
    return result;
  } catch (error) {
    const { url, method, headers, body } = getRequestPreview(blocks);
    return {
      protocol: 'rest',
      method,
      url,
      success: false,
      durationMs: performance.now() - start,
      error: error instanceof Error ? error.message : String(error),
      ...(Object.keys(headers).length > 0 && { requestHeaders: headers }),
      ...(body !== undefined && { requestBody: body }),
    };
  }
}

/** Also when the plugin that reads its kind isn't loaded: then the request must fail, not vanish. */
function holdsRequest(blocks: PelmBlock[]): boolean {
  const requestTypes = ['request', 'api', 'gqlquery', 'socket-request'];
  return Boolean(findRequestContainerBlock(blocks)) || blocks.some(({ type }) => requestTypes.includes(type));
}
