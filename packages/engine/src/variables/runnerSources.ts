import type { RequestState } from '@pelmor/contract';
import type { SectionDocument } from '../pipeline/hookContexts';
import type { ReferenceSources } from './replaceReferences';

/** The variables of one request of a run, for hooks that fill a text as the sender will. */
export const runnerSources = (section: SectionDocument, request: RequestState): ReferenceSources => ({
  environment: section.__cliEnv,
  runtimeVariables: section.__cliVars,
  scriptVariables: request.metadata?.scriptVariables,
});
