import {
  mapTexts,
  type RequestState,
  type RunnerPluginFactory,
  replaceReferences,
  type SectionDocument,
} from '@pelmor/sdk';
import { fillFakerReferences } from '../shared/fillFakerReferences';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    context.pipeline.registerHook('pre-send', async ({ editor, requestState, cancel }) => {
      try {
        fillVariablesWithFaker(requestState, editor);
        await fillFakerReferences(requestState);
      } catch (error) {
        cancel(error instanceof Error ? error.message : String(error));
      }
    });
  },
});

/** Variables may ask for made-up values, too. A window has filled them by now; a run fills them while it sends. */
function fillVariablesWithFaker(request: RequestState, { __cliEnv = {} }: SectionDocument): void {
  const asksFaker = (value: string) => value.includes('$faker.');
  if (!Object.values(__cliEnv).some(asksFaker)) return;
  const filled = Object.entries(
    mapTexts(__cliEnv, (text) => replaceReferences(text, { environment: __cliEnv })),
  );
  const environment = Object.fromEntries(filled.filter(([, value]) => asksFaker(value)));
  Object.assign(
    request,
    mapTexts(request, (text) => replaceReferences(text, { environment })),
  );
}

export default createPlugin;
