import type { PelmBlock } from '@pelmor/contract';
import { isSecretName } from '../credentialHeaders';
import { someText } from '../request/mapTexts';
import { readLiteral } from '../variables/literalText';
import { referenceNames, replaceReferences } from '../variables/replaceReferences';
import { canBeFound } from './finderOf';
import { isReadable, isSurelySecret, longestSecret } from './secretFields';

interface Variables {
  env: Record<string, string>;
  runtimeVars: Record<string, unknown>;
  /** Variables that the user keeps private, whatever their names say. */
  privateNames?: readonly string[];
}

/** People keep their servers in the private file. What follows the host may be secret. */
const origin = /^[a-z][a-z\d+.-]*:\/\/[^/?#@]+(?=[/?#]|$)/i;

/** How scripts read variables. */
const readByScript = /\benv\.get\(\s*(["'`])(.+?)\1/g;

export interface FoundSecrets {
  secrets: string[];
  /** Adds the values that the variables have now. */
  collect(scriptVariables?: Record<string, unknown>): void;
}

/** The values that a section takes from private variables, and from those whose names say that they are secret: `{{API_KEY}}`. */
export const findSecrets = (blocks: PelmBlock[], variables: Variables): FoundSecrets =>
  secretsAmong(usedNames(blocks, variables.env), variables);

/** The values of all secret variables: plugins and scripts reach them without a name in a block. */
export function findAllSecrets(variables: Variables): string[] {
  const { env, runtimeVars } = variables;
  const captured = Object.keys(runtimeVars).map((name) => `process.${name}`);
  return secretsAmong([...Object.keys(env), ...captured], variables).secrets;
}

function secretsAmong(
  candidates: string[],
  { env, runtimeVars, privateNames = [] }: Variables,
): FoundSecrets {
  const names = candidates.filter((name) => isSecretName(name) || privateNames.includes(name));
  const secrets: string[] = [];
  const collect: FoundSecrets['collect'] = (scriptVariables) => {
    const sources = { environment: env, runtimeVariables: runtimeVars, scriptVariables };
    for (const name of names) {
      const reference = `{{${name}}}`;
      const value = readLiteral(replaceReferences(reference, sources));
      const isFile = value.length > longestSecret && value.includes('\n');
      if (value === reference || ((isFile || isReadable(value)) && !isSurelySecret(name))) continue;
      const secret = isSecretName(name) ? value : value.replace(origin, '');
      if (canBeFound(secret) && !secrets.includes(secret)) secrets.push(secret);
    }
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
