import type { PelmBlock } from '@pelmor/contract';
import { isSecretName } from '../credentialHeaders';
import { someText } from '../request/mapTexts';
import { readLiteral } from '../variables/literalText';
import { referenceNames, replaceReferences } from '../variables/replaceReferences';
import { canBeFound } from './maskerOf';

interface Variables {
  env: Record<string, string>;
  runtimeVars: Record<string, unknown>;
  /** Variables that the user keeps private, whatever their names say. */
  privateNames?: readonly string[];
}

/** People keep `http://localhost:3000` in the private file, and a report without it can't be read. */
const origin = /^[a-z][a-z0-9+.-]*:\/\/[^/?#@]+(?=[/?#]|$)/i;

/** How scripts read variables. */
const readByScript = /\benv\.get\(\s*(["'`])(.+?)\1/g;

export interface FoundSecrets {
  secrets: string[];
  /**
   * Adds the values that the variables have now. Gives the names of those whose values are too short to be found in a
   * text, and can only be masked where the reference stands.
   */
  collect(scriptVariables?: Record<string, unknown>): string[];
}

/** The values that a section takes from private variables, and from those whose names say that they are secret: `{{API_KEY}}`. */
export const findSecrets = (blocks: PelmBlock[], variables: Variables): FoundSecrets =>
  secretsAmong(usedNames(blocks, variables.env), variables);

/** The private file holds users' names and hosts, too: a report without every "admin" or "localhost" can't be read. */
const ordinary = /^([a-z]+([ ._-][a-z]+)*|\d+(\.\d+){3})$/i;

/** The values of all secret variables: plugins and scripts reach them without a name in a block. */
export function findAllSecrets({ env, runtimeVars, privateNames = [] }: Variables): string[] {
  const captured = Object.keys(runtimeVars).map((name) => `process.${name}`);
  return secretsAmong([...Object.keys(env), ...captured], {
    env,
    runtimeVars,
    privateNames: privateNames.filter((name) => !ordinary.test(env[name] ?? '')),
  }).secrets;
}

function secretsAmong(
  candidates: string[],
  { env, runtimeVars, privateNames = [] }: Variables,
): FoundSecrets {
  const names = candidates.filter((name) => isSecretName(name) || privateNames.includes(name));
  const secrets: string[] = [];
  const collect: FoundSecrets['collect'] = (scriptVariables) => {
    const sources = { environment: env, runtimeVariables: runtimeVars, scriptVariables };
    const short: string[] = [];
    for (const name of names) {
      const reference = `{{${name}}}`;
      const value = readLiteral(replaceReferences(reference, sources));
      if (value === reference) continue;
      if (value !== '' && !canBeFound(value)) short.push(name);
      const secret = isSecretName(name) ? value : value.replace(origin, '');
      if (!secrets.includes(secret)) secrets.push(secret);
    }
    return short;
  };
  collect();
  return { secrets, collect };
}

function usedNames(blocks: PelmBlock[], env: Variables['env']): string[] {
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
  return [...names];
}
