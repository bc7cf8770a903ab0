import type {
  KeyValueRow,
  PelmBlock,
  RequestState,
  ResponseState,
  SecureRequestReply,
  SignalState,
} from '@pelmor/contract';

type Awaitable<Value> = Value | Promise<Value>;

/** Everything that the pipeline reaches outside itself. */
export interface RequestEngineContext {
  /** True in a window, where streams are handed to sessions and an unresolved variable is thrown. */
  isApp: boolean;
  request: {
    sendSecure(request: RequestState, signal?: SignalState): Awaitable<SecureRequestReply>;
  };
  state?: {
    get(): Awaitable<{ activeDirectory?: string | null } | undefined>;
  };
  runtime?: {
    /** Gives the request to send in place of the one it gets, after the hooks that compile it. */
    preSendProcess?(request: RequestState): Awaitable<RequestState | undefined>;
    expandLinkedBlocks?(document: PelmBlock): Awaitable<PelmBlock | undefined>;
    getRuntimeVariables?(document: PelmBlock): Awaitable<KeyValueRow[]>;
    /** Gives back the rows that found nothing. */
    saveRuntimeVariables?(
      request: RequestState,
      response: ResponseState,
      rows: KeyValueRow[],
      projectFolder: string,
    ): Awaitable<KeyValueRow[]>;
    /** The response is kept all the same. */
    onCaptureFailed?(error: unknown): void;
  };
}
