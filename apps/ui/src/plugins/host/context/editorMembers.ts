/*
 * Builds the object through which one plugin reaches the editor: it adds slash commands,
 * extensions, block details and paste handling, and reads the active editor. A member that
 * registers through the scope hands over a function that undoes its work; the scope runs these
 * last to first when it ends, and ignores registrations after that. The state lies in the
 * enhancement store and in shared registries, not in the object built here. Helpers that call
 * editorParts answer at once from parts loaded elsewhere, while those with an import of their own
 * fetch their code when called.
 */
import type { EditorMembers, SlashCommand, SlashGroup } from '@pelmor/sdk/ui';
import { NodeViewWrapper } from '@tiptap/react';
import { useEditorStore } from '../../../core/drafts/useEditorStore';
import { BlockHelpTooltip } from '../../../core/editors/pelmor/blocks/BlockHelpTooltip';
import { RequestBlockHeader } from '../../../core/editors/pelmor/blocks/RequestBlockHeader';
import { pasteOrchestrator } from '../../../core/editors/pelmor/paste/pasteOrchestrator';
import { previewProseClasses, proseClasses } from '../../../core/editors/pelmor/proseClasses';
import { usePelmorEditorStore } from '../../../core/editors/pelmor/usePelmorEditorStore';
import { registerCustomVariableHighlighter } from '../../../core/editors/pelmor/variables/variableValues';
import { blockDecorations } from '../../../core/editors/pelmor/views/blockDecorations';
import { blockView, drawBlockNow } from '../../../core/editors/pelmor/views/blockView';
import { useActiveEditorStore } from '../../../core/editors/useActiveEditorStore';
import { Table, TableBody, TableCell, TableRow } from '../../../core/elements/Table';
import { extensionLogger } from '../../../core/log/Logger';
import {
  blockHelpRegistry,
  blockOutlineMeta,
  linkableNodeTypes,
  nodeDisplayNames,
  tableSuggestions,
} from '../../blockRegistries';
import {
  curlAuthParsers,
  curlHeaderExtenders,
  curlImporters,
  getCurlAuthParsers,
  getCurlHeaderExtenders,
} from '../../curlRegistries';
import type { Registry } from '../../Registry';
import { extensionOwners, useEditorEnhancementStore } from '../../useEditorEnhancementStore';
import { CodeEditor, editorParts } from '../lateEditorParts';
import { withoutItem } from './addContribution';
import type { PluginScope } from './PluginScope';

/**
 * A function and not a snapshot, so each call reads the state of that moment.
 */
const store = useEditorEnhancementStore.getState;

/**
 * The given function must return a new array and leave the old one as it is, or readers that
 * compare by identity would miss the change.
 */
const changeSlashGroups = (change: (groups: SlashGroup[]) => SlashGroup[]) =>
  useEditorEnhancementStore.setState({ pelmorSlashGroups: change(store().pelmorSlashGroups) });

/**
 * "pelmor" gives the rich text editor, and any other kind the active code editor in a small
 * wrapper. The result is empty when there is no such editor, so callers must allow for that.
 */
function getActiveEditor(kind: string) {
  if (kind === 'pelmor') return usePelmorEditorStore.getState().editor;
  const { editor } = useActiveEditorStore.getState().activeEditor;
  // getText reads the document when it is called, so a wrapper that is kept follows later edits.
  return editor && { getText: () => editor.state.doc.toString(), _view: editor };
}

/**
 * Parses with the schema of the open editor, so that the nodes can be put into it. Without an open
 * editor there is no schema and it throws; missing text is parsed as empty.
 */
function parsePelm(text?: string) {
  const { editor } = usePelmorEditorStore.getState();
  if (!editor) throw new Error('No active editor found.');
  return editorParts().parseMarkdown(text ?? '', editor.schema);
}

export const expandLinkedBlocksInDoc: EditorMembers['helpers']['expandLinkedBlocksInDoc'] = async (
  document,
) => (await import('../expandLinkedBlocks')).expandLinkedBlocksInDoc(document);

