import { stringifyExactJson } from './exactJson';

/** A variable's value as it stands in a text: records and lists as compact JSON. */
export function valueToText(value: unknown): string {
  return typeof value === 'object' && value !== null ? stringifyExactJson(value) : String(value);
}
