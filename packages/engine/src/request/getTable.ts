import type { KeyValueRow, PelmBlock } from '@pelmor/contract';
import { replaceTemplateVariables } from '../variables/replaceReferences';
import { attachedFile, childrenOf, findNodes, textAttribute, textOf } from './nodes';

export type Variables = Readonly<Record<string, unknown>>;

/**
 * The rows of a section's tables of one type that are switched on. A row counts once it has a key; its
 * value may be empty. A document's own row replaces inherited and linked rows of the same key.
 */
export function getTable(type: string, section: PelmBlock, variables?: Variables): KeyValueRow[] {
  const byKey = new Map<string, KeyValueRow[]>();
  for (const row of tableRows(type, section)) {
    if (!row.enabled) continue;
    const value = variables ? replaceTemplateVariables(row.value, variables) : row.value;
    const group = byKey.get(row.key);
    if (group) group.push({ ...row, value });
    else byKey.set(row.key, [{ ...row, value }]);
  }
  return [...byKey.values()].flatMap((rows) => {
    const own = rows.filter((row) => !row.importedFrom);
    return own.length > 0 ? own : rows;
  });
}

export function getRuntimeVariablesRows(section: PelmBlock): KeyValueRow[] {
  return getTable('runtime-variables', section).filter((row) => row.value !== '');
}

/** Every row with a key, those that are switched off included. */
function tableRows(type: string, section: PelmBlock): KeyValueRow[] {
  return findNodes(section, type).flatMap((block) => {
    const importedFrom = textAttribute(block, 'importedFrom') || undefined;
    return findNodes(block, 'table')
      .flatMap(childrenOf)
      .filter((row) => row.type === 'tableRow')
      .map((row): KeyValueRow => {
        const [keyCell, valueCell] = childrenOf(row);
        const file = type === 'multipart-table' ? attachedFile(valueCell) : '';
        return {
          key: textOf(keyCell),
          value: file || textOf(valueCell),
          enabled: row.attrs?.disabled !== true,
          omitIfUnresolved: row.attrs?.omitIfUnresolved === true,
          ...(type === 'multipart-table' && { type: file ? 'file' : 'text' }),
          ...(importedFrom && { importedFrom }),
        };
      })
      .filter((row) => row.key !== '');
  });
}

/** The rows as one map; a later row of the same key wins. */
export function rowsToRecord(rows: readonly KeyValueRow[]): Record<string, string> {
  return Object.fromEntries(rows.map(({ key, value }) => [key, value]));
}
