import type { PipelineHookContexts } from '@pelmor/engine';
import type { Schema } from '@tiptap/pm/model';
import type { ComponentType } from 'react';

/** A recorded request and its response. It holds `{{name}}` references, never the values behind them. */
export type HistoryEntry = Record<string, unknown>;

type FinishedRequest = PipelineHookContexts['post-processing'];

/** Records the requests of a plugin's own protocol. */
export interface HistoryAdapter {
  pluginId: string;
  canHandle(context: FinishedRequest): boolean;
  captureEntry(context: FinishedRequest & { _projectPath: string }): HistoryEntry | Promise<HistoryEntry>;
  exportToPelm?(entry: HistoryEntry): string;
  ResponseViewer?: ComponentType<{ responseState: unknown; requestState: unknown }>;
}

/** How a plugin's entries become a curl command, a document and a view. */
export interface HistoryBuilders {
  buildCurl?(entry: HistoryEntry, projectPath?: string | null): string;
  buildPelmFile?(entry: HistoryEntry, schema: Schema): string;
  renderer?: ComponentType<{ entry: HistoryEntry }>;
}
