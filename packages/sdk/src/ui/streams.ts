// The stream view, which `pelmor-request-blocks` offers to the plugins of protocols whose connections stay open.
import type { ArgsOf, sessionEvents } from '@pelmor/contract';
import type { IconComponent } from './contributions';
import type { PageResponse } from './requests';

export type StreamState = 'Connecting' | 'Open' | 'Paused' | 'Closed' | 'Failed';
export type StreamEntryKind = 'sent' | 'received' | 'event' | 'error';

/** What a protocol tells the view. Once the state is "Closed" or "Failed", the stream takes and hears nothing more. */
export interface Stream {
  readonly state: StreamState;
  /** Bytes are shown in hexadecimal. `isSelected` opens the message, as for a call's only answer. */
  add(kind: StreamEntryKind, data: string | Uint8Array, options?: { isSelected?: boolean }): void;
  /** `detail` stands beside the state; `status` replaces the title of the response's card; `isSuccess` keeps its dot green. */
  setState(state: StreamState, about?: { detail?: string; status?: string; isSuccess?: boolean }): void;
  /** Hears one of the core's events, for this connection only. */
  on<Name extends keyof typeof sessionEvents>(
    name: Name,
    listener: (payload: ArgsOf<(typeof sessionEvents)[Name]>[0]) => void,
  ): void;
}

export interface StreamAction {
  label: string;
  icon: IconComponent;
  run(): unknown;
}

export interface StreamControls {
  /** The bar's buttons until the stream has ended; asked at every change. */
  actions(): StreamAction[];
  /** Ends the connection, as when its tab closes. */
  close(): unknown;
  /** Without it there is no editor. It lists the message itself, or rejects with the reason why it wasn't sent. */
  send?(text: string): Promise<void>;
}

export interface StreamOptions {
  /** Names the protocol on the response's card. */
  title: string;
  /** The editor's first text. */
  draft?: string;
  /** Called once, whether or not a view shows the stream. */
  connect(stream: Stream): StreamControls;
}

/** What `helpers.from('pelmor-request-blocks')` gives. */
export interface StreamHelpers {
  /** For a response handler: shows a response that has a `wsId`, `grpcId` or `subscriptionId`. */
  showStream(response: PageResponse, options: StreamOptions): Promise<void>;
}
