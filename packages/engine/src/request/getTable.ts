import type { KeyValueRow, PelmBlock } from '@pelmor/contract';
import { replaceTemplateVariables } from '../variables/replaceReferences';
import { attachedFile, childrenOf, findNodes, textAttribute, textOf } from './nodes';

export type Variables = Readonly<Record<string, unknown>>;

/**
 * The rows of a section's tables of one type that are switched on. A row counts once it has a key; its
 * value may be empty. A document's own row replaces inherited and linked rows of the same key.
 */
export function getTable(type: string, section: PelmBlock, variables?: Variables): KeyValueRow[] {
  const rows: KeyValueRow[] = [];
  for (const block of findNodes(section, type)) {
    const importedFrom = textAttribute(block, 'importedFrom');
    for (const table of findNodes(block, 'table')) {
      for (const { type: nodeType, attrs, content } of childrenOf(table)) {
        if (nodeType !== 'tableRow' || attrs?.disabled === true) continue;
        const [keyCell, valueCell] = Array.isArray(content) ? content : [];
        const key = textOf(keyCell);
        if (key === '') continue;
        const file = type === 'multipart-table' && attachedFile(valueCell);
        const value = file || textOf(valueCell);
        const row: KeyValueRow = {
          key,
          value: variables ? replaceTemplateVariables(value, variables) : value,
          enabled: true,
          omitIfUnresolved: attrs?.omitIfUnresolved === true,
        };
        if (type === 'multipart-table') row.type = file ? 'file' : 'text';
        if (importedFrom) row.importedFrom = importedFrom;
        rows.push(row);
      }
    }
  }
  return rows.length > 1 ? groupByKey(rows) : rows;
}

/** Rows of one key stand together where the first of them stood. */
function groupByKey(rows: readonly KeyValueRow[]): KeyValueRow[] {
  const groups = new Map<string, KeyValueRow[]>();
  for (const row of rows) {
    const group = groups.get(row.key);
    if (group) group.push(row);
    else groups.set(row.key, [row]);
  }
  return [...groups.values()].flatMap((group) => {
    const own = group.filter((row) => !row.importedFrom);
    return own.length > 0 ? own : group;
  });
}

/** The rows as one map; a later row of the same key wins. */
export function rowsToRecord(rows: readonly KeyValueRow[]): Record<string, string> {
  return Object.fromEntries(rows.map(({ key, value }) => [key, value]));
}
