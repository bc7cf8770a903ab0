import type { BlockDefinition, BlockKit, BlockViewProps } from '@pelmor/sdk/ui';
import type { Node } from '@tiptap/pm/model';
import { changedConfig, OAUTH2_PANEL_HEIGHT, OAuth2Panel } from '../oauth2/OAuth2Panel';
import { changeAuth, goToValue, keepOutOfNames, leaveValue, nameOf, oauth2Of } from './authCommands';
import { authKinds, grantLabels, hasRow, kindOf, letsInheritedIn, unsentKinds } from './authKinds';
import { valuesByKey } from './cellSuggestions';

const labels = Object.fromEntries(Object.entries(authKinds).map(([kind, { label }]) => [kind, label]));

function notice(block: Node, section: readonly Node[]): string | undefined {
  const kind = kindOf(block);
  if (!Object.hasOwn(authKinds, kind))
    return `${unsentKinds.get(kind) ?? `"${kind}"`} authentication can't be sent. Choose another kind.`;
  const first = section.find(({ type, attrs }) => type === block.type && !attrs.importedFrom);
  if (first && first !== block) return "These credentials aren't sent: the section has others above.";
  const stray = block.firstChild?.children.map(nameOf).find((name) => name && !hasRow(kind, name));
  return stray && `"${stray}" isn't sent: ${labels[kind]} has no row of that name.`;
}

function Body(properties: BlockViewProps) {
  const config = oauth2Of(properties.node);
  if (config) return <OAuth2Panel {...properties} config={config} />;
  return (
    letsInheritedIn(properties.node) && (
      <div className="truncate px-3 text-ui/7 text-text-muted">
        Uses the authentication that the folder hands down, if it has one.
      </div>
    )
  );
}

function bodyHeight(block: Node): number {
  if (kindOf(block) === 'oauth2') return OAUTH2_PANEL_HEIGHT;
  return letsInheritedIn(block) ? 28 : 0;
}

export function authBlock(kit: BlockKit): BlockDefinition {
  const Actions = (properties: BlockViewProps) => {
    const grant = oauth2Of(properties.node)?.grantType;
    const readOnly = kit.isReadOnly(properties);
    return (
      <>
        <kit.Select
          label="Kind of authentication"
          value={unsentKinds.get(kindOf(properties.node)) ?? kindOf(properties.node)}
          options={labels}
          readOnly={readOnly}
          onChange={(authType) => changeAuth(kit, properties, { authType })}
        />
        {grant !== undefined && (
          <kit.Select
            label="Grant"
            value={grant}
            options={grantLabels}
            readOnly={readOnly}
            onChange={(grantType) => changeAuth(kit, properties, changedConfig(properties, { grantType }))}
          />
        )}
      </>
    );
  };
  const node = kit.node({
    name: 'auth',
    content: 'table?',
    attributes: { authType: 'inherit', oauth2Config: null },
    Actions,
    Body,
    bodyHeight,
  });
  return {
    node: node.extend({
      addKeyboardShortcuts: () => ({
        Enter: ({ editor }) => goToValue(kit, editor, 1),
        Tab: ({ editor }) => goToValue(kit, editor, 1),
        'Shift-Tab': ({ editor }) => goToValue(kit, editor, -1),
        ArrowLeft: ({ editor }) => leaveValue(editor),
      }),
      addProseMirrorPlugins() {
        return [keepOutOfNames(kit, this.editor)];
      },
    }),
    label: 'Authentication',
    icon: 'KeyRound',
    // Credentials are sent whole.
    columns: { labels: [], enabled: false },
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
        'OAuth 2 keeps its token in the runtime variables of the environment. Blocks with the same variable prefix share it: give each server a prefix of its own.',
        'Keep secrets out of the document: write a variable, and give it a private value in the environment.',
      ],
      example: 'username   {{user}}\npassword   {{password}}',
    },
  };
}
