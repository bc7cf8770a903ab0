import type { BlockDefinition, BlockKit, BlockSlash, BlockViewProps } from '@pelmor/sdk/ui';
import { addFileToForm } from './addFileToForm';
import { bodyNotice } from './bodyNotice';

const textTypes = { 'text/plain': 'Plain Text', 'application/yaml': 'YAML' };

/** The six kinds of body, of which a section takes one. */
export function bodyBlocks(kit: BlockKit): BlockDefinition[] {
  const slash = (word: string, aliases: string[] = []): BlockSlash => ({
    word,
    aliases: ['body', ...aliases],
  });
  const form = (name: string, words: BlockSlash, Actions?: typeof AddFile) =>
    ({
      node: kit.node({ name, content: 'table', Actions }),
      columns: { labels: ['Key', 'Value', 'Description'], required: true },
      slash: { ...words, create: () => ({ type: name, content: [kit.table()] }) },
      outline: { getRowCount: (_attributes, _count, _text, block) => block.firstChild?.childCount },
    }) satisfies Partial<BlockDefinition>;

  const TextType = (properties: BlockViewProps) => (
    <kit.Select
      label="Content type"
      value={String(properties.node.attrs.contentType || 'text/plain')}
      options={textTypes}
      readOnly={kit.isReadOnly(properties)}
      onChange={(contentType) => properties.updateAttributes({ contentType })}
    />
  );
  const AddFile = (properties: BlockViewProps) =>
    !kit.isReadOnly(properties) && (
      <kit.Action onClick={() => void addFileToForm(kit, properties)}>Add file</kit.Action>
    );
  const File = (properties: BlockViewProps) => (
    <kit.FilePicker
      filePath={properties.node.attrs.filePath}
      readOnly={kit.isReadOnly(properties)}
      onChange={(file) => properties.updateAttributes({ filePath: file?.filePath ?? '' })}
    />
  );

  const blocks: BlockDefinition[] = [
    {
      node: kit.codeNode({ name: 'json_body', lang: 'json' }),
      label: 'JSON Body',
      icon: 'Braces',
      slash: slash('json'),
      help: {
        text: [
          'Sent as `application/json`, unless a `Content-Type` header says otherwise.',
          "Comments aren't sent. All else goes out as typed, also where a mistake is marked.",
        ],
        example: '{\n  "name": "{{user}}", // who orders\n  "quantity": {{count}}\n}',
      },
    },
    {
      node: kit.codeNode({ name: 'xml_body', lang: 'xml' }),
      label: 'XML Body',
      icon: 'CodeXml',
      slash: slash('xml'),
      help: {
        text: ['Sent as typed, as `application/xml` unless a `Content-Type` header says otherwise.'],
        example: '<order>\n  <customer>{{user}}</customer>\n</order>',
      },
    },
    {
      node: kit.codeNode({
        name: 'text_body',
        attributes: { contentType: 'text/plain' },
        lang: ({ attrs }) => (attrs.contentType === 'application/yaml' ? 'yaml' : 'text'),
        Actions: TextType,
      }),
      label: 'Text Body',
      icon: 'TextAlignStart',
      slash: slash('text', ['yaml', 'plain']),
      help: {
        text: ['Sent as typed, as plain text or as YAML. For any other type, add a `Content-Type` header.'],
        example: 'Hello, {{user}}',
      },
    },
    {
      ...form('url-table', slash('form', ['urlencoded'])),
      label: 'Form',
      icon: 'ClipboardList',
      help: {
        text: [
          'Fields that are sent as `application/x-www-form-urlencoded`. Write them plainly: they are encoded for you.',
        ],
        example: 'email   ada@example.com\nname    {{user}}',
      },
    },
    {
      ...form('multipart-table', slash('multipart', ['upload']), AddFile),
      label: 'Multipart Form',
      icon: 'Paperclip',
      help: {
        text: [
          'Fields and files that are sent as `multipart/form-data`. For a file, press "Add file" or type `@` in a value.',
        ],
        example: 'title   Holiday\nphoto   @beach.jpg',
      },
    },
    {
      node: kit.node({ name: 'rest-file', attributes: { filePath: '' }, Body: File, bodyHeight: 40 }),
      label: 'File Body',
      icon: 'FileUp',
      slash: slash('file', ['binary']),
      outline: { getPreview: ({ filePath }) => String(filePath ?? '') },
      help: {
        text: [
          'The bytes of a file are the whole body. Its name gives the content type, unless a `Content-Type` header does.',
          'Keep the file in the project, and the request works for everybody who has the project.',
        ],
        example: 'fixtures/invoice.pdf',
      },
    },
  ];
  return blocks.map((block) => ({ ...block, singleton: 'body', notice: bodyNotice }));
}
