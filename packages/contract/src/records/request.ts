import type { ReadableUnion } from './readableUnion';

/** One row of a request's tables. Only `enabled: false` switches a row off. */
export interface KeyValueRow {
  key: string;
  value: string;
  enabled?: boolean;
  /** The row is left out, instead of stopping the request, when one of its variables has no value. */
  omitIfUnresolved?: boolean;
  /** Rows of a form only; the value of a "file" row is the file's path. */
  type?: 'text' | 'file';
  /** The document that an inherited or linked row comes from. */
  importedFrom?: string;
  /** The value lets its holder act for the user, whatever the key says. */
  isCredential?: boolean;
}

export interface HeaderEntry {
  key: string;
  value: string;
}

export type ProtocolType = 'rest' | 'graphql' | 'mcp' | 'ws' | 'wss' | 'grpc' | 'grpcs';

/** Text as a rule; a runtime variable can put a whole record or list here, which is sent as JSON. */
export type RequestBody = string | number | boolean | object | null;

export interface BasicCredentials {
  username: string;
  password: string;
}

export interface OAuth2Credentials {
  accessToken: string;
  tokenType: string;
  refreshToken: string;
  headerPrefix: string;
  addTokenTo: string;
  autoRefresh: boolean;
  variablePrefix: string;
  grantType: string;
  tokenUrl: string;
  clientId: string;
  clientSecret: string;
  scope: string;
  authUrl: string;
  callbackUrl: string;
  state: string;
  username: string;
  password: string;
  clientAuthMethod: string;
  customParams: unknown;
}

export interface RequestAuthConfigs {
  'bearer-token': { token: string };
  'basic-auth': BasicCredentials;
  'api-key': { key: string; value: string; in: string };
  oauth1: {
    consumerKey: string;
    consumerSecret: string;
    token: string;
    tokenSecret: string;
    signatureMethod: string;
  };
  oauth2: OAuth2Credentials;
  'digest-auth': BasicCredentials & { realm: string; algorithm: string };
  ntlm: BasicCredentials & { domain: string; workstation: string };
  'aws-signature': { accessKey: string; secretKey: string; region: string; service: string };
  hawk: Record<string, string>;
  'atlassian-asap': Record<string, string>;
  netrc: Record<string, string>;
  /** A kind that nobody knows; it is refused instead of being sent without its credentials. */
  unknown: { authType: string };
}

export type RequestAuth =
  | { enabled: boolean; type: 'none'; config?: undefined }
  | {
      [Type in keyof RequestAuthConfigs]: {
        enabled: boolean;
        type: Type;
        config?: RequestAuthConfigs[Type];
      };
    }[keyof RequestAuthConfigs];

export type GrpcCallType = 'unary' | 'server_streaming' | 'client_streaming' | 'bidirectional_streaming';

export interface GrpcRequestConfig {
  service?: string;
  method?: string;
  callType?: GrpcCallType;
  package?: string;
  /** Absolute, or relative to the project folder. */
  protoFilePath?: string;
  metadata?: Record<string, string>;
  target?: string;
  payload?: unknown;
}

export type McpOperation =
  'list_tools' | 'call_tool' | 'list_resources' | 'read_resource' | 'list_prompts' | 'get_prompt';

export interface McpRequest {
  operation: McpOperation;
  toolName?: string;
  toolArgs?: Record<string, unknown>;
  resourceUri?: string;
  promptName?: string;
  promptArgs?: Record<string, unknown>;
  /** A list comes whole, though the server sends it in pages. */
  allPages?: boolean;
}

/** A file's path, several paths, or the bytes themselves. */
export type BinaryBody = string | string[] | Uint8Array | ArrayBuffer;

