import { isMapping } from '../blocks/isMapping';

/** Attributes that a save gives a block by itself. */
export const stampNames = ['uid', 'pluginId', 'pluginVersion'] as const;
/** Those, and the colour: a save colours all sections anew when two neighbours share one. */
export const savedNames: ReadonlySet<string> = new Set([...stampNames, 'colorIndex']);
/** Older saves write them out where they are empty. */
const quietNames = new Set(['importedFrom', 'disabled', 'omitIfUnresolved']);

function withoutSaved(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutSaved);
  if (!isMapping(value)) return value;
  const entries = Object.entries(value)
    .filter(([name, item]) => !savedNames.has(name) && (item || !quietNames.has(name)))
    .map(([name, item]) => [name, withoutSaved(item)] as const)
    .filter(([name, item]) => name !== 'attrs' || (isMapping(item) && Object.keys(item).length > 0));
  return Object.fromEntries(entries.sort(([one], [other]) => (one < other ? -1 : 1)));
}

/** What a block, or a value of its YAML, says: without what a save adds, whatever the order of its keys. */
export const meaningOf = (value: unknown): string => JSON.stringify(withoutSaved(value)) ?? '';
