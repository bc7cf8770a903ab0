/*
 * Puts together the kit from which one plugin builds its blocks: node builders, ways to insert
 * them and ready controls. Only register is bound to the plugin, through its scope and editor
 * members; the other entries are the same for each plugin.
 */
import type { BlockKit, EditorMembers } from '@pelmor/sdk/ui';
import { BlockAction } from '../../../core/editors/pelmor/blocks/BlockAction';
import { chooseFile } from '../../../core/editors/pelmor/links/chooseFile';
import { placeToType } from '../../../core/editors/pelmor/schema/placeToType';
import { insertSection } from '../../../core/editors/pelmor/sections/insertSection';
import { sectionAt } from '../../../core/editors/pelmor/sections/sections';
import type { PluginScope } from '../context/PluginScope';
import { BlockSelect } from './BlockSelect';
import { blockNode, fieldNode, isReadOnly, lineNode } from './blockNodes';
import { codeNode } from './codeNode';
import { FilePicker } from './FilePicker';
import { insertBlocks, tableJson } from './insertBlocks';
import { registerBlocks } from './registerBlocks';

export const blockKit = (scope: PluginScope, members: EditorMembers): BlockKit => ({
  register: (title, blocks, parts = []) => registerBlocks(scope, members, title, blocks, parts),
  node: blockNode,
  codeNode,
  lineNode,
  fieldNode,
  table: tableJson,
  insert: insertBlocks,
  sectionAt,
  // The schema is taken from the transaction's own document, so the new place to type fits the
  // editor that the transaction belongs to.
  startSection: (tr) => insertSection(tr, placeToType(tr.doc.type.schema)),
  placeToType,
  isReadOnly,
  chooseFile,
  // The picker's code is fetched at the first call.
  pick: async (options) => (await import('./pick')).pick(options),
  Action: BlockAction,
  Select: BlockSelect,
  FilePicker,
});
