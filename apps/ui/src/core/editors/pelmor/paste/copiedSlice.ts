import type { BlockNode } from '@pelmor/contract';
import { preserveUnknownNodes, restorePreservedNodes } from '@pelmor/document';
import { type Schema, Slice } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';

// HTML loses what a block doesn't write into it: attributes that are objects, the inside of a disabled plugin's block.
// So a copy also puts its JSON on the clipboard.
const TYPE = 'application/x-pelmor-slice';

export function copiesSliceAsJson(): Plugin {
  let copied: Slice | undefined;
  const forget = () => {
    copied = undefined;
  };
  const write = ({ clipboardData }: ClipboardEvent) => {
    const json = copied?.toJSON();
    if (json) clipboardData?.setData(TYPE, JSON.stringify(restorePreservedNodes(json)));
  };
  return new Plugin({
    props: {
      transformCopied(slice) {
        copied = slice;
        return slice;
      },
    },
    view({ dom }) {
      const listening = new AbortController();
      const { signal } = listening;
      // The editor's own listener runs between the two, unless the copy is that of a code editor.
      for (const name of ['copy', 'cut'] as const) {
        dom.addEventListener(name, forget, { signal, capture: true });
        dom.addEventListener(name, write, { signal });
      }
      return { destroy: () => listening.abort() };
    },
  });
}

/** What was copied in a document; nothing when this schema has no room for it. */
export function readCopiedSlice(clipboard: DataTransfer, schema: Schema): Slice | undefined {
  try {
    const json: { content: BlockNode[] } = JSON.parse(clipboard.getData(TYPE));
    const content = json.content.map((node) => preserveUnknownNodes(node, schema));
    return Slice.fromJSON(schema, { ...json, content });
  } catch {
    return undefined;
  }
}
