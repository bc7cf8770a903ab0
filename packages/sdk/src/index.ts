export type {
  BlockNode,
  EnvAddition,
  GrpcCallType,
  GrpcMethod,
  HeaderEntry,
  KeyValueRow,
  McpOperation,
  McpRequest,
  OAuth2Credentials,
  PelmBlock,
  ProbeResult,
  RequestMeta,
  RequestScope,
  RequestState,
  RequestVariables,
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
export type { DocumentFormat } from './DocumentFormat';
export * from './requestHelpers';
export * from './runner/runnerPluginContext';
export { UIExtension } from './UIExtension';
