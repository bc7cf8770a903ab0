import { type RunnerPluginFactory, replaceReferences, toSharedState } from '@pelmor/sdk';
import { checkAssertions } from '../shared/checkAssertions';
import { readSharedBlocks } from '../shared/readSharedBlocks';
import { useTokenAtHand } from './useTokenAtHand';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    context.onBuildRequest((request, blocks) => ({
      ...request,
      ...toSharedState(readSharedBlocks({ type: 'doc', content: blocks })),
    }));
    context.pipeline.registerHook('request-compilation', useTokenAtHand);
    context.pipeline.registerHook('post-processing', ({ editor, responseState }) => {
      const entries = checkAssertions(editor.getJSON(), responseState, (text) =>
        replaceReferences(text, { environment: editor.__cliEnv, runtimeVariables: editor.__cliVars }),
      );
      if (entries.length === 0) return;
      responseState.metadata ??= {};
      // A document that asks for a 404 is content with one.
      responseState.metadata.isStatusExpected = entries.some(
        ({ passed, message }) => passed && /^status (?!exists)/i.test(message),
      );
      const earlier = responseState.metadata.reportEntries;
      responseState.metadata.reportEntries = [...(Array.isArray(earlier) ? earlier : []), ...entries];
    });
  },
});

export default createPlugin;
