export type {
  KeyValueRow,
  PelmBlock,
  ProbeResult,
  RequestState,
  ResponseObject,
  ResponseState,
} from '@pelmor/contract';
export { PipelineStage, type RequestDraft } from '@pelmor/engine';
export * from './runner/runnerPluginContext';
