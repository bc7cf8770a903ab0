import { messageOf } from '@pelmor/contract';

export interface ScriptVariable {
  key: string;
  value: unknown;
  secret: boolean;
}

/** A variable in `selected` hides a global one of the same key. */
export interface ScriptEnvironment {
  global: ScriptVariable[];
  selected: ScriptVariable[];
}

/** `left` says why a script failed; `right` is the environment that it left, and empty after a failure. */
export interface ScriptOutcome {
  left: string;
  right: Partial<ScriptEnvironment>;
}

export const scriptFailure = (reason: string): ScriptOutcome => ({
  left: `Script execution failed: ${reason}`,
  right: {},
});

const ENV_EXPAND_LOOP = 'ENV_EXPAND_LOOP';
const MOST_ROUNDS = 10;
const reference = /<<([^>]*)>>/g;

/** Fills `<<name>>`, also within values; an unknown name becomes the empty text. */
export function expandEnvReferences(text: string, variables?: ScriptVariable[], maskSecrets = false): string {
  if (!variables) return text;
  const fill = (_: string, name: string) => {
    const variable = variables.find(({ key }) => key === name);
    const value = variable ? String(variable.value) : '';
    return maskSecrets && variable?.secret ? '*'.repeat(value.length) : value;
  };
  let expanded = text;
  for (let round = 0; expanded.search(reference) >= 0; round += 1) {
    if (round === MOST_ROUNDS) return ENV_EXPAND_LOOP;
    expanded = expanded.replace(reference, fill);
  }
  return expanded;
}

const inOrder = ({ selected, global }: ScriptEnvironment) => [...selected, ...global];

const findEnvVariable = (key: string, environment: ScriptEnvironment) =>
  inOrder(environment).find((variable) => variable.key === key);

function setEnvVariable(key: string, value: string, environment: ScriptEnvironment): void {
  const variable = findEnvVariable(key, environment);
  if (variable) variable.value = value;
  else environment.selected.push({ key, value, secret: false });
}

function unsetEnvVariable(key: string, environment: ScriptEnvironment): void {
  const found = findEnvVariable(key, environment);
  environment.selected = environment.selected.filter((variable) => variable !== found);
  environment.global = environment.global.filter((variable) => variable !== found);
}

function requireText(given: unknown, what: 'key' | 'value'): string {
  if (typeof given !== 'string') throw new Error(`Expected ${what} to be a string`);
  return given;
}

/** The `pelmor.env` of a script; it changes the environment in place. */
export function createScriptEnvMethods(environment: ScriptEnvironment) {
  function get(key: unknown): string | undefined {
    const variable = findEnvVariable(requireText(key, 'key'), environment);
    return variable && String(variable.value);
  }
  function resolve(given: unknown): string {
    const text = requireText(given, 'value');
    const expanded = expandEnvReferences(text, inOrder(environment));
    return expanded === ENV_EXPAND_LOOP ? text : expanded;
  }
  return {
    get,
    resolve,
    getResolve(key: unknown) {
      const value = get(key);
      return value && resolve(value);
    },
    set: (key: unknown, value: unknown) =>
      setEnvVariable(requireText(key, 'key'), requireText(value, 'value'), environment),
    unset: (key: unknown) => unsetEnvVariable(requireText(key, 'key'), environment),
  };
}

/** Only for the worker: in the page a script would hold the bridge, and could freeze the window. */
export function evaluateScript(script: string, environment: ScriptEnvironment): ScriptOutcome {
  try {
    new Function('pelmor', script)({ env: createScriptEnvMethods(environment) });
    return { left: '', right: environment };
  } catch (error) {
    return scriptFailure(messageOf(error));
  }
}
