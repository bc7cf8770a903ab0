import { isCredentialHeader, readLiteral, referenceNames, replaceReferences, someText } from '@pelmor/engine';
import type { PelmBlock } from '@pelmor/sdk';
import type { CliVariables } from './createCliRuntimeContext';

/** Shorter values, such as "true", would be found everywhere in a report. */
const shortestSecret = 5;

/** How scripts read variables. */
const readByScript = /\benv\.get\(\s*(["'`])(.+?)\1/g;

/** The values that a section takes from variables whose names say that they are secret: `{{password}}`, `{{API_KEY}}`. */
export function findSecrets(blocks: PelmBlock[], { env, runtimeVars }: CliVariables): string[] {
  const names = new Set<string>();
  const collect = (text: string) => {
    for (const name of referenceNames(text)) {
      if (names.has(name)) continue;
      names.add(name);
      // A variable may be made of others.
      if (Object.hasOwn(env, name)) collect(env[name] ?? '');
    }
    if (text.includes('env.get('))
      for (const [, , name = ''] of text.matchAll(readByScript)) names.add(name).add(`process.${name}`);
    return false;
  };
  someText(blocks, collect);
  return [...names]
    .filter(isCredentialHeader)
    .map((name) => {
      const reference = `{{${name}}}`;
      const value = replaceReferences(reference, { environment: env, runtimeVariables: runtimeVars });
      return value === reference ? '' : readLiteral(value);
    })
    .filter((value) => value.length >= shortestSecret);
}
