import type {
  BlockNode,
  HistoryCapture,
  HistoryEntry,
  HistoryRequest,
  ProtocolType,
  RequestState,
} from '@pelmor/contract';
import type { PipelineHookContexts } from '@pelmor/engine';
import type { Schema } from '@tiptap/pm/model';
import type { ComponentType } from 'react';

export type { HistoryCapture, HistoryEntry, HistoryRequest };

/** The request is the one that the handlers built, with its references. The response's body is a cut text, or null. */
type FinishedRequest = PipelineHookContexts['post-processing'];

/** Records the requests of a plugin's own protocol. */
export interface HistoryAdapter {
  pluginId: string;
  canHandle(context: FinishedRequest): boolean;
  captureEntry(context: FinishedRequest & { _projectPath: string }): HistoryCapture | Promise<HistoryCapture>;
  exportToPelm?(entry: HistoryEntry): string | Promise<string>;
  ResponseViewer?: ComponentType<{ responseState: unknown; requestState: unknown }>;
}

/** How a plugin's entries become a curl command, a document and a view. */
export interface HistoryBuilders {
  buildCurl?(entry: HistoryEntry, projectPath?: string | null): string;
  buildPelmFile?(entry: HistoryEntry, schema: Schema): string | Promise<string>;
  renderer?: ComponentType<{ entry: HistoryEntry }>;
}

/** A protocol whose requests are recorded as their blocks, beside both summaries. */
export interface RecordedProtocol {
  protocolType: ProtocolType;
  /** What the request's summary should say otherwise than that of an HTTP request. */
  summarize?(request: RequestState): Partial<HistoryRequest>;
  /** The blocks for an entry that was recorded without any, from its curl command. */
  blocksOfCurl?(curl: string): BlockNode[] | undefined;
}
