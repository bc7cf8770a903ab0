import { request } from '../channel';

/** Every field reaches the script, also those that only its wrapper knows. */
export interface ScriptRunRequest {
  variables: Record<string, unknown>;
  [key: string]: unknown;
}

export interface ScriptRunResult {
  success: boolean;
  logs: unknown[];
  error?: string;
  cancelled?: boolean;
  exitCode?: number;
  modifiedVariables?: Record<string, unknown>;
  [key: string]: unknown;
}

export const pythonScriptChannels = {
  'script:executePython': request<(run: ScriptRunRequest & { pythonWrapper: string }) => ScriptRunResult>(),
};

export const nodeScriptChannels = {
  'script:executeNode': request<(run: ScriptRunRequest & { nodeHostWrapper: string }) => ScriptRunResult>(),
};
