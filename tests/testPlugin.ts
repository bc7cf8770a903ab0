/**
 * Supplies a small plugin as source text, and builders for documents that use its test_body block.
 * The builders nest: separator and table hand YAML to block, and longDocument strings together
 * what makers produces. Backslashes in the plugin are doubled because its source sits in a
 * template literal. Its body height is 20 per line plus 12, so a body of eight lines gets 172.
 */
const page = `const { Node } = window.tiptap.core;
export default (context) => ({
  onload() {
    const { blockView, components: { CodeEditor, RequestBlockHeader } } = context.ui;
    const header = (title) => ({ node }) => <RequestBlockHeader title={title} importedDocumentId={node.attrs.importedFrom} />;
    context.registerPelmorExtension(Node.create({
      name: 'test_body', group: 'block', atom: true,
      addAttributes: () => ({ body: { default: '', rendered: false }, options: { default: null, rendered: false } }),
      renderHTML: () => ['test-body'],
      addNodeView: () => blockView({
        Header: header('Body'),
        Body: (props) => <CodeEditor tiptapProps={props} lang="json" />,
        bodyHeight: ({ attrs }) => attrs.body.split('\\n').length * 20 + 12,
      }),
    }));
    context.paste.registerBlockOwner({ blockType: 'test_body' });
    context.addPelmorSlashGroup({ name: 'test', title: 'Test', commands: [{
      name: 'variables', label: 'Variables', slash: '/variables', singleton: true, compareKeys: ['headers-table'],
      action: (editor) => editor.commands.insertTable({ type: 'headers-table' }),
    }] });
    context.registerTableSuggestions('headers-table', {
      0: [{ label: 'Connection' }, { label: 'Content-Type' }, { label: 'Accept' }],
      1: ({ rowContext }) => [{ label: 'for ' + rowContext[0] }],
    });
  },
});`;

/** The `plugins` of an application that has one small plugin: a block with a `body`, and its own ways with the headers. */
export const testPlugin = {
  test: { page, manifest: { capabilities: { blocks: { owns: ['test_body'] } } } },
};

/**
 * Ends in a blank line, so that blocks can be joined with nothing between them.
 */
export const block = (yaml: string): string => `\`\`\`pelm\n---\n${yaml}\n---\n\`\`\`\n\n`;
export const separator = (label: string): string =>
  block(`type: request-separator\nattrs: { label: ${label} }`);
/**
 * The rows land inside a YAML flow sequence, where a comma after the last one is allowed; the
 * repeated rows in makers depend on that.
 */
export const table = (type: string, rows: string): string =>
  block(`type: ${type}\ncontent: [{ type: table, rows: [${rows}] }]`);

const sentence = 'The server answers with the order and its state. ';
/**
 * Gives eight lines: the two braces and six equal lines between them, with order4 for index 4.
 */
const json = (index: number) => `{\n${`  "order${index}": "{{orderId}} of the shop",\n`.repeat(6)}}`;
/**
 * longDocument picks by index modulo ten, so block 14 is a test_body with order14 in it.
 * JSON.stringify turns a body of many lines into one quoted line, which YAML reads back with its
 * line breaks.
 */
const makers = [
  (index: number) => separator(`Request ${index}`),
  (index: number) => `## Order ${index}\n\n`,
  () => `Ask **{{baseUrl}}** for the order. ${sentence.repeat(4)}\n\n`,
  () => table('headers-table', '{ row: [X-Order, "{{orderId}}"] }, '.repeat(4)),
  (index: number) => block(`type: test_body\nattrs: { body: ${JSON.stringify(json(index))} }`),
  () => `${sentence.repeat(2)}See \`{{token}}\`.\n\n`,
  () => `| the name | value |\n| - | - |${'\n| X-Order | {{orderId}} |'.repeat(3)}\n\n`,
  (index: number) => `\`\`\`json\n${json(index)}\n\`\`\`\n\n`,
  () => '- first {{baseUrl}}\n- second\n\n',
  () =>
    block(
      'type: request\ncontent: [{ type: method, content: GET }, { type: url, content: "{{baseUrl}}/orders" }]',
    ),
];

/** Prose, code, tables, separators and the test plugin's blocks, with variables in them. */
export const longDocument = (blocks: number): string =>
  Array.from({ length: blocks }, (_, index) => makers[index % makers.length]?.(index)).join('');
