/*
 * Spreads each block definition of a plugin over the places where the editor looks: node types,
 * names, outline, help, links, paste and slash menu. Node types and their parts are registered
 * first, then what belongs to each block, and last one slash group with the commands of all
 * blocks. Everything goes through the editor members or the scope, so it is taken back when the
 * plugin's scope ends.
 */
import type { BlockDefinition, EditorMembers, SlashCommand } from '@pelmor/sdk/ui';
import type { Node } from '@tiptap/core';
import type { Node as Block } from '@tiptap/pm/model';
import type { EditorView } from '@tiptap/pm/view';
import type { ReactNode } from 'react';
import { selectField } from '../../../core/editors/pelmor/fields/fieldCursor';
import { pasteOrchestrator } from '../../../core/editors/pelmor/paste/pasteOrchestrator';
import { sectionAt } from '../../../core/editors/pelmor/sections/sections';
import { askPlugin } from '../../askPlugin';
import { blockNotices } from '../../blockRegistries';
import type { PluginScope } from '../context/PluginScope';
import { insertBlocks } from './insertBlocks';

/**
 * Backticks in the help text mark code. Splitting at them puts the code at the odd places: text,
 * code, text.
 */
function Help({ label, help }: BlockDefinition): ReactNode {
  return (
    <div className="space-y-2 whitespace-normal">
      <p className="font-semibold">{label}</p>
      {help.text.map((paragraph) => (
        <p key={paragraph}>
          {paragraph.split('`').map((piece, index) =>
            index % 2 ? (
              // biome-ignore lint/suspicious/noArrayIndexKey: the pieces never change
              <code key={index} className="font-mono text-sm text-accent">
                {piece}
              </code>
            ) : (
              piece
            ),
          )}
        </p>
      ))}
      <pre className="overflow-x-auto rounded bg-code-bg p-2 font-mono text-sm">{help.example}</pre>
    </div>
  );
}

function slashCommands({ node: { name }, label, icon, slash }: BlockDefinition): SlashCommand[] {
  if (!slash) return [];
  const { word, aliases = [], create = () => ({ type: name }) } = slash;
  // Calls create only to learn the types of the blocks it would make, so create also runs when
  // nothing is inserted and must not change anything itself. If the plugin gives no answer, there
  // are no keys.
  const compareKeys = (section: readonly Block[]) =>
    askPlugin(`The block of "/${word}"`, () => [create(section)].flat().map(({ type }) => type)) ?? [];
  const action: SlashCommand['action'] = (editor) => {
    // create gets the blocks of the section around the cursor, so it can fit the new block to
    // those already there.
    const { blocks } = sectionAt(editor.state.doc, editor.state.selection.from);
    insertBlocks(editor, create(blocks.map(({ node }) => node)));
  };
  const words = { slash: `/${word}`, aliases: [word, ...aliases] };
  return [{ name: word, label, iconName: icon, ...words, singleton: true, compareKeys, action }];
}

/** A field takes one line. Copied blocks go their usual way, and a curl command to the plugin that reads it. */
function pasteInField(text: string, html: string, _block: unknown, view: EditorView): boolean {
  if (/^(block|linkblock|sectionblock):\/\/|^```pelm$/m.test(text)) return false;
  if (pasteOrchestrator.handlePatternText(view, text, html || undefined)) return true;
  const { tr, selection } = view.state;
  // A line break goes together with the blanks around it: "/users", a break and "  ?page=2" become
  // "/users?page=2". Text on a single line keeps its blanks.
  const line = text.includes('\n') ? text.replace(/\s*\n\s*/g, '') : text;
  // A slash, dot, colon or brace can't be part of a method, so "/users" or "{{host}}" goes into
  // the field that begins right after it, while "POST" stays here.
  const isAddressInMethod = selection.$from.parent.type.spec.field?.role === 'method' && /[/.:{]/.test(line);
  // A new request has its cursor in the method.
  if (isAddressInMethod) view.dispatch(selectField(tr, selection.$from.after()).insertText(line));
  else view.dispatch(tr.insertText(line).scrollIntoView());
  return true;
}

export function registerBlocks(
  scope: PluginScope,
  members: EditorMembers,
  title: string,
  blocks: BlockDefinition[],
  parts: Node[],
): void {
  for (const { node, singleton = node.name, columns, variables } of blocks)
    members.registerPelmorExtension(
      node.extend({
        // Called for each node type in the schema, so the name test keeps these settings on the
        // block's own type. Unless the definition sets singleton, it is the node's name.
        extendNodeSchema: ({ name }) => (name === node.name ? { singleton, columns, variables } : {}),
      }),
    );
  for (const part of parts) members.registerPelmorExtension(part);
  for (const block of blocks) {
    const { node, label, icon, suggestions, outline, notice } = block;
    const type = node.name;
    members.registerNodeDisplayNames({ [type]: label });
    members.registerBlockOutlineMeta({ [type]: { label, icon, ...outline } });
    members.registerBlockHelp({ [type]: () => <Help {...block} /> });
    members.registerLinkableNodeTypes([type]);
    members.paste.registerBlockOwner({
      blockType: type,
      allowExtensions: true,
      handlePasteInside: pasteInField,
    });
    if (suggestions) members.registerTableSuggestions(type, suggestions);
    // Registered with the scope directly, which removes the notice when the plugin is unloaded.
    if (notice) scope.register(`the notice of "${type}"`, () => blockNotices.set(type, notice));
  }
  // Blocks without a slash entry add no command. The group carries the plugin's id as its name, so
  // a command that the plugin adds later by itself joins this group.
  members.addPelmorSlashGroup({ name: scope.id, title, commands: blocks.flatMap(slashCommands) });
}
