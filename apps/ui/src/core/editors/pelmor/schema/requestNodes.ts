import { Extension } from '@tiptap/core';
import { requestTypes } from '../../../../plugins/blockRegistries';

/** Marks the requests among the node types, also those of disabled plugins and of plugins without a block kit. */
export const requestNodes = Extension.create({
  name: 'requestNodes',
  extendNodeSchema: ({ name }) => (requestTypes.has(name) ? { singleton: 'request' } : {}),
});
