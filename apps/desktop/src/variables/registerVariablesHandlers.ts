/*
 * Answers the variables channels by turning a call's optional environment key into a section of
 * the project's stored variables. Reads return either one stored section or the merged view that
 * requests see. Writes settle the section first, then pass a change to changeSection or
 * mergeIntoSection, which store it and notify the project's windows.
 */
import { type RuntimeVariables, variablesChannels } from '@pelmor/contract';
import { parseExactJson } from '@pelmor/engine';
import { sectionOf } from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { registerChannels } from '../ipc/registerChannels';
import {
  changeSection,
  getActiveEnvKey,
  mergeIntoSection,
  readMergedForEnv,
  readSections,
  sectionFor,
} from './runtimeVariables';

export function registerVariablesHandlers(): void {
  registerChannels(variablesChannels, {
    'variables:getKeys': async (event, key) => Object.keys(await readSection(event, key)),
    'variables:read': readSection,
    'variables:readMerged': (event, key) =>
      readMergedForEnv(key === undefined ? getActiveEnvKey(event) : key, event),
    'variables:get': async (event, name, key) => {
      const variables = await readMergedForEnv(key ?? getActiveEnvKey(event), event);
      // Inherited names don't count: `toString` gives undefined, not the method of
      // Object.prototype.
      return Object.hasOwn(variables, name) ? variables[name] : undefined;
    },
    'variables:getActiveEnvKey': (event) => getActiveEnvKey(event),
    'variables:set': async (event, name, value, key) => {
      await mergeIntoSection(event, sectionKey(event, key), { [name]: value });
      return true;
    },
    'variables:writeVariables': async (event, values, key) => {
      // Parsed before the change starts, so invalid input rejects the call and leaves the stored
      // section alone.
      const variables = readVariables(values);
      await changeSection(event, sectionKey(event, key), () => variables);
    },
    'variables:mergeVariables': (event, values, key) =>
      mergeIntoSection(event, sectionKey(event, key), values),
    'variables:deleteKey': (event, name, key) => {
      const section = sectionKey(event, key);
      return changeSection(event, section, (variables, sections) => {
        // Returning undefined cancels the change: the missing section isn't created and no window
        // is notified.
        if (!Object.hasOwn(sections, section)) return undefined;
        const { [name]: deleted, ...others } = variables;
        return withoutToken(others, name, deleted);
      });
    },
  });
}

/**
 * Null means the active environment here, just as an omitted key does, whereas readSection takes
 * null for the global section.
 */
const sectionKey = (event: IpcEvent, key?: string | null): string =>
  sectionFor(event, key ?? getActiveEnvKey(event));

/** One section as it is stored when a key is given, null for the global one; else what requests see. */
async function readSection(event: IpcEvent, key?: string | null): Promise<RuntimeVariables> {
  if (key === undefined) return readMergedForEnv(getActiveEnvKey(event), event);
  return sectionOf(await readSections(event), sectionFor(event, key));
}

/** A login keeps its token whole, too, as `<prefix>_token_<owner>`: who deletes the access token means to log out. */
function withoutToken(variables: RuntimeVariables, name: string, value: unknown): RuntimeVariables {
  // `o_access_token` gives the prefix `o_`; a bare `access_token` doesn't match, and then nothing
  // more is removed.
  const [, prefix] = /^(.*_)access_token$/.exec(name) ?? [];
  if (!prefix) return variables;
  // Object() lets null and plain values be probed without throwing, so `o_token_type: 'Bearer'` is
  // not taken for a login. Of two logins only the one holding the deleted value ends; a single one
  // ends whatever it holds.
  const tokens = Object.entries(variables).filter(
    ([other, token]) => other.startsWith(`${prefix}token_`) && Object(token).access_token,
  );
  // A request may have captured a newer one since the only login.
  const ended = tokens
    .filter(([, token]) => tokens.length === 1 || Object(token).access_token === value)
    .map(([other]) => other);
  return Object.fromEntries(Object.entries(variables).filter(([other]) => !ended.includes(other)));
}

function readVariables(values: RuntimeVariables | string | undefined): RuntimeVariables {
  const read = typeof values === 'string' ? parseExactJson(values || '{}') : (values ?? {});
  // Null and arrays are named because typeof calls them objects too.
  if (typeof read !== 'object' || read === null || Array.isArray(read)) {
    throw new Error('Runtime variables must be a JSON object of names and values.');
  }
  return read as RuntimeVariables;
}
