/*
 * Draws the controls that choose a query's schema, and the line below the query that tells its
 * state. The choice is kept in attributes of the block's body node, so making one edits the
 * document, while the schema itself is loaded and held by `./schemas`. Each action finds the
 * block's place again before it writes.
 */
import type { BlockViewProps } from '@pelmor/sdk/ui';
import { type ReactNode, useEffect } from 'react';
import { operationTypeOf } from '../shared/readGraphqlRequest';
import { context } from './pluginContext';
import { isOutsideProject, loadFromFile, loadFromServer, sourceOf, useSchema } from './schemas';

const schemaFiles = [{ name: 'GraphQL schemas', extensions: ['graphql', 'graphqls', 'gql', 'json'] }];
/**
 * `setSource` spreads this first, so a new source clears the other kind, and an empty one clears
 * everything.
 */
const noSource = { schemaUrl: null, schemaFilePath: null, schemaFileName: null };

/** The block as it is now: a header is drawn a moment after its content has changed. */
function locate({ editor, getPos }: BlockViewProps) {
  // A view may outlive its editor or its block. The result is then undefined, and callers do
  // nothing.
  const pos = editor.isDestroyed ? undefined : getPos();
  const address = pos === undefined ? null : editor.state.doc.nodeAt(pos + 1);
  if (pos === undefined || !address) return undefined;
  // The address is the first child, at `pos + 1`, and the body follows it. With the block at 10
  // and an address of size 5, the body is at 16.
  return { pos, address: address.textContent.trim(), bodyPos: pos + 1 + address.nodeSize };
}

function setSource(view: BlockViewProps, source: Record<string, string>): void {
  const bodyPos = locate(view)?.bodyPos;
  if (bodyPos === undefined) return;
  const { tr, doc } = view.editor.state;
  // Setting an attribute moves nothing, so `bodyPos` holds for the whole loop. Equal values add no
  // step, and choosing the same source again dispatches nothing.
  for (const [name, value] of Object.entries({ ...noSource, ...source }))
    if (doc.nodeAt(bodyPos)?.attrs[name] !== value) tr.setNodeAttribute(bodyPos, name, value);
  if (tr.docChanged) view.editor.view.dispatch(tr);
}

/** Always at the block's address: a `schemaUrl` that somebody else wrote must not get the section's credentials. */
function askServer(view: BlockViewProps): void {
  const block = locate(view);
  if (!block) return;
  setSource(view, { schemaUrl: block.address });
  // `block.pos` is still right after `setSource`, which changes attributes but no sizes.
  void loadFromServer(view.editor, block.pos, block.address);
}

async function chooseFile(view: BlockViewProps): Promise<void> {
  const file = await context.blocks.chooseFile(schemaFiles);
  if (!file) return;
  // Read here at once, because the status line never reads a file outside the project by itself.
  void loadFromFile(view.editor, file.filePath);
  setSource(view, { schemaFilePath: file.filePath, schemaFileName: file.filename });
}

/** In the header of `gqlquery`: the kind of operation, and where the schema comes from. */
export function QueryActions(view: BlockViewProps): ReactNode {
  const { Action, Select, isReadOnly } = context.blocks;
  // Child 0 is the address, child 1 the body that carries the source.
  const body = view.node.child(1);
  const source = sourceOf(body);
  const choose = (choice: string) => {
    if (choice === 'server') askServer(view);
    else if (choice === 'file') void chooseFile(view);
    else setSource(view, {});
  };
  // For a server this asks the address that the block has now and stores it, even if the source
  // named another.
  const reload = () => (source?.kind === 'file' ? loadFromFile(view.editor, source.place) : askServer(view));
  return (
    <>
      <span className="mr-1 rounded bg-active px-1.5 text-xs font-medium text-text">
        {operationTypeOf(body.toJSON())}
      </span>
      {!isReadOnly(view) && (
        <Select
          label="Load"
          value="Schema"
          options={{ server: 'From the server', file: 'From a file…', ...(source && { none: 'Remove' }) }}
          onChange={choose}
        />
      )}
      {!isReadOnly(view) && source && <Action onClick={reload}>Reload</Action>}
    </>
  );
}

/** Below the query. A file of the project is read when the block is drawn; a server is asked only by a click. */
export function SchemaStatus(view: BlockViewProps): ReactNode {
  const { editor, node } = view;
  const source = sourceOf(node);
  const loaded = useSchema(editor, node);
  const file = source?.kind === 'file' ? source.place : undefined;
  const isOutside = file !== undefined && isOutsideProject(file);
  // Only a file of the project, in a block that can be edited, is read unasked. A load that is
  // under way or has failed counts as `loaded` too, so an error isn't tried again at every
  // drawing.
  const unreadFile = loaded || isOutside || context.blocks.isReadOnly(view) ? undefined : file;
  useEffect(() => {
    if (unreadFile) void loadFromFile(editor, unreadFile);
  }, [editor, unreadFile]);
  // Stands after the hooks, which React must meet in the same order at each drawing.
  if (!source) return null;

  // Names with two underscores belong to introspection itself. Built-in scalars such as `String`
  // are counted.
  const types = Object.keys(loaded?.schema?.getTypeMap() ?? {}).filter((name) => !name.startsWith('__'));
  const state = loaded?.loading ? 'Loading…' : loaded ? `${types.length} types` : 'Not loaded';
  return (
    <div
      role="status"
      className="flex flex-wrap gap-x-2 border-t border-border-subtle px-3 py-1 font-sans text-sm text-text-muted"
    >
      Schema
      <span className="min-w-0 font-mono wrap-anywhere text-text">{source.place}</span>
      {isOutside && <span className="text-warning">Outside the project</span>}
      {loaded?.error ? <span className="wrap-anywhere text-error select-text">{loaded.error}</span> : state}
    </div>
  );
}
