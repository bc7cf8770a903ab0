/*
 * Ties the blocks to the stages of a run: they become fields of the request when it is built, a
 * token given from outside is put in at compilation, and the assertions are checked after the
 * response.
 */
import type { RunnerPluginFactory } from '@pelmor/sdk';
import { replaceReferences, runnerSources, toSharedState } from '@pelmor/sdk';
import { readSharedBlocks } from '../shared/readSharedBlocks';
import { reportAssertions } from '../shared/reportAssertions';
import { testPattern } from './testPattern';
import { useTokenAtHand } from './useTokenAtHand';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    // Fields read from the blocks replace those of the same name on the request.
    context.onBuildRequest((request, blocks) =>
      Object.assign(request, toSharedState(readSharedBlocks({ type: 'doc', content: blocks }))),
    );
    context.pipeline.registerHook('request-compilation', useTokenAtHand);
    context.pipeline.registerHook('post-processing', ({ editor, requestState, responseState }) =>
      reportAssertions(editor.getJSON(), responseState, testPattern, (text) =>
        replaceReferences(text, runnerSources(editor, requestState)),
      ),
    );
  },
});

export default createPlugin;
