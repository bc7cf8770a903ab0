import type { RequestState, RunnerPluginFactory, SectionDocument } from '@pelmor/sdk';
import { mapTexts, referenceNames, replaceReferences, someText } from '@pelmor/sdk';
import { fillFakerReferences } from '../shared/fillFakerReferences';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    context.pipeline.registerHook('pre-send', async ({ editor, requestState, cancel }) => {
      if (!someText(requestState, (text) => text.includes('{{'))) return;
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
  const { metadata, ...texts } = request;
  const sources = { environment: __cliEnv, scriptVariables: metadata?.scriptVariables };
  const environment: Record<string, string> = {};
  someText(texts, (text) => {
    for (const name of referenceNames(text)) {
      const value = Object.hasOwn(__cliEnv, name) ? replaceReferences(`{{${name}}}`, sources) : '';
      if (value.includes('$faker.')) environment[name] = value;
    }
    return false;
  });
  if (Object.keys(environment).length === 0) return;
  Object.assign(
    request,
    mapTexts(texts, (text) => replaceReferences(text, { environment })),
  );
}

export default createPlugin;
