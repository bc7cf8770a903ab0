export { isRecord, messageOf } from '@pelmor/contract';
export { authQueryRow, buildAuthHeaders, lateAuth } from './authentication/buildAuthHeaders';
export { parseExactJson, stringifyExactJson } from './capture/exactJson';
export { getValueAtPath, readLeniently } from './capture/getValueAtPath';
export { type Cookie, parseCookies } from './capture/parseCookies';
export * from './capture/runtimeCaptures';
export { valueToText } from './capture/valueToText';
export {
  credentialMask,
  isCredentialHeader,
  isPlaceholder,
  isSecretName,
  isSecretValue,
} from './credentialHeaders';
export {
  aroundReferences,
  cookieFields,
  encodeFormField,
  type Field,
  fitsCell,
  formFields,
  queryFields,
  splitAtFirst,
} from './curl/fields';
export { readCurl, startsWithCurl } from './curl/readCurl';
export { type FormPart, isData, isForm, type LeaveOut } from './curl/readCurlBody';
export { type CurlOption, readCurlOptions } from './curl/readCurlOptions';
export { type CurlRequest, formType } from './curl/readCurlRequest';
export type { ShellCommand } from './curl/splitShellCommands';
export { writeCurlCommand } from './curl/writeCurlCommand';
export {
  DEFAULT_PROFILE,
  environmentLabel,
  nestedEnvKey,
  PELMOR_FOLDER,
  PROFILE_NAME_PATTERN,
  profileFileNames,
} from './environment/profileName';
export { formatBytes } from './files/formatBytes';
export { isBinaryExtension } from './files/isBinaryExtension';
export { formatJsonWithTemplates, maskJsonTemplates, restoreJsonTemplates } from './json/jsonTemplates';
export { withoutJsonComments } from './json/withoutJsonComments';
export { findAllSecrets, findSecrets } from './masking/findSecrets';
export { maskerOf } from './masking/maskerOf';
export { isReadable, isReceivedSecret, secretsIn } from './masking/secretFields';
export { captureRuntimeVariables } from './pipeline/captureRuntimeVariables';
export { decoderFor, readableBody } from './pipeline/decodeBody';
export { HookRegistry, type RegisteredHook } from './pipeline/HookRegistry';
export type { HookContext, PipelineHookContexts, SectionDocument } from './pipeline/hookContexts';
export { PipelineStage } from './pipeline/pipelineStage';
export {
  type RequestDraft,
  type RequestHandler,
  RequestOrchestrator,
  type ResponseHandler,
} from './pipeline/RequestOrchestrator';
export { describePluginFailure } from './pipeline/reportPluginFailure';
export type { RequestEngineContext } from './pipeline/requestEngineContext';
export {
  type PipelineOptions,
  type PipelineResponse,
  runRequestPipeline,
} from './pipeline/runRequestPipeline';
export {
  hasMoreWork,
  hasSlowLine,
  isSlowToDraw,
  LONGEST_LINE,
  markedCharacters,
  shorten,
} from './pipeline/slowLines';
export { isPlainName, readRegistryEntries, repositoryPath } from './plugins/registryDocument';
export { PluginTimeoutError, withPluginTimeout } from './plugins/withPluginTimeout';
export { applyEnvToRequest } from './request/applyEnvToRequest';
export { buildHeadersWithCookies } from './request/buildHeadersWithCookies';
export { unknownEncoding } from './request/contentEncodings';
export { createNewRequestObject } from './request/createNewRequestObject';
export { getHeader } from './request/getHeader';
export { getRequest, type RunPreRequestScript } from './request/getRequest';
export { getTable, rowsToRecord, type Variables } from './request/getTable';
export { hasJsonBody } from './request/hasJsonBody';
export { mapTexts, someText } from './request/mapTexts';
export { networkFailurePrefix } from './request/networkFailurePrefix';
export { attachedFile, childrenOf, findNode, findNodes, textAttribute, textOf } from './request/nodes';
export { parseAuthNode } from './request/parseAuthNode';
export { readSocketRequest } from './request/readSocketRequest';
export { severalRequests } from './request/severalRequests';
export { textBodyBlock } from './request/textBodyBlock';
export { toPipelineRequest, toSharedState } from './request/toPipelineRequest';
export { toResponseObject } from './request/toResponseObject';
export { keepLiteral, readLiteral } from './variables/literalText';
export * from './variables/replaceReferences';
export { runnerSources } from './variables/runnerSources';
export * from './variables/unresolvedVariables';
export * from './variables/VariableProviders';
