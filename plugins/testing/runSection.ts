import { parsePelmBlocks } from '@pelmor/document';
import {
  HookRegistry,
  type PipelineResponse,
  type RequestEngineContext,
  RequestOrchestrator,
} from '@pelmor/engine';
import type { RequestState, RunnerPluginContext, RunnerPluginFactory, SectionDocument } from '@pelmor/sdk';

type Reply = Awaited<ReturnType<RequestEngineContext['request']['sendSecure']>>;

/** Loads runner parts, lets them build the section's request and gives back what would have been sent. */
export async function runSection(
  factories: RunnerPluginFactory[],
  text: string,
  variables: Pick<SectionDocument, '__cliEnv' | '__cliVars'> = {},
  reply: Partial<Reply> = {},
): Promise<{ sent: RequestState[]; response: PipelineResponse }> {
  const orchestrator = RequestOrchestrator.getInstance();
  orchestrator.clear();
  HookRegistry.getInstance().clearAll();
  for (const [index, factory] of factories.entries()) {
    const context: Partial<RunnerPluginContext> = {
      pipeline: {
        registerHook: (stage, handler, priority) =>
          HookRegistry.getInstance().registerHook(String(index), stage, handler, priority),
      },
      onBuildRequest: (handler) =>
        orchestrator.onBuildRequest(
          async (request, section: SectionDocument) =>
            (await handler(request, section.getJSON().content)) ?? request,
        ),
      onProcessResponse: (handler) =>
        orchestrator.onProcessResponse(String(index), (response, section: SectionDocument, request) =>
          handler(response, section.getJSON().content, request),
        ),
      registerRequestContainer: () => {},
    };
    const plugin = await factory(context as RunnerPluginContext);
    await plugin?.onload?.();
  }

  const sent: RequestState[] = [];
  const section: SectionDocument = {
    getJSON: () => ({ type: 'doc', content: parsePelmBlocks(text) }),
    ...variables,
  };
  const response = await orchestrator.executeRequest(section, {
    isApp: false,
    request: {
      sendSecure: (request) => {
        sent.push(request);
        const headers: [string, string][] = [['content-type', 'application/json']];
        return { status: 200, statusText: 'OK', headers, body: null, protocol: 'rest', ...reply } as Reply;
      },
    },
  });
  return { sent, response };
}

/** A document of the given blocks, each as the text of its YAML. */
export function pelm(...blocks: string[]): string {
  return blocks.map((block) => `\`\`\`pelm\n---\n${block.trim()}\n---\n\`\`\`\n`).join('\n');
}
