import type { PelmBlock, RequestAuth, RequestState, ResponseState } from '@pelmor/contract';

/**
 * The section that a request is built from: an editor's view, or a document read without one. The runner adds the
 * variables that hooks may fill in themselves.
 */
export interface SectionDocument {
  getJSON(): { type: 'doc'; content: PelmBlock[] };
  /** Variables by name, for `{{name}}`. */
  __cliEnv?: Record<string, string>;
  /** Values captured from earlier responses, for `{{process.name}}`; scripts add to them. */
  __cliVars?: Record<string, unknown>;
  /** The folder that scripts run in. */
  __cliProjectRoot?: string;
}

/** What a hook of each stage receives; all hooks of one request share it and change it in place. */
export interface PipelineHookContexts {
  'pre-processing': { editor: SectionDocument; requestState: RequestState; cancel(): void };
  'request-compilation': {
    editor: SectionDocument;
    requestState: RequestState;
    /** Only in a window; elsewhere the section's `auth` block says it. */
    auth?: RequestAuth;
    addHeader(key: string, value: string): void;
    addQueryParam(key: string, value: string): void;
  };
  /**
   * `cancel` stops the request and gives the reason as its error; so does `scriptCancelled` in the metadata,
   * with `preScriptError` as the reason.
   */
  'pre-send': {
    editor: SectionDocument;
    requestState: RequestState;
    metadata: Record<string, unknown>;
    cancel(reason?: string): void;
  };
  /** The metadata is that of the pre-send hooks; what goes into a report stands in the response's own. */
  'post-processing': {
    editor: SectionDocument;
    requestState: RequestState;
    responseState: ResponseState;
    metadata: Record<string, unknown>;
  };
}

/** Hooks of the other stages are kept and never called. */
export type HookContext<Stage> = Stage extends keyof PipelineHookContexts
  ? PipelineHookContexts[Stage]
  : never;
