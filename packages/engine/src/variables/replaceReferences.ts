import { getValueAtPath } from '../capture/getValueAtPath';
import { valueToText } from '../capture/valueToText';
import { keepLiteral } from './literalText';

/** One without its end is matched, too, or every brace of a long row of them would search the rest of the text. */
const reference = /\{\{([^{}]+)(\}\})?/g;

/** Where the value of a `{{name}}` comes from. A plain object's own keys count, never inherited ones. */
export interface ReferenceSources {
  /** `{{name}}`. One that is null has no value. */
  environment?: Readonly<Record<string, unknown>>;
  /** `{{process.name}}`, also `{{process.name.field}}` into a record or JSON text. */
  runtimeVariables?: Readonly<Record<string, unknown>>;
  /** `{{name}}`, before the environment: what the request's own pre-request script has set. */
  scriptVariables?: Readonly<Record<string, unknown>>;
  /** `{{namespace.key}}`, by its whole name. */
  providerValues?: ReadonlyMap<string, string>;
}

/** Variables that are made of each other many times over would grow without end. */
const mostNested = 10_000;

/**
 * Fills every `{{name}}` of a text. The user's own variables may be made of others, at any depth; what came from
 * outside is never searched for references: a response could otherwise ask for a secret. Unknown names stay as
 * written, and so do those that lead back to themselves. In JSON (`isJson`), a value between quotes is escaped: a quote
 * in it would otherwise end the string, and what follows would add fields.
 */
export function replaceReferences(text: string, sources: ReferenceSources, isJson = false): string {
  return fill(text, sources, [], isJson ? jsonWriter(text) : undefined);
}

type WriteValue = (value: string, at: number) => string;

/** Writes a value for its place in a JSON text. The places must come in their order. */
function jsonWriter(text: string): WriteValue {
  let isInString = false;
  let read = 0;
  return (value, at) => {
    for (const [sign] of text.slice(read, at).matchAll(/\\.|"/g)) if (sign === '"') isInString = !isInString;
    read = at;
    return isInString ? JSON.stringify(value).slice(1, -1) : value;
  };
}

/** `filling` lists the names whose values are being filled, `filled` counts those within the outermost. */
function fill(
  text: string,
  sources: ReferenceSources,
  filling: readonly string[],
  write: WriteValue = (value) => value,
  filled = { count: 0 },
): string {
  if (!text.includes('{{')) return text;
  return text.replace(reference, (whole, inner: string, end: string | undefined, at: number) => {
    if (!end) return whole;
    const name = inner.trim();
    const scripted = ownValue(sources.scriptVariables, name);
    if (scripted === null) return whole;
    const outside = scripted === undefined ? outsideValue(name, sources) : valueToText(scripted);
    if (outside !== undefined) return keepLiteral(write(outside, at), text[at - 1], text[at + whole.length]);
    if (filling.length === 0) filled.count = 0;
    const isKnown = !isRuntimeName(name) && !filling.includes(name) && filled.count < mostNested;
    const value = isKnown ? ownValue(sources.environment, name) : undefined;
    if (value === undefined || value === null) return whole;
    filled.count += 1;
    return write(fill(valueToText(value), sources, [...filling, name], undefined, filled), at);
  });
}

/** The trimmed names of all references in a text, each once, in order. */
export function referenceNames(text: string): string[] {
  if (!text.includes('{{')) return [];
  const names = Array.from(text.matchAll(reference), ([, inner = '', end]) => (end ? [inner.trim()] : []));
  return [...new Set(names.flat())];
}

/** Fills `{{name}}` from one flat map; a missing or null entry leaves the reference as written. */
export function replaceTemplateVariables(text: string, values: Readonly<Record<string, unknown>>): string {
  if (!text.includes('{{')) return text;
  return text.replace(reference, (whole, inner: string, end: string | undefined) => {
    if (!end) return whole;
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
