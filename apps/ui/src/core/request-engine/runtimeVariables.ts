import { readLiteral, replaceReferences } from '@pelmor/engine';
import { bridge } from '../bridge';

/** Fills the `{{process.name}}` references of a text from the active environment; unknown names stay as written. */
export async function replaceProcessVariablesInText(text: string): Promise<string> {
  if (typeof text !== 'string' || !text.includes('{{')) return text;
  try {
    return readLiteral(replaceReferences(text, { runtimeVariables: await bridge.variables.readMerged() }));
  } catch (failure) {
    console.error('Error replacing process variables in text:', failure);
    return text;
  }
}
