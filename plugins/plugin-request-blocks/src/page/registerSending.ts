import { findSecrets, maskerOf, replaceReferences, runnerSources } from '@pelmor/sdk';
import type { PluginContext, StreamHelpers } from '@pelmor/sdk/ui';
import { readSharedBlocks } from '../shared/readSharedBlocks';
import { reportAssertions } from '../shared/reportAssertions';
import { ensureToken } from './oauth2/ensureToken';
import { LateTextView } from './response/body/LateTextView';
import {
  buildResponseDocument,
  buildStoppedDocument,
  describeFailure,
} from './response/buildResponseDocument';
import { responseNodes } from './response/responseNodes';
import { settleEarlierConnection, showStream } from './stream/connections';
import { testPattern } from './testPattern';

/** After the scripts' hooks, which may set secrets. */
const LATE = 1000;

/** Adds the shared blocks to every request, checks its assertions and shows its response. */
export function registerSending(context: PluginContext): void {
  context.onBuildRequest((request, section) => ({ ...request, ...readSharedBlocks(section.getJSON()) }));

  // After the scripts, too: one may set the client's secret.
  context.pipeline.registerHook('pre-send', ensureToken, LATE - 1);

  // Kept beside the response, since other plugins record what is in it.
  const secrets = new WeakMap<object, string[]>();
  context.pipeline.registerHook(
    'pre-send',
    ({ editor, requestState }) => {
      const found = findSecrets(editor.getJSON().content, {
        env: editor.__cliEnv ?? {},
        runtimeVars: editor.__cliVars ?? {},
      });
      found.collect(requestState.metadata?.scriptVariables);
      secrets.set(editor, found.secrets);
      // While the server works.
      setTimeout(LateTextView.preload);
    },
    LATE,
  );
  context.pipeline.registerHook('post-processing', ({ editor, requestState, responseState }) => {
    const check = () =>
      reportAssertions(editor.getJSON(), responseState, testPattern, (text) =>
        replaceReferences(text, runnerSources(editor, requestState)),
      );
    return responseState.onceConnected ? responseState.onceConnected(check) : check();
  });

  context.exposeHelpers({
    showStream(response, options) {
      const mask = maskerOf(response.requestMeta?.credentialNames, secrets.get(response));
      return showStream(response, options, mask);
    },
  } satisfies StreamHelpers);

  for (const node of responseNodes) context.registerPelmorExtension(node);
  context.onProcessResponse(async (response, section) => {
    const hidden = secrets.get(section) ?? [];
    secrets.set(response, hidden);
    if (await settleEarlierConnection(response)) return;
    // A stream is shown by the plugin of its protocol.
    if (response.wsId || response.grpcId || response.subscriptionId) return;
    if (response.statusCode === 0 && response.metadata?.reportEntries) {
      // The window's notice says it, too.
      response.error = maskerOf([], hidden).text(response.error ?? '');
      return context.openPelmorTab('Response', buildStoppedDocument(response, hidden));
    }
    if (response.statusCode === 0) {
      const failure = describeFailure(response, hidden);
      return context.response.setError(await context.response.getCurrentTabId(), failure);
    }
    await LateTextView.preload();
    await context.openPelmorTab('Response', buildResponseDocument(response, hidden));
  });
}
