import type { PelmBlock, ProbeResult, RequestState, ResponseObject } from '@pelmor/contract';
import type { PipelineHookContexts, RequestDraft } from '@pelmor/engine';

type Awaitable<Value> = Value | Promise<Value>;

export type BuildRequestHandler = (
  request: RequestDraft,
  blocks: PelmBlock[],
) => Awaitable<RequestDraft | undefined>;

export type ProcessResponseHandler = (
  response: ResponseObject,
  blocks: PelmBlock[],
  request: RequestState,
) => Awaitable<unknown>;

/**
 * Put into the list `reportEntries` of a response's `metadata`; a failed assertion fails the request. An error status
 * fails it too, unless `isStatusExpected` in the same metadata is true.
 */
export interface ReportEntry {
  /** A "capture" names a row that found nothing. It fails no request, nor does a "warning". */
  type: 'assertion' | 'log' | 'section' | 'capture' | 'warning';
  passed?: boolean;
  message: string;
  /** A test's own name, which begins the message. It quotes no answer, so that a report can show it. */
  name?: string;
  actual?: unknown;
  expected?: unknown;
  operator?: string;
}

export interface BlockSchema {
  name: string;
  attrs?: Record<string, { default?: unknown }>;
}

/** The block type that makes a section a request, and the children that hold its method and URL. */
export interface RequestContainer {
  type: string;
  methodType?: string;
  urlType?: string;
  defaultMethod?: string;
}

export interface ProbeRequest {
  protocol: string;
  url: string;
  headers?: { key: string; value: string; enabled?: boolean }[];
  protoFilePath?: string;
  service?: string;
  method?: string;
  package?: string;
  callType?: string;
}

type Probe = (request: ProbeRequest, variables?: Record<string, string>) => Promise<ProbeResult>;
type Ignored = (...values: unknown[]) => void;

/**
 * What the runner part of a plugin receives. The members that belong to the window's editor are there, so that one
 * plugin can serve both, and do nothing.
 */
export interface RunnerPluginContext {
  pipeline: {
    /** Hooks of one stage run by ascending priority, 100 when none is given. One that throws fails the request. */
    registerHook<Stage extends keyof PipelineHookContexts>(
      stage: Stage,
      handler: (context: PipelineHookContexts[Stage]) => unknown,
      priority?: number,
    ): void;
  };
  onBuildRequest(handler: BuildRequestHandler): void;
  registerRequestBuilder(handler: (blocks: PelmBlock[]) => Awaitable<RequestDraft | undefined>): void;
  onProcessResponse(handler: ProcessResponseHandler): void;
  registerBlockSchema(schema: BlockSchema): void;
  protocols: { executeWebSocket: Probe; executeGrpc: Probe };
  verbose: boolean;
  runnerPrimitives: {
    collectPelmFiles(path: string): string[];
    /** For hooks: it uses the plugins that are loaded, so it fails in `onload`. */
    runPelmFile(path: string, options?: Record<string, unknown>): Promise<unknown>;
    getRequestPreview(blocks: PelmBlock[]): {
      url: string;
      method: string;
      headers: Record<string, string>;
      body?: string;
    };
  };
  report: { add: Ignored; getEntries(): ReportEntry[] };
  registerPelmorExtension: Ignored;
  registerCodeEditorExtension: Ignored;
  registerLinkableNodeTypes: Ignored;
  registerNodeDisplayNames: Ignored;
  registerSidebarTab: Ignored;
  addPelmorSlashGroup: Ignored;
  exposeHelpers: Ignored;
  paste: { registerBlockOwner: Ignored };
  project: { openFile: Ignored };
  registerRequestContainer(container: RequestContainer): void;
  registerToolProvider: Ignored;
  registerMcpToolCapabilityProvider: Ignored;
}

export interface RunnerPlugin {
  onload?(): Awaitable<void>;
}

/** The default export of a plugin's runner part. */
export type RunnerPluginFactory = (context: RunnerPluginContext) => Awaitable<RunnerPlugin | undefined>;
