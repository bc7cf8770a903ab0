import type { PelmBlock } from '@pelmor/contract';
import { isSecretName } from '../credentialHeaders';
import { someText } from '../request/mapTexts';
import { readLiteral } from '../variables/literalText';
import { referenceNames, replaceReferences } from '../variables/replaceReferences';
import { canBeFound } from './maskerOf';
import { isReadable, isSurelySecret } from './secretFields';

interface Variables {
  env: Record<string, string>;
  runtimeVars: Record<string, unknown>;
  /** Variables that the user keeps private, whatever their names say. */
  privateNames?: readonly string[];
}

/**
 * People keep `http://localhost:3000/api/v1` or `localhost:3000` in the private file, and a report without them can't be
 * read. What follows may be secret.
 */
const address =
  /^([a-z][a-z\d+.-]*:\/\/[^/?#@]+|(https?|wss?|localhost|\d+(\.\d+){3}|\[::1\])(:\d+)?|[a-z\d.-]+[.:][a-z\d]+(?=\/))(\/(api|rest|graphql|v\d+))*(?=[/?#]|$)/i;

const hostOrPort = /^([a-z\d-]+(\.[a-z\d-]+)*(\.[a-z]{2,}|:\d{2,5})|\d{5})$/;
/** What stands in other texts, too: a report without every "admin" or "eu-west" can't be read. */
const isOrdinary = (value: string) => (isReadable(value) && !/[\d@]/.test(value)) || hostOrPort.test(value);

/** How scripts read variables. */
const readByScript = /\benv\.get\(\s*(["'`])(.+?)\1/g;

export interface FoundSecrets {
  secrets: string[];
  /**
   * Adds the values that the variables have now. Gives the names of those whose values are too short or too ordinary to
   * be looked for in a text, and can only be masked where the reference stands.
   */
  collect(scriptVariables?: Record<string, unknown>): string[];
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
    const notFound: string[] = [];
    for (const name of names) {
      const reference = `{{${name}}}`;
      const value = readLiteral(replaceReferences(reference, sources));
      if (value === reference) continue;
      const secret = isSecretName(name) ? value : value.replace(address, '');
      if (secret === '') continue;
      const isSure = isSurelySecret(name);
      if (canBeFound(value) && (isSure || !isOrdinary(value))) {
        if (!secrets.includes(secret)) secrets.push(secret);
      } else if (isSure || privateNames.includes(name)) notFound.push(name);
    }
    return notFound;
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
