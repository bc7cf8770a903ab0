import { request } from '../channel';
import type { RequestScope, RequestState } from '../records/request';

/** Every field reaches the script, also those that only its wrapper knows. */
export interface ScriptRunRequest {
  variables: Record<string, unknown>;
  /** The one that the script runs around. */
  request?: RequestState;
  /**
   * For a script around a request, whose send has fixed its project and environment: `variables` are then all that
   * there are, and the send stores the changes. Without it, the window's project and environment count.
   */
  partOfSend?: { scope: RequestScope; documentPath?: string };
  [key: string]: unknown;
}

export interface ScriptRunResult {
  success: boolean;
  logs: unknown[];
  error?: string;
  cancelled?: boolean;
  exitCode?: number;
  modifiedVariables?: Record<string, unknown>;
  /** Why those could not be stored, or why a server may refuse the request. */
  warning?: string | undefined;
  [key: string]: unknown;
}

export const pythonScriptChannels = {
  'script:executePython': request<(run: ScriptRunRequest & { pythonWrapper: string }) => ScriptRunResult>(),
};

export const nodeScriptChannels = {
  'script:executeNode': request<(run: ScriptRunRequest & { nodeHostWrapper: string }) => ScriptRunResult>(),
};
