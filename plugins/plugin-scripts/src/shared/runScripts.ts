import {
  findNodes,
  type PelmBlock,
  type ReportEntry,
  type RequestState,
  type ResponseState,
  readableBody,
  textAttribute,
} from '@pelmor/sdk';
import { nodeHostWrapper } from './nodeHostWrapper';
import { pythonWrapper } from './pythonWrapper';

export type Language = 'javascript' | 'python';

export interface ScriptResult {
  success: boolean;
  logs: unknown[];
  error?: string;
  cancelled?: boolean;
  exitCode?: number;
  modifiedVariables?: Record<string, unknown>;
  tests?: { name: string; passed: boolean; error?: string }[];
  /** Why a server may refuse the request. */
  warning?: string | undefined;
}

/** What the place that runs the scripts offers: an interpreter, and the variables they read and change. */
export interface ScriptHost {
  /** Asked only when a script runs: filling all of it would slow down every request. */
  readEnvironment(): Record<string, unknown> | undefined;
  execute(language: Language, wrapper: string, payload: Record<string, unknown>): Promise<ScriptResult>;
  saveVariables(changed: Record<string, unknown>): void | Promise<void>;
}

interface Script {
  language: Language;
  text: string;
}

/** Runs the section's pre-request script; its outcome decides whether the request is sent. */
export async function runPreRequestScript(
  section: PelmBlock,
  request: RequestState,
  metadata: Record<string, unknown>,
  host: ScriptHost,
): Promise<void> {
  const blocks = findNodes(section, 'pre_request_block');
  const own = blocks.filter((block) => !textAttribute(block, 'importedFrom'));
  for (const script of readScripts([...own, ...blocks].slice(0, 1))) {
    const result = await run(script, { request }, host);
    addEntries(metadata, result, script);
    if (result.modifiedVariables)
      request.metadata = { ...request.metadata, scriptVariables: result.modifiedVariables };
    if (result.success) continue;
    metadata.scriptCancelled = result.cancelled === true;
    metadata.preScriptError = result.error || (result.cancelled ? '' : 'The script failed.');
  }
}

/** Runs the section's post-request scripts; a failure becomes the response's error. */
export async function runPostRequestScripts(
  section: PelmBlock,
  request: RequestState,
  response: ResponseState,
  metadata: Record<string, unknown>,
  host: ScriptHost,
): Promise<void> {
  for (const script of readScripts(findNodes(section, 'post_request_block'))) {
    const result = await run(script, { request, response: readableResponse(response) }, host);
    addEntries(metadata, result, script);
    if (!result.success)
      response.error ??= `Post-request script error: ${result.error || 'The script failed.'}`;
  }
  const reported = (metadata.reportEntries ?? []) as ReportEntry[];
  const entries = reported.filter(({ type }) => type !== 'warning' || response.status >= 400);
  if (entries.length === 0) return;
  const earlier = response.metadata?.reportEntries;
  response.metadata = {
    ...response.metadata,
    reportEntries: [...(Array.isArray(earlier) ? earlier : []), ...entries],
  };
}

function readableResponse(response: ResponseState) {
  const { status, statusText, headers, body, contentType, url, timing, bytesContent } = response;
  return {
    status,
    statusText,
    headers,
    body: readableBody(body, contentType),
    url,
    time: timing.duration,
    size: bytesContent,
  };
}

/** Blocks of one language are one script, so that a later one sees what an earlier one defined. */
function readScripts(blocks: PelmBlock[]): Script[] {
  return (['javascript', 'python'] as const)
    .map((language) => ({
      language,
      text: blocks
        .filter((block) => (textAttribute(block, 'language') === 'python') === (language === 'python'))
        .map((block) => textAttribute(block, 'body'))
        .join('\n'),
    }))
    .filter(({ text }) => text.trim() !== '');
}

/** Counted from the script's first line, however long its interpreter takes to start. */
export const timeLimit = { ms: 10_000 };

const stillRan = (advice: string) => `The script still ran after ten seconds, and was ended. ${advice}`;
const endedLate = {
  javascript: stillRan(
    'Open timers, connections and unread answers keep a script running: close or read them, or call process.exit().',
  ),
  python: stillRan(
    'Threads and waiting calls keep a script running: let them end, or make the threads daemon threads.',
  ),
};

async function run(
  { language, text }: Script,
  seen: { request: RequestState; response?: object },
  host: ScriptHost,
): Promise<ScriptResult> {
  const environment = host.readEnvironment();
  const wrapper = language === 'python' ? pythonWrapper : nodeHostWrapper;
  const result = await host.execute(language, wrapper, {
    script: text,
    ...seen,
    // The window's requests always have both, and a script must find the same in a run.
    request: { ...seen.request, body: seen.request.body ?? '', bodyParams: seen.request.bodyParams ?? [] },
    environment,
    timeLimit: { ...timeLimit, message: endedLate[language] },
  });
  // Other programs may have printed before it was ended from outside.
  if (result.exitCode === -1 && /code null$|^Failed to parse/.test(result.error ?? ''))
    result.error = endedLate[language];
  if (result.success && result.exitCode) {
    result.success = false;
    // Test runners print the reason, and the command line shows no logs.
    // unittest shortens long values to "secr[9 chars]word", in which no mask finds the secret.
    const said = result.logs.map(String).filter((line) => !line.includes(' chars]'));
    result.error = [`The script ended with exit code ${result.exitCode}.`, ...said.slice(-100)].join('\n');
  }
  const changed = result.modifiedVariables ?? {};
  if (Object.keys(changed).length > 0) await host.saveVariables(changed);
  return result;
}

/** Each entry is drawn apart: thousands of them would hold up the window. */
const MOST_LOG_ENTRIES = 500;

function addEntries(
  metadata: Record<string, unknown>,
  { logs, tests = [], warning }: ScriptResult,
  { text }: Script,
): void {
  const lines = logs.slice(0, MOST_LOG_ENTRIES).map(String);
  if (logs.length > MOST_LOG_ENTRIES) lines.push(logs.slice(MOST_LOG_ENTRIES).join('\n'));
  const entries: ReportEntry[] = [
    ...(warning ? [{ type: 'warning' as const, message: warning }] : []),
    ...lines.map((message) => ({ type: 'log' as const, message })),
    ...tests.map(({ name, passed, error }) => ({
      type: 'assertion' as const,
      passed,
      // One that is made of an answer may quote its secrets.
      ...(text.includes(name) && { name }),
      message: error ? `${name}: ${error}` : name,
    })),
  ];
  metadata.reportEntries = [...((metadata.reportEntries as ReportEntry[]) ?? []), ...entries];
}
