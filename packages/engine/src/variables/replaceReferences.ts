import { getValueAtPath } from '../capture/getValueAtPath';
import { valueToText } from '../capture/valueToText';
import { keepLiteral } from './literalText';

const reference = /\{\{([^}]+)\}\}/g;

/** Where the value of a `{{name}}` comes from. A plain object's own keys count, never inherited ones. */
export interface ReferenceSources {
  /** `{{name}}`. Null is written as "null", as in the environment files. */
  environment?: Readonly<Record<string, unknown>>;
  /** `{{process.name}}`, also `{{process.name.field}}` into a record or JSON text. */
  runtimeVariables?: Readonly<Record<string, unknown>>;
  /** `{{namespace.key}}`, by its whole name. */
  providerValues?: ReadonlyMap<string, string>;
}

/**
 * Fills every `{{name}}` of a text. The user's own variables may be made of others, at any depth; what came from
 * outside is never searched for references: a response could otherwise ask for a secret. Unknown names stay as
 * written, and so do those that lead back to themselves. `filling` lists the names whose values are being filled.
 */
export function replaceReferences(
  text: string,
  sources: ReferenceSources,
  filling: readonly string[] = [],
): string {
  if (!text.includes('{{')) return text;
  return text.replace(reference, (whole, inner: string, at: number) => {
    const name = inner.trim();
    const outside = outsideValue(name, sources);
    if (outside !== undefined) return keepLiteral(outside, text[at - 1], text[at + whole.length]);
    const isKnown = !isRuntimeName(name) && !filling.includes(name);
    const value = isKnown ? ownValue(sources.environment, name) : undefined;
    return value === undefined ? whole : replaceReferences(valueToText(value), sources, [...filling, name]);
  });
}

/** The trimmed names of all references in a text, each once, in order. */
export function referenceNames(text: string): string[] {
  if (!text.includes('{{')) return [];
  return [...new Set(Array.from(text.matchAll(reference), (match) => (match[1] ?? '').trim()))];
}

/** Fills `{{name}}` from one flat map; a missing or null entry leaves the reference as written. */
export function replaceTemplateVariables(text: string, values: Readonly<Record<string, unknown>>): string {
  if (!text.includes('{{')) return text;
  return text.replace(reference, (whole, inner: string) => {
    const name = inner.trim();
    const value = ownValue(values, name);
    return value === undefined || value === null ? whole : valueToText(value);
  });
}

const isRuntimeName = (name: string) => name.startsWith('process.');

/** A value that others wrote: a server's answer, or what a provider fetched for a name we don't have. */
function outsideValue(name: string, sources: ReferenceSources): string | undefined {
  if (isRuntimeName(name)) {
    const path = name.slice('process.'.length).trim();
    const value = ownValue(sources.runtimeVariables, path) ?? getValueAtPath(sources.runtimeVariables, path);
    return value === undefined || value === null ? undefined : valueToText(value);
  }
  return ownValue(sources.environment, name) === undefined ? sources.providerValues?.get(name) : undefined;
}

function ownValue(values: Readonly<Record<string, unknown>> = {}, name: string): unknown {
  return Object.hasOwn(values, name) ? values[name] : undefined;
}
