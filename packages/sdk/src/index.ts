export type {
  BlockNode,
  HeaderEntry,
  KeyValueRow,
  PelmBlock,
  ProbeResult,
  RequestMeta,
  RequestState,
  ResponseObject,
  ResponseState,
} from '@pelmor/contract';
export {
  type PipelineHookContexts,
  PipelineStage,
  type RequestDraft,
  type SectionDocument,
} from '@pelmor/engine';
export type * from './core/mainProcessContext';
export * from './requestHelpers';
export * from './runner/runnerPluginContext';
export { UIExtension } from './UIExtension';
