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
    ({ editor, requestState, metadata }) => {
      const found = findSecrets(editor.getJSON().content, {
        env: editor.__cliEnv ?? {},
        runtimeVars: editor.__cliVars ?? {},
      });
      found.collect(requestState.metadata?.scriptVariables);
      secrets.set(requestState, found.secrets);
      // All that comes back of a request that its script has stopped.
      if (Array.isArray(metadata.reportEntries)) secrets.set(metadata.reportEntries, found.secrets);
      // While the server works.
      setTimeout(LateTextView.preload);
    },
    LATE,
  );
  context.pipeline.registerHook('post-processing', ({ editor, requestState, responseState }) => {
    if (responseState.requestMeta) secrets.set(responseState.requestMeta, secrets.get(requestState) ?? []);
    const check = () =>
      reportAssertions(editor.getJSON(), responseState, testPattern, (text) =>
        replaceReferences(text, runnerSources(editor, requestState)),
      );
    return responseState.onceConnected ? responseState.onceConnected(check) : check();
  });

  context.exposeHelpers({
    showStream(response, options) {
      const { requestMeta: sent } = response;
      return showStream(response, options, maskerOf(sent?.credentialNames, sent && secrets.get(sent)));
    },
  } satisfies StreamHelpers);

  for (const node of responseNodes) context.registerPelmorExtension(node);
  context.onProcessResponse(async (response) => {
    if (await settleEarlierConnection(response)) return;
    // A stream is shown by the plugin of its protocol.
    if (response.wsId || response.grpcId || response.subscriptionId) return;
    const scriptEntries = response.statusCode === 0 && response.metadata?.reportEntries;
    if (Array.isArray(scriptEntries)) {
      const hidden = secrets.get(scriptEntries);
      // The window's notice says it, too.
      response.error = maskerOf([], hidden).text(response.error ?? '');
      return context.openPelmorTab('Response', buildStoppedDocument(response, hidden));
    }
    if (response.statusCode === 0)
      return context.response.setError(await context.response.getCurrentTabId(), describeFailure(response));
    await LateTextView.preload();
    await context.openPelmorTab(
      'Response',
      buildResponseDocument(response, secrets.get(response.requestMeta ?? {})),
    );
  });
}
