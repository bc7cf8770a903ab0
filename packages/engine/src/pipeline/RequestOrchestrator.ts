import type { RequestState, ResponseObject } from '@pelmor/contract';
import type { SectionDocument } from './hookContexts';
import { reportPluginFailure } from './reportPluginFailure';
import type { RequestEngineContext } from './requestEngineContext';
import { type PipelineResponse, runRequestPipeline } from './runRequestPipeline';

/** A request that handlers add to, one after another; it starts empty. */
export type RequestDraft = Partial<RequestState> & {
  /** Why no request could be built, when `url` is missing. */
  errorMessage?: string;
};

type Awaitable<Value> = Value | Promise<Value>;
export type RequestHandler<Section = SectionDocument> = (
  request: RequestDraft,
  section: Section,
) => Awaitable<RequestDraft>;
export type ResponseHandler<Section = SectionDocument> = (
  response: ResponseObject,
  section: Section,
  request: RequestState,
) => unknown;

const slot = Symbol.for('pelmor.requestOrchestrator');

/** Lets the plugins' handlers build a request from a section, sends it, and lets them read the response. */
export class RequestOrchestrator {
  #requestHandlers: RequestHandler<never>[] = [];
  #responseHandlers: { extensionId: string; handler: ResponseHandler<never> }[] = [];

  /** One for the whole process, also for copies of this module inside plugin bundles. */
  static getInstance(): RequestOrchestrator {
    const shared = globalThis as { [slot]?: RequestOrchestrator };
    shared[slot] ??= new RequestOrchestrator();
    return shared[slot];
  }

  onBuildRequest<Section extends SectionDocument>(handler: RequestHandler<Section>): void {
    this.#requestHandlers.push(handler);
  }

  onProcessResponse<Section extends SectionDocument>(
    extensionId: string,
    handler: ResponseHandler<Section>,
  ): void {
    this.#responseHandlers.push({ extensionId, handler });
  }

  clear(): void {
    this.#requestHandlers = [];
    this.#responseHandlers = [];
  }

  async executeRequest(
    section: SectionDocument,
    context: RequestEngineContext,
    signal?: { readonly aborted: boolean },
  ): Promise<PipelineResponse> {
    let draft: RequestDraft = {};
    for (const handler of this.#requestHandlers) draft = await handler(draft, section as never);
    const { errorMessage, url, ...built } = draft;
    if (!url)
      throw new Error(
        errorMessage ||
          'No plugin could build a request from the document blocks. If this file predates plugin-version tagging, ensure the required plugin (e.g. pelmor-rest-api, pelmor-graphql) is installed and enabled. Otherwise this may be a plugin bug.',
      );
    const request: RequestState = Object.assign(built, { url });
    const response = await runRequestPipeline(request, context, section, signal, {
      protocolType: request.protocolType,
      operationType: request.operationType,
    });
    for (const { extensionId, handler } of this.#responseHandlers) {
      try {
        await handler(response, section as never, request);
      } catch (error) {
        // One plugin's reading of a response must not cost the others theirs.
        reportPluginFailure(response, extensionId, 'checking the response', error);
      }
    }
    return response;
  }
}
