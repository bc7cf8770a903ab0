import { startsWithCurl } from '@pelmor/sdk';
import type { PluginContext } from '@pelmor/sdk/ui';
import { NodeSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { convertCurl } from './convertCurl';
import { placeRequest } from './placeRequest';
import { replaceRequest } from './replaceRequest';

/** Turns pasted and imported curl commands into blocks, in one transaction, which one Undo takes back. */
export function registerCurl(context: PluginContext): void {
  const insert = (text: string, view: EditorView): boolean => {
    const conversion = convertCurl(text, context.blocks.table);
    if (!conversion) return false;
    const { tr, schema, selection } = view.state;
    const { requests, outputs, notes } = conversion;
    if (requests.length === 0) {
      // As prose it would be read as markdown, and an address would drop its line breaks.
      const pos = selection.$to.depth > 0 ? selection.$to.after(1) : selection.to;
      tr.insert(pos, schema.node('codeBlock', { language: 'bash', body: text }));
    } else if (!(selection instanceof NodeSelection)) tr.deleteSelection();
    requests.forEach((request, index) => {
      const blocks = request.map((block) => schema.nodeFromJSON(block));
      if (outputs[index]) blocks.push(schema.node('codeBlock', { body: outputs[index] }));
      placeRequest(context.blocks, tr, blocks);
    });
    view.dispatch(tr.scrollIntoView());
    context.paste.reportCurl(text, notes, (moved) => {
      const { requests: others = [] } = convertCurl(moved, context.blocks.table) ?? {};
      const isReplaced = requests.map((blocks, index) => replaceRequest(view, blocks, others[index] ?? []));
      return isReplaced.every(Boolean);
    });
    return true;
  };
  context.paste.registerPatternHandler({
    canHandle: startsWithCurl,
    handle: (text, _html, view) => insert(text, view),
  });
  context.paste.registerCurlImporter((text, editor) => insert(text, editor.view));
}