/** The request that a section's blocks are read into, before it becomes a `RequestState`. */
export interface RequestObject {
  tabId: string;
  _id?: string;
  collection_id?: string;
  parent_id?: string;
  name: string;
  method: string;
  url: string;
  params: KeyValueRow[];
  headers: KeyValueRow[];
  path_params: KeyValueRow[];
  content_type: string;
  body: RequestBody;
  body_params: KeyValueRow[];
  auth: RequestAuth;
  prescript: string;
  postscript: string;
  isModified: boolean;
  protocolType?: ProtocolType;
  operationType?: string;
  /** Option name to value, as the options table holds them. */
  options?: Record<string, string>;
  cookies?: KeyValueRow[];
  binary?: BinaryBody;
  contentType?: string;
  grpc?: GrpcRequestConfig;
  mcp?: McpRequest;
  preRequestResult?: unknown;
  /** Why no request could be built, when `url` is empty. */
  errorMessage?: string;
}

export interface RequestMetadata {
  /** Holds over the settings. */
  follow_redirects?: boolean;
  /** The document that holds the request. */
  requestFilePath?: string;
  scriptCancelled?: boolean;
  preScriptError?: string;
  /** What the pre-request script has set; in this request `{{name}}` is that value, taken literally. */
  scriptVariables?: Record<string, unknown>;
  [name: string]: unknown;
}

/** The request as it is handed to the sender. */
export interface RequestState {
  method?: string;
  url: string;
  headers?: KeyValueRow[];
  cookies?: KeyValueRow[];
  queryParams?: KeyValueRow[];
  pathParams?: KeyValueRow[];
  body?: RequestBody;
  contentType?: string;
  bodyParams?: KeyValueRow[];
  binary?: BinaryBody;
  /** Credentials that are encoded or signed once their variables are filled, just before sending. */
  auth?: RequestAuth;
  protocolType?: ProtocolType;
  operationType?: string;
  grpc?: GrpcRequestConfig;
  mcp?: McpRequest;
  metadata?: RequestMetadata;
  preRequestResult?: unknown;
}

export interface SignalState {
  aborted: boolean;
}

export interface SecureRequestPayload {
  requestState: RequestState;
  signalState?: SignalState;
  /** Such a request can be cancelled by its id, and a large body comes as `largeBody`. */
  run?: {
    id: string;
    scope: RequestScope;
    /** Any text that is the same when one section is sent twice, and differs between sections. */
    section?: string;
    /** For one of many requests, which would otherwise spend most of their time on new connections. */
    keepConnections?: boolean;
    /** For an answer that isn't shown, such as a token or a schema: one without end must not fill the memory. */
    isQuiet?: boolean;
  };
}

/** Where a run takes its variables and files from: fixed when it starts, whatever the window shows later. */
export interface RequestScope {
  projectFolder: string | null;
  activeEnv: string | null;
  activeProfile: string | null;
}

export interface RequestVariables {
  scope: RequestScope;
  environment: Record<string, string>;
  runtimeVariables: Record<string, unknown>;
  /** Says that the chosen environment is gone. Until another is chosen, nothing is sent. */
  missing?: string;
}

/** All that is told about a proxy; its credentials stay with the connection. */
export interface ProxyInfo {
  name: string;
  host: string;
  port: number | string;
}

export interface TlsInfo {
  protocol: string;
  cipher: string;
  /** The server's certificate was verified. */
  isSecure: boolean;
}

/** What was sent. Its headers hold live credentials: mask them wherever they are written to a file. */
export interface RequestMeta {
  method?: string;
  url?: string;
  headers: HeaderEntry[];
  httpVersion?: string;
  proxy?: ProxyInfo;
  tlsInfo?: TlsInfo;
  body?: string | null;
  bodyContentType?: string | null;
  /** Headers and query parameters that carry credentials though their names don't say so. */
  credentialNames?: string[];
  service?: string;
  package?: string;
  target?: string;
  callType?: string;
  protoFilePath?: string;
  /** The subprotocols that a WebSocket offers. */
  protocols?: string[];
}

export interface HttpReply {
  status: number;
  statusText: string;
  /** Why a request without a status failed. */
  error?: string;
  headers: [name: string, value: string][];
  body: Uint8Array | null;
  /** In place of `body`: the page fetches it from this address, which is good for one use. */
  largeBody?: { address: string; size: number };
  protocol: ProtocolType;
  operationType?: string;
  requestMeta: RequestMeta;
}

