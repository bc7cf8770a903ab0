export * from './environment';
export { changeFile } from './files/changeFile';
export { digestOf } from './files/digestOf';
export { queueForFile, realTarget, writesSettled } from './files/fileQueue';
export {
  changeGitignore,
  hasPelmorRules,
  INHERITED_DOCUMENT,
  TEMPORARY_FILES,
  withIgnoreLines,
  withLines,
  withMachineRules,
  withPelmorRules,
} from './files/gitignore';
export { pathInside } from './files/pathInside';
export {
  MOST_BYTES_OF_TEXT,
  readFileBytes,
  readForChange,
  readIfThere,
  readTextSync,
  requireRegularFile,
} from './files/readFileBytes';
export { reasonOf, rethrowForWriter } from './files/reasonOf';
export { leadsOutOf, refuseInheritedLinkOut, refuseLinkOut } from './files/refuseLinkOut';
export {
  isTemporaryFileName,
  removeAbandoned,
  writeFileAtomic,
  writeFilesAtomic,
} from './files/writeFileAtomic';
export {
  buildDispatcher,
  type Dispatcher,
  type DispatcherChoice,
  type TransportSettings,
} from './http/buildDispatcher';
export type { RequestContent, StreamedContent } from './http/exchange';
export { type GrpcRoute, grpcRoute } from './http/grpcRoute';
export { addContentLength, deleteHeader, hasHeader } from './http/headers';
export { prepareWebSocket, type WebSocketOpener } from './http/prepareWebSocket';
export { RequestFailure, withoutTlsSource } from './http/requestFailure';
export { type SendHttpOptions, sendHttp } from './http/sendHttp';
export { waitUntilGrpcReady } from './http/waitUntilGrpcReady';
export { probeGrpcChannel } from './probes/probeGrpcChannel';
export { probeWebSocket } from './probes/probeWebSocket';
export { mimeTypeForPath } from './request/mimeTypeForPath';
export { type FormPart, multipartContent } from './request/multipartContent';
export { requestFileReader } from './request/requestFileReader';
export { sendSecureRequest } from './request/sendSecureRequest';
export type { Handoff, SendSecureAdapter, SendSecureResult } from './request/sendTypes';
export {
  executeScript,
  type ScriptLanguage,
  type ScriptRun,
} from './scripts/executeScript';
