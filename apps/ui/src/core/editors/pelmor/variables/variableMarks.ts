import { getValueAtPath, valueToText } from '@pelmor/engine';
import type { VariableSources, VariableValues } from './variableValues';

export const RUNTIME_PREFIX = 'process.';

export interface VariableMark {
  from: number;
  to: number;
  attributes: Record<string, string>;
}

const ownValue = (values: VariableValues['runtime'], name: string): unknown =>
  Object.hasOwn(values, name) ? values[name] : undefined;

const kind = (type: string, state: string) => ({
  'data-variable-type': type,
  class: `variable-highlight ${state}`,
});

const found = (key: string, value: unknown) => ({ 'data-var': key, 'data-var-value': valueToText(value) });

function classify(
  name: string,
  { environment, runtime }: VariableValues,
  customHighlighters: VariableSources['customHighlighters'],
): Record<string, string> {
  if (name.startsWith(RUNTIME_PREFIX)) {
    const key = name.slice(RUNTIME_PREFIX.length).trim();
    // As when a request is sent: a name may lead into a captured record, and null is no value.
    const value = ownValue(runtime, key) ?? getValueAtPath(runtime, key) ?? null;
    if (value === null) return kind('process', 'variable-highlight-invalid pm-var-invalid');
    return { ...kind('process', 'variable-highlight-valid pm-var-highlight'), ...found(key, value) };
  }
  const custom = customHighlighters.find(({ prefix }) => name === prefix || name.startsWith(`${prefix}.`));
  if (custom) {
    const style = `background-color:${custom.bgColor ?? `${custom.color}26`};color:${custom.color}`;
    return { ...kind('custom', 'variable-highlight-custom'), 'data-variable-label': custom.label, style };
  }
  if (name.startsWith('$faker')) return kind('faker', 'variable-highlight-faker');
  if (/^\$re[qs]/.test(name)) return kind('capture', 'variable-highlight-faker pm-var-capture');
  const value = ownValue(environment, name);
  if (value === undefined) return kind('env', 'variable-highlight-invalid');
  return { ...kind('env', 'variable-highlight-valid pm-env-highlight'), ...found(name, value) };
}

/** One without its end is matched too, or every brace of a long row of them would search the rest of the line. */
const REFERENCE = /\{\{(?!\{)(.*?)(\}\}|$)/gm;

/** The marks of all `{{name}}` in a text, for prose and code alike. */
export function variableMarks(text: string, { values, customHighlighters }: VariableSources): VariableMark[] {
  if (!values || !text.includes('{{')) return [];
  return [...text.matchAll(REFERENCE)].flatMap(({ 0: whole, 1: inner = '', 2: end, index }) => {
    if (!end) return [];
    const name = inner.trim();
    const attributes = { 'data-variable': name, ...classify(name, values, customHighlighters) };
    return { from: index, to: index + whole.length, attributes };
  });
}
