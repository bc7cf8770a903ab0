import type { BlockDefinition, BlockKit, BlockViewProps } from '@pelmor/sdk/ui';
import type { Node } from '@tiptap/pm/model';
import { changeAuth, goToValue } from './authCommands';
import { authKinds, kindOf, letsInheritedIn, unsentKinds } from './authKinds';
import { valuesByKey } from './cellSuggestions';

const labels = Object.fromEntries(Object.entries(authKinds).map(([kind, { label }]) => [kind, label]));

function notice(block: Node, section: readonly Node[]): string | undefined {
  const kind = kindOf(block);
  if (!Object.hasOwn(authKinds, kind))
    return `${unsentKinds.get(kind) ?? `"${kind}"`} authentication can't be sent. Choose another kind.`;
  const first = section.find(({ type, attrs }) => type === block.type && !attrs.importedFrom);
  return first && first !== block
    ? "These credentials aren't sent: the section has others above."
    : undefined;
}

const Body = ({ node }: BlockViewProps) =>
  letsInheritedIn(node) && (
    <div className="truncate px-3 text-ui/7 text-text-muted">
      Uses the authentication that the folder hands down, if it has one.
    </div>
  );

export function authBlock(kit: BlockKit): BlockDefinition {
  const Actions = (properties: BlockViewProps) => (
    <kit.Select
      label="Kind of authentication"
      value={unsentKinds.get(kindOf(properties.node)) ?? kindOf(properties.node)}
      options={labels}
      readOnly={kit.isReadOnly(properties)}
      onChange={(authType) => changeAuth(kit, properties, { authType })}
    />
  );
  const node = kit.node({
    name: 'auth',
    content: 'table?',
    attributes: { authType: 'inherit', oauth2Config: null },
    Actions,
    Body,
    bodyHeight: (block) => (letsInheritedIn(block) ? 28 : 0),
  });
  return {
    node: node.extend({
      addKeyboardShortcuts: () => ({
        Enter: ({ editor }) => goToValue(editor, 1),
        Tab: ({ editor }) => goToValue(editor, 1),
        'Shift-Tab': ({ editor }) => goToValue(editor, -1),
      }),
    }),
    label: 'Authentication',
    icon: 'KeyRound',
    slash: { word: 'auth', aliases: ['bearer', 'basic', 'oauth', 'token'] },
    outline: { getPreview: ({ authType }) => labels[String(authType)] },
    suggestions: {
      1: valuesByKey({
        add_to: ['header', 'query'],
        algorithm: ['MD5', 'MD5-sess', 'SHA-256', 'SHA-256-sess'],
        signature_method: [
          'HMAC-SHA1',
          'HMAC-SHA256',
          'HMAC-SHA512',
          'RSA-SHA1',
          'RSA-SHA256',
          'RSA-SHA512',
          'PLAINTEXT',
        ],
      }),
    },
    notice,
    help: {
      text: [
        'Choose the kind in the header, and fill in its rows. An `Authorization` row among the headers holds over this block.',
        'Keep secrets out of the document: write a variable, and give it a private value in the environment.',
      ],
      example: 'username   {{user}}\npassword   {{password}}',
    },
  };
}
