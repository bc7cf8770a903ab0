import type { BlockNode } from '@pelmor/contract';
import { childrenOf, getTable, isSecretName, textAttribute, textOf } from '@pelmor/engine';
import { INHERITED_CONFIG_FILE_NAME } from '../../helpers/inheritedConfig';
import { fileName } from '../../helpers/paths';

function isSecretRow(block: BlockNode, key: string): boolean {
  const kind = textAttribute(block, 'authType');
  if (kind === 'apiKey') return key === 'value';
  // A login without a password is an API key.
  if (kind === 'basic' && key === 'username')
    return !getTable('auth', { type: 'doc', content: [block] }).some(
      (row) => row.key === 'password' && row.value,
    );
  return block.type === 'cookies-table' || isSecretName(key);
}

/**
 * Puts references in the place of the credentials that a folder's inherited document spells out: git ignores most
 * such documents, and takes exports. A block without any comes back as it is.
 */
export function hideInheritedSecrets(block: BlockNode, document = ''): BlockNode {
  if (fileName(textAttribute(block, 'importedFrom') || document) !== INHERITED_CONFIG_FILE_NAME) return block;
  let hidden = 0;
  function hideInRow(row: BlockNode): BlockNode {
    const [keyCell, valueCell] = childrenOf(row);
    const [key, value] = [textOf(keyCell), textOf(valueCell)];
    if (!value || value.includes('{{') || !isSecretRow(block, key)) return row;
    hidden++;
    const text = `{{inherited_${key.toLowerCase().replace(/\W+/g, '_')}}}`;
    const reference = { type: 'paragraph', content: [{ type: 'text', text }] };
    return {
      ...row,
      content: row.content?.map((cell, index) => (index === 1 ? { ...cell, content: [reference] } : cell)),
    };
  }
  const content = block.content?.map((table) =>
    table.type === 'table' ? { ...table, content: table.content?.map(hideInRow) } : table,
  );
  return hidden > 0 ? { ...block, content } : block;
}
