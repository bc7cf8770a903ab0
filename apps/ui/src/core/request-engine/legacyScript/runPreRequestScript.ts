// For plugins that build their requests with `getRequest`. Ours never do: `pelmor-scripts` would run the script again.
import type { RunPreRequestScript } from '@pelmor/engine';
import { type ScriptEnvironment, type ScriptOutcome, scriptFailure } from './scriptEnvironment';

const SCRIPT_TIMEOUT_MS = 10_000;

/** Each script has a worker of its own, which ends with it. */
async function runPreRequestScript(script: string, environment: ScriptEnvironment): Promise<ScriptOutcome> {
  if (!script.trim()) return { left: '', right: environment };
  const worker = new Worker(new URL('./legacyScript.worker.ts', import.meta.url), { type: 'module' });
  let timer: ReturnType<typeof setTimeout>;
  return new Promise<ScriptOutcome>((resolve) => {
    const fail = (reason: string) => resolve(scriptFailure(reason));
    timer = setTimeout(() => fail('The script took too long and was ended.'), SCRIPT_TIMEOUT_MS);
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = ({ message }) => fail(message ?? 'The script could not be started.');
    worker.postMessage([script, environment]);
  }).finally(() => {
    clearTimeout(timer);
    worker.terminate();
  });
}

export const runScriptOverVariables: RunPreRequestScript = async (script, variables) => {
  const selected = Object.entries(variables).map(([key, value]) => ({ key, value, secret: false }));
  const result = await runPreRequestScript(script, { global: [], selected });
  return {
    result,
    variables: Object.fromEntries((result.right.selected ?? []).map(({ key, value }) => [key, value])),
  };
};
