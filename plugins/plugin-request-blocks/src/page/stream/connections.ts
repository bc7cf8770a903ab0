import type { maskerOf } from '@pelmor/sdk';
import type { FollowedSection, PageResponse, StreamOptions } from '@pelmor/sdk/ui';
import { create } from 'zustand';
import { context } from '../pluginContext';
import { asResponseDocument } from '../response/buildResponseDocument';
import { Connection } from './Connection';
import { LateStreamView } from './LateStreamView';
import { reportChecks } from './reportChecks';

/** The node of each kind of stream, by the attribute that holds its id. */
export const STREAM_NODES = {
  wsId: 'websocket-stream',
  grpcId: 'grpc-stream',
  subscriptionId: 'graphql-stream',
};

const CONNECTED_BY = {
  wsId: 'pelmor-websocket',
  grpcId: 'pelmor-grpc',
  subscriptionId: 'pelmor-graphql',
};

interface Connections {
  all: readonly Connection[];
  /** Those that were open when another response took the place of their card. */
  displaced: readonly Connection[];
}

/** These outlive this module, when the plugins are reloaded. One that was updated meanwhile must still know the fields. */
const begin = () => ({
  useConnections: create<Connections>()(() => ({ all: [], displaced: [] })),
  /** What was typed for a section's address outlives the connection too. */
  drafts: new Map<string, string>(),
});

const slot = Symbol.for('pelmor.streams');
const shared = globalThis as { [slot]?: ReturnType<typeof begin> };
shared[slot] ??= begin();
const { drafts } = shared[slot];
export const { useConnections } = shared[slot];
const draftKey = ({ tabId, index }: FollowedSection, url: string) => `${tabId} ${index} ${url}`;

export function removeConnection(connection: Connection): void {
  const { typed, source } = connection;
  if (typed !== undefined && source.section.place() !== 'closed')
    drafts.set(draftKey(source.section, source.url), typed);
  connection.close();
  connection.isRemoved = true;
  connection.source.section.stop();
  const others = (list: readonly Connection[]) => list.filter((other) => other !== connection);
  useConnections.setState(({ all, displaced }) => ({ all: others(all), displaced: others(displaced) }));
}

/** The others go on while the plugins are reloaded. */
export function closeStreamsOf(changed: string[]): void {
  for (const connection of useConnections.getState().all) {
    const ids = ['pelmor-request-blocks', CONNECTED_BY[connection.source.idField]];
    if (ids.some((id) => changed.includes(id))) connection.close('Its plugin was updated or switched off');
  }
}

function followPlace(connection: Connection): void {
  const place = connection.source.section.place();
  const { displaced } = useConnections.getState();
  if (place === 'closed' || (place === 'displaced' && connection.hasEnded)) removeConnection(connection);
  else if (place === 'displaced' && !displaced.includes(connection))
    useConnections.setState({ displaced: [...displaced, connection] });
}

/** What was typed for the section before it was sent again, perhaps to another address. */
const replaced = new WeakMap<PageResponse, string>();

/** Closes the connection of a section that was sent again. True when the response was a mere repeat, and is dealt with. */
export async function settleEarlierConnection(response: PageResponse): Promise<boolean> {
  const tabId = await context.response.getCurrentTabId();
  const earlier = useConnections
    .getState()
    .all.find(
      ({ source: { section } }) => section.tabId === tabId && section.index === response.__sectionIndex,
    );
  if (response.statusMessage === 'duplicate-suppressed') {
    if (earlier) await context.openPelmorTab('Response', earlier.source.responseDoc);
    else await context.response.setError(tabId, 'The request was sent twice at once. Run it again.');
    return true;
  }
  if (earlier) {
    if (earlier.typed !== undefined) replaced.set(response, earlier.typed);
    removeConnection(earlier);
  }
  return false;
}

/** Connects here, never in a view: folding a card or changing tabs must lose and repeat nothing. */
export async function showStream(
  response: PageResponse,
  options: StreamOptions,
  mask: ReturnType<typeof maskerOf>,
): Promise<void> {
  const idField = (['wsId', 'grpcId', 'subscriptionId'] as const).find((name) => response[name]);
  const id = idField && response[idField];
  if (!id) throw new Error('The response names no connection.');
  const url = mask.url(response.url);
  const responseDoc = asResponseDocument(response, { statusMessage: options.title, url, [idField]: id }, [
    { type: STREAM_NODES[idField], attrs: { [idField]: id } },
  ]);
  const section = context.response.followSection(responseDoc, () => followPlace(connection));
  const connection = new Connection(
    { idField, id, url, responseDoc, section },
    options,
    replaced.get(response) ?? drafts.get(draftKey(section, url)),
  );
  drafts.delete(draftKey(section, url));
  // The same subscription from another section has the same id, and the core has ended the earlier one.
  for (const earlier of useConnections.getState().all)
    if (earlier.source.id === id) removeConnection(earlier);
  useConnections.setState(({ all }) => ({ all: [...all, connection] }));
  reportChecks(connection, response, mask);
  connection.controls = options.connect(connection);
  void LateStreamView.preload();
  await context.openPelmorTab(options.title, responseDoc);
}
