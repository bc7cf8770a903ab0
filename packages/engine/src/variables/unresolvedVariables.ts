import type { KeyValueRow } from '@pelmor/contract';
import { referenceNames } from './replaceReferences';

/** `isJson`: as in `replaceReferences`. */
export type ReplaceVariables = (text: string, isJson?: boolean) => string | Promise<string>;

export class UnresolvedVariablesError extends Error {
  override readonly name = 'UnresolvedVariablesError';
  readonly unresolved: string[];

  /** `message` is given where the error is rebuilt from a reply, which carries only its text. */
  constructor(unresolved: string[], message = formatUnresolvedVariablesMessage(unresolved)) {
    super(message);
    this.unresolved = unresolved;
  }
}

/** What every message about unresolved variables begins with, so that a reply's error can be told apart. */
export const unresolvedMessagePrefix = 'Cannot send request: unresolved';

/** Names that plugins fill, or that mean something only after the response. */
const pluginName = /^\$(req|res|faker)(\.|$)/;

export function findUnresolvedVariables(text: string): string[] {
  return referenceNames(text)
    .filter((name) => name !== '' && !pluginName.test(name))
    .sort((a, b) => a.localeCompare(b));
}

export type UnresolvedCheck = { ok: true } | { ok: false; unresolved: string[]; message: string };

export function checkUnresolvedVariables(texts: readonly (string | null | undefined)[]): UnresolvedCheck {
  const open = texts.filter((text) => text?.includes('{{'));
  const unresolved = open.length === 0 ? [] : findUnresolvedVariables(open.join('\n'));
  return unresolved.length === 0
    ? { ok: true }
    : { ok: false, unresolved, message: formatUnresolvedVariablesMessage(unresolved) };
}

export function assertResolved(...texts: (string | null | undefined)[]): void {
  const check = checkUnresolvedVariables(texts);
  if (!check.ok) throw new UnresolvedVariablesError(check.unresolved);
}

export function assertRequestResolved(
  url: string,
  headers: Readonly<Record<string, string>>,
  body?: string | null,
  furtherTexts: readonly string[] = [],
): void {
  assertResolved(url, body, ...Object.entries(headers).flat(), ...furtherTexts);
}

/** The row with its variables filled, or null when it is switched off or may be left out. */
export async function resolveRequestRow(
  row: KeyValueRow,
  replace: ReplaceVariables,
): Promise<{ key: string; value: string } | null> {
  if (row.enabled === false) return null;
  const key = await replace(String(row.key ?? ''));
  const value = await replace(String(row.value ?? ''));
  const check = checkUnresolvedVariables([key, value]);
  if (check.ok) return { key, value };
  if (row.omitIfUnresolved === true) return null;
  throw new UnresolvedVariablesError(check.unresolved);
}

/** What helps, by the kind of the variables. */
interface UnresolvedAdvice {
  environment: string;
  runtime: string;
}

const windowAdvice: UnresolvedAdvice = {
  environment: 'Add them to your active environment or fix the spelling.',
  runtime: 'Capture them in a prior request, set them in .pelmor/.process.env.json, or fix the spelling.',
};

/** The window offers its picker beside an error with these words. */
export const chooseEnvironment = 'Choose the environment';

export const noEnvironmentAdvice = `No environment is chosen. ${chooseEnvironment} that has them, or fix the spelling.`;

export function formatUnresolvedVariablesMessage(
  names: readonly string[],
  advice: Partial<UnresolvedAdvice> = {},
): string {
  const { environment: forEnvironment, runtime: forRuntime } = { ...windowAdvice, ...advice };
  const list = (group: readonly string[]) => group.map((name) => `\`${name}\``).join(', ');
  const runtime = names.filter((name) => name.startsWith('process.'));
  const environment = names.filter((name) => !name.startsWith('process.'));
  const lines = [];
  if (environment.length > 0)
    lines.push(`${unresolvedMessagePrefix} environment variable(s): ${list(environment)}. ${forEnvironment}`);
  if (runtime.length > 0)
    lines.push(`${unresolvedMessagePrefix} runtime variable(s): ${list(runtime)}. ${forRuntime}`);
  return lines.join('\n');
}
