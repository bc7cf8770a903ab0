import {
  mapTexts,
  type PipelineHookContexts,
  readLiteral,
  replaceReferences,
  type SectionDocument,
} from '@pelmor/sdk';
import {
  type Language,
  runPostRequestScripts,
  runPreRequestScript,
  type ScriptHost,
  type ScriptResult,
} from './runScripts';

/** Starts an interpreter in the section's project. */
export type Execute = (
  language: Language,
  wrapper: string,
  payload: { variables: Record<string, unknown> },
  section: SectionDocument,
) => Promise<ScriptResult>;

interface Pipeline {
  registerHook(stage: 'pre-send', hook: (context: PipelineHookContexts['pre-send']) => unknown): unknown;
  registerHook(
    stage: 'post-processing',
    hook: (context: PipelineHookContexts['post-processing']) => unknown,
  ): unknown;
}

/** Runs the scripts around every request; window and command line differ only in `execute`. */
export function registerScriptHooks(pipeline: Pipeline, execute: Execute): void {
  pipeline.registerHook('pre-send', ({ editor, requestState, metadata }) =>
    runPreRequestScript(editor.getJSON(), requestState, metadata, scriptHost(editor, execute)),
  );
  pipeline.registerHook('post-processing', ({ editor, requestState, responseState, metadata }) => {
    const run = () =>
      runPostRequestScripts(
        editor.getJSON(),
        requestState,
        responseState,
        metadata,
        scriptHost(editor, execute),
      );
    return responseState.onceConnected ? responseState.onceConnected(run) : run();
  });
}

/** Variables that a script sets go into those of the run, which its later requests see and a window stores. */
function scriptHost(section: SectionDocument, execute: Execute): ScriptHost {
  const { __cliEnv, __cliVars = {} } = section;
  const sources = { environment: __cliEnv, runtimeVariables: __cliVars };
  return {
    // A variable may be made of others.
    readEnvironment: () => mapTexts(__cliEnv, (text) => readLiteral(replaceReferences(text, sources))),
    execute: (language, wrapper, payload) =>
      execute(language, wrapper, { variables: __cliVars, ...payload }, section)
        // A hook that throws is only logged: the request would go out as if it had no script.
        .catch((failure: Error) => ({ success: false, logs: [], error: failure.message })),
    saveVariables: (changed) => {
      Object.assign(__cliVars, changed);
    },
  };
}
