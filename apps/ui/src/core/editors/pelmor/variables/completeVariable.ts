import { RUNTIME_PREFIX } from './variableMarks';
import type { VariableValues } from './variableValues';

/** The first name that goes on from the half-typed `{{name` or `{{process.name` that a text ends with. */
export function completeVariable(
  before: string,
  { environment, runtime }: VariableValues,
): { typed: string; name: string } | null {
  const [, prefix, typed = ''] = /\{\{(process\.)?([\w-]*)$/.exec(before) ?? [];
  const isRuntime = prefix === RUNTIME_PREFIX;
  if (!isRuntime && typed === '') return null;
  const name = Object.keys(isRuntime ? runtime : environment).find(
    (one) => one.length > typed.length && one.toLowerCase().startsWith(typed.toLowerCase()),
  );
  return name === undefined ? null : { typed, name };
}
