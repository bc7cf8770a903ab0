/*
 * Defines how an MCP request is shown and edited: an address field above an operation block, which
 * has a select, a row for the name, and JSON arguments. `subjectOf` decides from the chosen
 * operation whether the row and the arguments appear. The picker of the row loads its choices with
 * `listSubjects` and writes the chosen name, and sometimes example arguments, into the attributes
 * of the node.
 */
import { valueToText } from '@pelmor/sdk';
import type { BlockViewProps, PluginContext } from '@pelmor/sdk/ui';
import { useState } from 'react';
import { OPERATION_LABELS, type Subject, subjectOf } from '../shared/operations';
import { type Listed, listSubjects } from './listSubjects';

/**
 * Good for comparing only, since it also removes the spaces inside JSON strings.
 */
const withoutSpace = (text: string) => text.replace(/\s/g, '');

export function registerBlocks(context: PluginContext): void {
  const kit = context.blocks;

  // Has to be the same function from one render to the next, or React would mount the row anew and
  // lose `picked`. That is why it is declared here, outside `Above`.
  function SubjectRow({ subject, ...properties }: BlockViewProps & { subject: Subject }) {
    const { node, updateAttributes } = properties;
    const { noun, attribute, argumentsField } = subject;
    const [picked, setPicked] = useState<Listed>();
    const name = valueToText(node.attrs[attribute] ?? '');
    const isReadOnly = kit.isReadOnly(properties);

    function pick() {
      // `load` fills it and `onPick` reads it, so each opening of the picker compares with the
      // list it has just shown.
      let all: Listed[] = [];
      void kit.pick({
        title: OPERATION_LABELS[subject.listedBy],
        placeholder: `Search ${noun}s`,
        async load() {
          all = await listSubjects(context, properties, subject);
          return all;
        },
        onPick(row) {
          // The body may be replaced if it is empty, `{}`, or equal to an example from this list
          // or from the earlier pick. After picking a tool with the example `{"id": ""}`, picking
          // another replaces that body; once it is edited to `{"id": "7"}`, it stays unless it
          // equals another example.
          const untouched = [
            '',
            '{}',
            ...[...all, ...(picked ? [picked] : [])].map(({ example }) => withoutSpace(example)),
          ];
          // Undefined for a resource, which has no `argumentsField`, so its pick leaves the body
          // alone.
          const isUntouched =
            argumentsField && untouched.includes(withoutSpace(valueToText(node.attrs.body ?? '')));
          setPicked(row);
          updateAttributes({ [attribute]: row.label, ...(isUntouched && { body: row.example }) });
        },
      });
    }

    return (
      <>
        <div className="flex h-9 items-center gap-3 pr-1.5 pl-3 text-ui text-text-muted">
          <span className="capitalize">{noun}</span>
          <NameField
            noun={noun}
            name={name}
            isReadOnly={isReadOnly}
            onChange={(typed) => updateAttributes({ [attribute]: typed })}
          />
          {!isReadOnly && (
            <kit.Action aria-haspopup="dialog" onClick={pick}>
              Pick…
            </kit.Action>
          )}
        </div>
        {picked?.label === name && picked.hint && (
          <div className="line-clamp-4 px-3 pb-2 text-sm whitespace-normal text-text-muted select-text">
            {picked.hint}
          </div>
        )}
      </>
    );
  }

  const operation = kit.codeNode({
    name: 'mcp-operation',
    isPart: true,
    title: 'Operation',
    attributes: { operation: 'list_tools', toolName: '', resourceUri: '', promptName: '' },
    lang: 'json',
    // `list_tools` has no subject and `read_resource` has no `argumentsField`, so neither shows
    // the code.
    showsCode: ({ attrs }) => Boolean(subjectOf(attrs.operation)?.argumentsField),
    Above(properties) {
      const subject = subjectOf(properties.node.attrs.operation);
      return subject && <SubjectRow {...properties} subject={subject} />;
    },
    Actions: (properties) => (
      <kit.Select
        label="Operation"
        value={String(properties.node.attrs.operation)}
        options={OPERATION_LABELS}
        readOnly={kit.isReadOnly(properties)}
        onChange={(chosen) => properties.updateAttributes({ operation: chosen })}
      />
    ),
  });

  kit.register(
    'MCP',
    [
      {
        node: kit.node({ name: 'mcp-request', content: 'mcpurl mcpOperation' }),
        label: 'MCP Request',
        icon: 'Plug',
        slash: { word: 'mcp', aliases: ['tool'] },
        outline: { getPreview: (_attributes, text) => text },
        help: {
          text: [
            'One operation on an MCP server that speaks Streamable HTTP. Type a name, or pick it from the list of the server.',
            'Arguments are JSON. Headers and authentication of the section are sent along.',
          ],
          example: '{{baseUrl}}/mcp\nCall tool  get_order\n{ "id": "{{orderId}}" }',
        },
      },
    ],
    [
      kit.fieldNode('mcpurl', { role: 'address', hint: 'https://host/mcp' }),
      // A content expression can't name a type with a hyphen.
      operation.extend({ group: 'mcpOperation' }),
    ],
  );
  context.registerNodeDisplayNames({ 'mcp-operation': 'Arguments' });
}

/** The document answers an edit a moment later; a field that waited for it would lose its cursor. */
function NameField({
  noun,
  name,
  isReadOnly,
  onChange,
}: {
  noun: string;
  name: string;
  isReadOnly: boolean;
  onChange(name: string): void;
}) {
  // `given` is the name last received from the node, `typed` is what the field shows.
  const [{ given, typed }, setTexts] = useState({ given: name, typed: name });
  // Runs while rendering: React discards this pass and renders again at once. Both texts are then
  // equal to `name`, so it doesn't repeat.
  if (given !== name) setTexts({ given: name, typed: name });
  return (
    <input
      aria-label={noun}
      value={typed}
      readOnly={isReadOnly}
      spellCheck={false}
      onChange={({ target: { value } }) => {
        // `given` keeps the old name on purpose. Typing "a" into an empty field leaves `given` and
        // `name` both empty, so "a" stays visible until the node answers with it.
        setTexts({ given, typed: value });
        onChange(value);
      }}
      className="h-7 min-w-0 flex-1 rounded bg-transparent px-1 font-mono text-base text-text"
    />
  );
}