export interface WebSocketSessionReply {
  ok: true;
  wsId: string;
  protocol: 'wss';
  requestMeta: RequestMeta;
}

export interface GrpcSessionReply {
  ok: true;
  grpcId: string;
  protocol: 'grpc';
  requestMeta: RequestMeta;
}

export interface SubscriptionReply {
  ok: true;
  status: 200;
  statusText: string;
  protocol: 'graphql';
  operationType: 'subscription';
  subscriptionId: string;
  headers: [name: string, value: string][];
  requestMeta: RequestMeta;
}

export interface FailedReply {
  ok?: false;
  status: 0;
  /** A code such as "aborted" or "graphql-error", or the error's own text. */
  statusText?: string;
  error?: string;
  wsId?: null;
  protocol?: ProtocolType;
  protocolType?: string;
  operationType?: string;
  requestMeta?: RequestMeta;
}

export type SecureRequestReply = ReadableUnion<
  HttpReply | WebSocketSessionReply | GrpcSessionReply | SubscriptionReply | FailedReply
> & {
  /** For how long the request waited for the user's answer to a question before it was sent. */
  waitedMs?: number;
};

export interface ResponseTiming {
  start: number;
  end: number;
  duration: number;
}

/** The response as the post-processing hooks see and change it. */
export interface ResponseState {
  status: number;
  statusText: string;
  headers: HeaderEntry[];
  protocol?: string;
  operationType?: string;
  contentType: string | null;
  body: unknown;
  /** In a window: the body as it was received, until somebody replaces `body`. */
  bodyBytes?: Uint8Array;
  timing: ResponseTiming;
  bytesContent: number;
  url: string;
  error: string | null;
  requestMeta?: RequestMeta;
  testRunnerResult?: unknown;
  /** A text in `bodyProblem` is shown on the body's bar, for a failure that the status doesn't tell. */
  metadata?: Record<string, unknown>;
  /** Only where the request has opened a session: has `check` called once that is connected, with its status in here. */
  onceConnected?(check: () => unknown): void;
}

/** The response as the plugins' response handlers receive it. */
export interface ResponseObject {
  statusCode: number;
  statusMessage: string;
  headers: HeaderEntry[];
  protocol?: string;
  operationType?: string;
  contentType: string | null;
  body: unknown;
  /** In a window: the body as it was received, until somebody replaces `body`. */
  bodyBytes?: Uint8Array;
  url: string;
  elapsedTime: number;
  bytesContent: number;
  error?: string;
  requestMeta?: RequestMeta;
  testRunnerResult?: unknown;
  prerequestResult?: unknown;
  metadata?: Record<string, unknown>;
  requestHeaders?: HeaderEntry[];
  requestBody?: unknown;
}

/** The outcome of opening a WebSocket or gRPC connection once and closing it again. */
export interface ProbeResult {
  protocol: string;
  url: string;
  success: boolean;
  connected: boolean;
  durationMs: number;
  error?: string;
}

/** A request that goes out exactly as the page prepared it. */
export interface RawRequestPayload {
  urlForRequest: string;
  fetchOptions: {
    method?: string;
    headers?: Record<string, string>;
    body?: unknown;
    bodyHint?: 'FormData' | 'File';
    protocols?: string | string[];
    redirect?: 'follow' | 'manual' | 'error';
  };
  signalState?: SignalState;
}

/** A stream of raw bytes that was opened by the method's path alone; its events come as those of a WebSocket. */
export interface RawGrpcStreamReply {
  ok: boolean;
  grpcId: string;
  protocol?: 'grpc';
  requestMeta: {
    target: string;
    url?: string;
    method: string;
    insecure: boolean;
    headers: { key: string; value: string }[];
  };
  error?: string;
}

export type RawRequestReply = ReadableUnion<
  | Pick<HttpReply, 'status' | 'statusText' | 'headers' | 'body' | 'requestMeta'>
  | WebSocketSessionReply
  | RawGrpcStreamReply
  | { status?: 0; statusText: string }
>;
