/*
 * Gives the window the request ID block, the hook that turns it into a header, and a command that
 * inserts a block holding the machine's name.
 */
import type { PluginFactory } from '@pelmor/sdk/ui';
import { addRequestId } from './addRequestId';

const plugin: PluginFactory = (context) => ({
  async onload() {
    const { blocks, pipeline, project, ui } = context;

    // Registered along with the block below, whose `content` refers to this field by its name.
    const prefix = blocks.fieldNode('requestIdPrefix', { role: 'title', hint: 'Prefix' });
    const block = {
      node: blocks.node({ name: 'request-id', content: 'requestIdPrefix' }),
      label: 'Request ID',
      icon: 'Fingerprint',
      help: {
        text: ['Sends a new `X-Request-Id` with every request of the section.'],
        example: 'shop-{{stage}}',
      },
      slash: { word: 'request-id' },
    };
    blocks.register('Request ID', [block], [prefix]);

    await pipeline.registerHook('request-compilation', addRequestId);

    context.registerCommand({
      label: "Insert a request ID with this machine's name",
      async action() {
        // The channel ends with the name that `core.ts` handles.
        const machine = await window.bridge.ipc.invoke('ext:request-id:machine');
        // Looked up after the await, so the text goes to the editor that is active once the answer
        // is there.
        const editor = project.getActiveEditor('pelmor');
        if (!editor) return ui.showToast('Open a document first.', 'info');
        const text = [{ type: 'text', text: String(machine) }];
        blocks.insert(editor, {
          type: 'request-id',
          content: [{ type: 'requestIdPrefix', content: text }],
        });
      },
    });
  },
});

export default plugin;
