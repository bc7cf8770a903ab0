import { type RunnerPluginFactory, replaceReferences } from '@pelmor/sdk';
import { registerScriptHooks } from '../shared/registerScriptHooks';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    registerScriptHooks(context.pipeline, async (language, wrapper, payload, section) => {
      const { __cliEnv: environment, __cliVars, __cliProjectRoot: folder } = section;
      const { executeScript } = await import('@pelmor/sdk/node');
      return executeScript({
        language,
        wrapper,
        payload,
        folder,
        createReplacer: (scriptVariables) => {
          const sources = {
            environment,
            runtimeVariables: { ...__cliVars, ...scriptVariables },
            scriptVariables,
          };
          return (text, isJson) => replaceReferences(text, sources, isJson);
        },
      });
    });
  },
});

export default createPlugin;
