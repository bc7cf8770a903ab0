import { valueToText } from '../capture/valueToText';
import { isSecretName } from '../credentialHeaders';
import { readLiteral } from '../variables/literalText';
import { replaceReferences } from '../variables/replaceReferences';
import { canBeFound } from './maskerOf';
import { isReadable, isSurelySecret, secretsIn } from './secretFields';

interface Variables {
  env: Record<string, string>;
  runtimeVars: Record<string, unknown>;
  scriptVariables?: Record<string, unknown>;
  /** Variables that the user keeps private, whatever their names say. */
  privateNames?: readonly string[];
}

/** People keep their servers in the private file. What follows the host may be secret. */
const origin = /^[a-z][a-z\d+.-]*:\/\/[^/?#@]+(?=[/?#]|$)/i;

/**
 * The values of all variables that are private, or whose names say that they are secret. Plugins and scripts reach them without
 * a name in a block.
 */
export function findSecrets({ env, runtimeVars, scriptVariables, privateNames = [] }: Variables): string[] {
  const sources = { environment: env, runtimeVariables: runtimeVars, scriptVariables };
  const captured = Object.keys(runtimeVars).map((name) => `process.${name}`);
  const secrets = Object.keys({ ...env, ...scriptVariables })
    .concat(captured)
    .filter((name) => isSecretName(name) || privateNames.includes(name))
    .flatMap((name) => {
      const reference = `{{${name}}}`;
      const value = readLiteral(replaceReferences(reference, sources));
      if (value === reference || (isReadable(value) && !isSurelySecret(name))) return [];
      return isSecretName(name) ? value : value.replace(origin, '');
    });
  // A capture may be a whole answer, and that of a login is short.
  const answers = Object.values(runtimeVars).filter((value) => value instanceof Object);
  return [...new Set([...secrets, ...secretsIn(valueToText(answers).slice(0, 100_000))])].filter(canBeFound);
}
