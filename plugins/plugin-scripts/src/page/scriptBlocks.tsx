import type { BlockDefinition, BlockKit, BlockViewProps } from '@pelmor/sdk/ui';
import type { Node } from '@tiptap/pm/model';

const languages = { javascript: 'JavaScript', python: 'Python' };
const languageOf = ({ attrs }: Node) => (attrs.language === 'python' ? 'python' : 'javascript');

const sharedHelp = [
  '`pelmor.request` is the request with its `{{references}}`, only to read. For a signature, `pelmor.env.resolve()` gives the body as it will be sent, unless that is a file or a multipart form, and `pelmor.env.resolve(pelmor.request.url)` gives the address. `pelmor.env.get(name)` reads a variable, and `pelmor.env.set(name, value)` keeps one for `{{process.name}}`. `pelmor.test(name, check)` adds a test; what is printed shows beside the response.',
  'A script ends once nothing that it started is still at work. After ten seconds it is ended, and fails. It runs with all your rights, so read the scripts of other people before you send their requests.',
];

export function scriptBlocks(kit: BlockKit): BlockDefinition[] {
  const Language = (properties: BlockViewProps) => (
    <kit.Select
      label="Language"
      value={languageOf(properties.node)}
      options={languages}
      readOnly={kit.isReadOnly(properties)}
      onChange={(language) => properties.updateAttributes({ language })}
    />
  );
  const node = (name: string) =>
    kit.codeNode({ name, attributes: { language: 'javascript' }, lang: languageOf, Actions: Language });
  const aliases = ['script', 'javascript', 'python'];

  return [
    {
      node: node('pre_request_block'),
      label: 'Pre-request Script',
      icon: 'ScrollText',
      slash: { word: 'pre-script', aliases },
      help: {
        text: [
          'Runs before the request is sent. A variable that it sets fills `{{name}}` in this request. `pelmor.cancel(reason)` keeps the request back, and so does an error.',
          ...sharedHelp,
        ],
        example: 'pelmor.env.set("sentAt", Date.now());',
      },
      notice(block, section) {
        const own = section.filter(({ type, attrs }) => type === block.type && !attrs.importedFrom);
        return own.length > 0 && own[0] !== block
          ? "This script doesn't run: the section has another one."
          : undefined;
      },
      variables: ({ attrs }) =>
        Array.from(
          String(attrs.body).matchAll(/\bpelmor\.env\.set\(\s*(["'`])([\w.-]+)\1/g),
          ([, , name = '']) => name,
        ),
    },
    {
      node: node('post_request_block'),
      label: 'Post-request Script',
      icon: 'ScrollText',
      slash: { word: 'post-script', aliases: [...aliases, 'test'] },
      help: {
        text: [
          'Runs when the response has arrived. `pelmor.response` has `status`, `body`, `time`, `size`, `json()` and `header(name)`.',
          ...sharedHelp,
        ],
        example:
          'const { id } = pelmor.response.json();\npelmor.test("has an id", () => id > 0);\npelmor.env.set("orderId", id);',
      },
    },
  ];
}
