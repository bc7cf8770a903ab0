/*
 * Gives streams their two places: a node in the response document, and a panel section for those
 * displaced from their card. Both find their connections in the shared store and draw them with
 * the same view. The node holds no more than an id, so it shows a note once the connection is
 * gone.
 */
import type { PluginContext } from '@pelmor/sdk/ui';
import { NodeViewWrapper, type ReactNodeViewProps } from '@tiptap/react';
import { Note } from '../response/Fold';
import { responsePart } from '../response/responseNodes';
import { removeConnection, STREAM_NODES, useConnections } from './connections';
import { LateStreamView } from './LateStreamView';

function StreamPart({ node }: ReactNodeViewProps) {
  // A node has the id attribute of its own kind only, and that is null until set. Connections of
  // other kinds compare with undefined, so they don't match.
  const connection = useConnections(({ all }) =>
    all.find(({ source }) => source.id === node.attrs[source.idField]),
  );
  return (
    <NodeViewWrapper className="font-sans text-ui leading-5 whitespace-normal">
      {connection ? (
        <LateStreamView key={connection.key} connection={connection} />
      ) : (
        <Note>This connection has ended. Send the request again to open another.</Note>
      )}
    </NodeViewWrapper>
  );
}

/**
 * Without a second argument this reads the store as it is now, for calls outside React;
 * `StillOpen` passes the hook's state and so renders on changes.
 */
const displacedIn = (tabId: string, { displaced } = useConnections.getState()) =>
  displaced.filter(({ source }) => source.section.tabId === tabId);

const StillOpen = ({ tabId }: { tabId: string }) =>
  displacedIn(tabId, useConnections()).map((connection) => (
    <LateStreamView
      key={connection.key}
      connection={connection}
      onRemove={() => removeConnection(connection)}
    />
  ));

export function registerStreams(context: PluginContext): void {
  for (const [idField, name] of Object.entries(STREAM_NODES))
    context.registerPelmorExtension(responsePart(name, { [idField]: null }, StreamPart));
  context.registerResponsePanelSection({
    id: 'still-open',
    label: 'Still open',
    component: StillOpen,
    hasResults: (tabId) => displacedIn(tabId).length > 0,
    subscribe: useConnections.subscribe,
  });
}
