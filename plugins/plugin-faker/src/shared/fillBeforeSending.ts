import {
  hasJsonBody,
  mapTexts,
  messageOf,
  type PipelineHookContexts,
  type RequestState,
  referenceNames,
  replaceReferences,
  type SectionDocument,
  someText,
} from '@pelmor/sdk';
import { fillFakerReferences } from './fillFakerReferences';

/** The plugin's hook, in the window and in a run. An unknown name stops the request. */
export async function fillBeforeSending({
  editor,
  requestState,
  cancel,
}: PipelineHookContexts['pre-send']): Promise<void> {
  if (!someText(requestState, (text) => text.includes('{{'))) return;
  try {
    fillVariablesWithFaker(requestState, editor);
    await fillFakerReferences(requestState);
  } catch (error) {
    cancel(messageOf(error));
  }
}

/** Variables may ask for made-up values, too. The sender would fill them after this hook, which is too late. */
function fillVariablesWithFaker(request: RequestState, { __cliEnv = {} }: SectionDocument): void {
  const { metadata, body, ...texts } = request;
  const sources = { environment: __cliEnv, scriptVariables: metadata?.scriptVariables };
  const environment: Record<string, string> = {};
  someText([texts, body], (text) => {
    for (const name of referenceNames(text)) {
      const value = Object.hasOwn(__cliEnv, name) ? replaceReferences(`{{${name}}}`, sources) : '';
      if (value.includes('$faker.')) environment[name] = value;
    }
    return false;
  });
  if (Object.keys(environment).length === 0) return;
  const fill = (text: string) => replaceReferences(text, { environment });
  const fillBody = (text: string) => replaceReferences(text, { environment }, hasJsonBody(request));
  Object.assign(request, mapTexts(texts, fill), { body: mapTexts(body, fillBody) });
}
