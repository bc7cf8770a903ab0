import { findAllSecrets, maskerOf } from '@pelmor/engine';
import type { CliVariables } from './createCliRuntimeContext';

/**
 * The values of all secret variables that plugins and scripts could read so far. They do so without naming them in a
 * block, and may put any of them into a request or an error.
 */
const secrets = new Set<string>();
const noted = new WeakSet<object>();
let masker: ReturnType<typeof maskerOf> | undefined;

export function noteVariables({ env, runtimeVars, privateNames }: CliVariables): void {
  const variables = { env: noted.has(env) ? {} : env, runtimeVars, privateNames };
  noted.add(env);
  const before = secrets.size;
  for (const secret of findAllSecrets(variables)) {
    // The shell's folder is no password.
    if (secret !== process.env.PWD) secrets.add(secret);
  }
  if (secrets.size > before) masker = undefined;
}

export function knownSecrets(): ReadonlySet<string> {
  noteVariables({ env: process.env as Record<string, string>, runtimeVars: {} });
  return secrets;
}

export function hideSecrets(text: string): string {
  masker ??= maskerOf([], [...knownSecrets()]);
  return masker.message(text);
}