export function editorMembers(scope: PluginScope): EditorMembers {
  const { id } = scope;
  // Makes each key a registration of its own, undone by what the registry returns for it. An empty
  // object registers nothing.
  function setAll<Value>(what: string, registry: Registry<Value>, entries: Record<string, Value>): void {
    for (const [key, value] of Object.entries(entries))
      scope.register(`${what} for "${key}"`, () => registry.set(key, value));
  }
  const isOwnGroup = ({ name }: SlashGroup) => name === id;
  /** The menu reads all commands for every query, so a broken one would close it for all others. */
  const isUsable = (command?: SlashCommand) => {
    // The optional chaining lets a null or undefined command be refused with a warning like an
    // incomplete one, instead of throwing.
    const isComplete = typeof command?.label === 'string' && typeof command.action === 'function';
    if (!isComplete)
      extensionLogger.warn(
        `Plugin "${id}" registered slash command "${command?.name}" without a label or action; skipping`,
      );
    return isComplete;
  };

  return {
    addPelmorSlashGroup(given) {
      // The copy drops unusable commands and leaves the plugin's object alone. It is also new at
      // each call, so the undo below, which compares by identity, removes just this group.
      const group = { ...given, commands: (given.commands ?? []).filter(isUsable) };
      scope.register(`the slash group "${group.name}"`, () => {
        store().addPelmorSlashGroup(group);
        return () => changeSlashGroups((groups) => withoutItem(groups, group));
      });
    },
    getPelmorSlashGroups: () => store().pelmorSlashGroups,
    addPelmorSlashCommand(command) {
      // Refused before the scope is asked, so a broken command leaves neither a group nor an undo
      // step behind.
      if (!isUsable(command)) return;
      scope.register(`the slash command "${command.name}"`, () => {
        // The first command makes a group under the plugin's id, and later ones join it: adding
        // "a" and then "b" gives one group with both. The group is found and replaced in the same
        // synchronous step, so indexOf does find it; for -1, with would overwrite the last group.
        // A copy takes its place, which keeps the order of the menu.
        const own = store().pelmorSlashGroups.find(isOwnGroup);
        if (!own) store().addPelmorSlashGroup({ name: id, title: id, commands: [command] });
        else
          changeSlashGroups((groups) =>
            groups.with(groups.indexOf(own), { ...own, commands: [...own.commands, command] }),
          );
        // Goes by name, since each added command has replaced the group by a copy. The whole group
        // goes with the first undo that runs, and later ones find nothing left to remove.
        return () => changeSlashGroups((groups) => groups.filter((group) => !isOwnGroup(group)));
      });
    },
    registerPelmorExtension(extension) {
      scope.register(`the editor extension "${extension.name}"`, () => {
        // The owner is noted before the store changes, so whoever reacts to the new extension can
        // already look up its plugin.
        extensionOwners.set(extension, id);
        store().addPelmorExtension(extension);
        // Removes by identity, so another extension with the same name stays.
        return () =>
          useEditorEnhancementStore.setState({
            pelmorExtensions: withoutItem(store().pelmorExtensions, extension),
          });
      });
    },
    unregisterPelmorExtension: store().removePelmorExtension,
    registerCodeEditorExtension(extension) {
      scope.register('a code editor extension', () => {
        extensionOwners.set(extension, id);
        store().addCodeEditorExtension(extension);
        return () => store().removeCodeEditorExtension(extension);
      });
    },
    unregisterCodeEditorExtension: store().removeCodeEditorExtension,
    // The registry holds a flag for each type, so a list such as ["table"] becomes { table: true
    // }. A type given twice is still one entry.
    registerLinkableNodeTypes: (types) =>
      setAll('linking', linkableNodeTypes, Object.fromEntries(types.map((type) => [type, true]))),
    registerNodeDisplayNames: (names) => setAll('a display name', nodeDisplayNames, names),
    registerBlockOutlineMeta: (meta) => setAll('an outline entry', blockOutlineMeta, meta),
    registerBlockHelp: (help) => setAll('help', blockHelpRegistry, help),
    registerTableSuggestions: (type, suggestions) =>
      setAll('table suggestions', tableSuggestions, { [type]: suggestions }),
    registerVariableHighlighter: registerCustomVariableHighlighter,
    project: { getActiveEditor: getActiveEditor as EditorMembers['project']['getActiveEditor'] },
    helpers: {
      parsePelm,
      loadDocumentFormat: async () => (await import('../documentFormat')).documentFormat(),
      expandLinkedBlocksInDoc,
      // The parts are looked up at each call and not when this object is built, so a plugin can be
      // set up before they have loaded.
      prosemirrorToMarkdown: (json, schema) => editorParts().prosemirrorToMarkdown(json, schema),
      getPelmorExtensions: () => editorParts().pelmorExtensions,
      useEditorStore,
    },
    ui: {
      getProseClasses: () => proseClasses,
      getPreviewProseClasses: () => previewProseClasses,
      blockView,
      drawBlockNow,
      blockDecorations,
      components: {
        CodeEditor,
        RequestBlockHeader,
        BlockHelpTooltip,
        NodeViewWrapper,
        Table,
        TableBody,
        TableRow,
        TableCell,
      },
    },
    paste: {
      registerBlockOwner: (owner) =>
        scope.register(`the owner of "${owner.blockType}"`, () =>
          pasteOrchestrator.registerBlockOwner(owner.blockType, owner, id),
        ),
      // The orchestrator returns the undo itself, and the arrow function passes it on to the
      // scope. The same holds for block owners and pattern handlers.
      registerBlockExtension: (extension) =>
        scope.register(`a paste extension for "${extension.blockType}"`, () =>
          pasteOrchestrator.registerBlockExtension(extension, id),
        ),
      registerPatternHandler: (handler) =>
        scope.register('a paste handler', () => pasteOrchestrator.registerPatternHandler(handler, id)),
      registerCurlImporter(importer) {
        scope.register('a curl importer', () => {
          // Importers are kept as the functions themselves, so a plugin can add several, and each
          // undo removes its own.
          curlImporters.add(importer);
          return () => curlImporters.delete(importer);
        });
      },
      // The code for the report is fetched at the first report, and its arguments go on unchanged.
      reportCurl: async (...report) =>
        (await import('../../../core/import/reportPastedCurl')).reportPastedCurl(...report),
      // Stored under the plugin's id and not as a list, so a second call by the same plugin writes
      // to the same key. The credentials parser below works alike.
      registerCurlHeaderExtender: (extender) =>
        setAll('curl headers', curlHeaderExtenders, { [id]: extender }),
      registerCurlAuthParser: (parser) => setAll('curl credentials', curlAuthParsers, { [id]: parser }),
      getCurlHeaderExtenders,
      getCurlAuthParsers,
    },
  };
}
