import {
  mapTexts,
  type RunnerPluginFactory,
  readLiteral,
  replaceReferences,
  type SectionDocument,
} from '@pelmor/sdk';
import { runPostRequestScripts, runPreRequestScript, type ScriptHost } from '../shared/runScripts';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    context.pipeline.registerHook('pre-send', ({ editor, requestState, metadata }) =>
      runPreRequestScript(editor.getJSON(), requestState, metadata, scriptHost(editor)),
    );
    context.pipeline.registerHook('post-processing', ({ editor, requestState, responseState, metadata }) =>
      runPostRequestScripts(editor.getJSON(), requestState, responseState, metadata, scriptHost(editor)),
    );
  },
});

/** Variables that a script sets are seen by every later request of the run. */
function scriptHost({ __cliEnv, __cliVars = {}, __cliProjectRoot }: SectionDocument): ScriptHost {
  const sources = { environment: __cliEnv, runtimeVariables: __cliVars };
  return {
    // A variable may be made of others.
    readEnvironment: () => mapTexts(__cliEnv, (text) => readLiteral(replaceReferences(text, sources))),
    variables: __cliVars,
    execute: async (language, wrapper, payload) =>
      (await import('@pelmor/sdk/node')).executeScript({
        language,
        wrapper,
        payload: { variables: __cliVars, ...payload },
        folder: __cliProjectRoot,
      }),
    saveVariables: (changed) => {
      Object.assign(__cliVars, changed);
    },
  };
}

export default createPlugin;
