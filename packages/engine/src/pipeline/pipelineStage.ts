/** The stages around a request. Hooks of the four that aren't marked are kept and never run. */
export const PipelineStage = {
  /** Runs first; may cancel the request. */
  PreProcessing: 'pre-processing',
  /** Runs second; adds headers and query parameters. */
  RequestCompilation: 'request-compilation',
  EnvReplacement: 'env-replacement',
  AuthInjection: 'auth-injection',
  /** Runs last before sending. */
  PreSend: 'pre-send',
  Sending: 'sending',
  ResponseExtraction: 'response-extraction',
  /** Runs on the response. */
  PostProcessing: 'post-processing',
} as const;

export type PipelineStage = (typeof PipelineStage)[keyof typeof PipelineStage];
