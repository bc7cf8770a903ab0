export type {
  KeyValueRow,
  ProbeResult,
  RequestState,
  ResponseObject,
  ResponseState,
} from '@pelmor/contract';
export * from './runner/runnerPluginContext';
