import { isMapping } from '../blocks/isMapping';
import { coreNodeTypes } from '../schema/coreSchema';

/** Attributes that a save gives a block by itself. */
export const stampNames: readonly string[] = ['uid', 'pluginId', 'pluginVersion'];
/** Those, and the colour: sections that come to stand side by side are coloured apart. */
export const savedNames: readonly string[] = [...stampNames, 'colorIndex'];
/** Older saves write them out where they are empty. */
const quietNames = ['importedFrom', 'disabled', 'omitIfUnresolved'];
/** A save that colours a section without a name gives it this one. */
const newLabel = coreNodeTypes['request-separator'].attrs.label.default;

export const isQuiet = (name: string, value: unknown): boolean =>
  name === 'label' ? value === newLabel : !value && quietNames.includes(name);

function withoutSaved(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutSaved);
  // A save puts a number in quotes that was written by hand where a text belongs.
  if (typeof value === 'number' || typeof value === 'boolean') return String(value);
  if (!isMapping(value)) return value;
  const entries = Object.entries(value)
    .filter(([name, item]) => !savedNames.includes(name) && !isQuiet(name, item))
    .map(([name, item]) => [name, withoutSaved(item)] as const)
    .filter(([name, item]) => name !== 'attrs' || (isMapping(item) && Object.keys(item).length > 0));
  return Object.fromEntries(entries.sort(([one], [other]) => (one < other ? -1 : 1)));
}

/** What a block, or a value of its YAML, says: without what a save adds, whatever the order of its keys. */
export const meaningOf = (value: unknown): string => JSON.stringify(withoutSaved(value)) ?? '';
