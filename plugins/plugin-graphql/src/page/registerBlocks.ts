/*
 * Registers the blocks in which a GraphQL request is written, and how they appear in the outline.
 * A query holds its address, its body and at most one block of variables, in this order; the
 * schema controls rely on the body being the second child. Address and body are registered apart
 * from the two blocks that have a slash word.
 */
import type { BlockDefinition, PluginContext } from '@pelmor/sdk/ui';
import { QueryActions, SchemaStatus } from './SchemaControls';
import { useQueryExtensions, useQueryValidator } from './useQueryEditor';

export function registerBlocks(context: PluginContext): void {
  const kit = context.blocks;
  const query: BlockDefinition = {
    node: kit.node({ name: 'gqlquery', content: 'gqlurl gqlbody gqlvariables?', Actions: QueryActions }),
    label: 'GraphQL',
    icon: 'Hexagon',
    slash: { word: 'graphql', aliases: ['gql', 'mutation', 'subscription'] },
    outline: { transparent: true },
    help: {
      text: [
        'A query, mutation or subscription, and the address that it is sent to. Headers and authentication of the section go with it.',
        "`/gql-variables` adds a block for the values of the operation's `$variables`.",
        '"Schema" asks the server for its schema, or reads an SDL or JSON file. Fields are then completed and mistakes marked; a marked query is sent all the same.',
      ],
      example: '{{baseUrl}}/graphql\n\nquery Order($id: ID!) {\n  order(id: $id) { state }\n}',
    },
  };
  const variables: BlockDefinition = {
    node: kit.codeNode({ name: 'gqlvariables', lang: 'json' }),
    label: 'GraphQL Variables',
    icon: 'Variable',
    slash: { word: 'gql-variables', aliases: ['graphql-variables'] },
    help: {
      text: [
        "The values of the operation's `$variables`, as JSON. Comments aren't sent. Between quotes, a `{{name}}` may hold any text.",
      ],
      example: '{\n  "id": "{{orderId}}"\n}',
    },
    // A linked block or file also silences the notice, since the request may come from there. The
    // check looks at the types in the section, not at whether the variables stand within the
    // query.
    notice: (_, section) =>
      section.some(({ type }) => ['gqlquery', 'linkedBlock', 'linkedFile'].includes(type.name))
        ? undefined
        : "These variables aren't sent: the section has no GraphQL request.",
  };
  // The `schema…` attributes of `gqlbody` are the ones that the schema controls write, so their
  // names must agree. Null in all of them means that no source is chosen.
  kit.register(
    'GraphQL',
    [query, variables],
    [
      kit.fieldNode('gqlurl', { role: 'address', hint: 'https://example.com/graphql' }),
      kit.codeNode({
        name: 'gqlbody',
        isPart: true,
        title: null,
        lang: 'graphql',
        attributes: { operationType: null, schemaUrl: null, schemaFilePath: null, schemaFileName: null },
        useExtensions: useQueryExtensions,
        useValidateFn: useQueryValidator,
        Body: SchemaStatus,
      }),
    ],
  );
  context.registerNodeDisplayNames({ gqlbody: 'GraphQL Query' });
  context.registerBlockOutlineMeta({
    gqlurl: { asSectionField: (_, value) => ({ field: 'urlText', value }) },
    gqlbody: {
      label: 'GraphQL',
      icon: 'Hexagon',
      // Runs from the first word character to a brace, a parenthesis or the end of the line:
      // `query Order($id: ID!) {` gives "query Order", and `{ orders { id } }` gives "orders ". An
      // empty body has no preview.
      getPreview: ({ body }) => /\w[^{(\n]*/.exec(String(body ?? ''))?.[0],
    },
  });
}
