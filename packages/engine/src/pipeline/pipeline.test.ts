import type { RequestState, SecureRequestReply } from '@pelmor/contract';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { HookRegistry } from './HookRegistry';
import type { HookContext, SectionDocument } from './hookContexts';
import { PipelineStage } from './pipelineStage';
import { RequestOrchestrator } from './RequestOrchestrator';
import type { RequestEngineContext } from './requestEngineContext';
import { runRequestPipeline } from './runRequestPipeline';

const section: SectionDocument = { getJSON: () => ({ type: 'doc', content: [] }) };
const hooks = new HookRegistry();

afterEach(() => {
  hooks.clearAll();
  vi.restoreAllMocks();
});

function answering(reply: Partial<SecureRequestReply>, more: Partial<RequestEngineContext> = {}) {
  const sent: RequestState[] = [];
  const context: RequestEngineContext = {
    isApp: false,
    request: {
      sendSecure: (request) => {
        sent.push(structuredClone(request));
        return {
          status: 200,
          statusText: 'OK',
          protocol: 'rest',
          headers: [],
          body: null,
          ...reply,
        } as SecureRequestReply;
      },
    },
    ...more,
  };
  const run = (request: RequestState = { url: 'http://a.test/' }) =>
    runRequestPipeline(request, context, section, undefined, { hooks });
  return { sent, run };
}

const json = (text: string) => ({
  headers: [['Content-Type', 'application/json']] as [string, string][],
  body: new TextEncoder().encode(text),
});

test("the time of a response is the server's, not the user's for a question", async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const sendSecure = async () => {
    vi.advanceTimersByTime(5020);
    return { status: 200, headers: [], body: null, waitedMs: 5000 } as unknown as SecureRequestReply;
  };
  expect(await answering({}, { request: { sendSecure } }).run()).toMatchObject({ elapsedTime: 20 });
});

test('hooks run by priority, where only a window takes 0 for the default', () => {
  for (const [registry, expected] of [
    [new HookRegistry(), ['zero', 'fifty', 'a', 'b']],
    [new HookRegistry({ isWindow: true }), ['fifty', 'a', 'zero', 'b']],
  ] as const) {
    registry.registerHook('a', 'pre-send', () => {});
    registry.registerHook('zero', 'pre-send', () => {}, 0);
    registry.registerHook('b', 'pre-send', () => {}, 100);
    registry.registerHook('fifty', 'pre-send', () => {}, 50);
    expect(registry.getHooks('pre-send').map(({ extensionId }) => extensionId)).toEqual(expected);
  }
});

test('hooks change the request before it is sent and the response after it, and one that fails is passed over and reported', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { sent, run } = answering(json('{"id":12345678901234567890}'));
  hooks.registerHook('bad', PipelineStage.RequestCompilation, () => {
    throw new Error('broken');
  });
  hooks.registerHook('x', PipelineStage.RequestCompilation, ({ addHeader, addQueryParam }) => {
    addHeader('X-Added', '1');
    addQueryParam('q', '2');
  });
  hooks.registerHook('x', PipelineStage.PostProcessing, ({ responseState }) => {
    responseState.metadata = { seen: responseState.body };
  });
  const response = await run();
  expect(logged, 'an error may hold the whole request').not.toHaveBeenCalled();
  expect(sent[0]).toMatchObject({ headers: [{ key: 'X-Added' }], queryParams: [{ key: 'q' }] });
  expect(response.elapsedTime % 1, 'what checks compare and captures keep').toBe(0);
  expect(response).toMatchObject({
    statusCode: 200,
    body: '{"id":12345678901234567890}',
    bytesContent: 27,
    metadata: {
      seen: '{"id":12345678901234567890}',
      reportEntries: [
        {
          type: 'assertion',
          passed: false,
          message: 'The plugin "bad" failed while it was preparing the request: broken',
        },
      ],
    },
  });
});

type PreSend = (context: HookContext<'pre-send'>) => unknown;
test.each<[PreSend, string]>([
  [({ cancel }) => cancel('No such value'), 'No such value'],
  // The message of a text that was thrown.
  [({ cancel }) => cancel(undefined), 'Request cancelled before sending'],
  [
    ({ metadata }) => Object.assign(metadata, { scriptCancelled: true }),
    'Request cancelled by pre-request script',
  ],
  [
    ({ requestState }) => {
      requestState.metadata = { scriptCancelled: true, preScriptError: 'no' };
    },
    'Request cancelled by pre-request script: no',
  ],
  [({ metadata }) => Object.assign(metadata, { preScriptError: 'no' }), 'Pre-request script error: no'],
])('%s keeps the request back', async (hook, error) => {
  const { sent, run } = answering({});
  hooks.registerHook('x', PipelineStage.PreSend, hook);
  expect(await run()).toMatchObject({ statusCode: 0, error });
  hooks.registerHook('x', PipelineStage.PreProcessing, ({ cancel }) => cancel());
  expect(await run()).toMatchObject({ statusCode: 0, error: 'Request cancelled during pre-processing' });
  expect(sent).toEqual([]);
});

test('a window sees JSON as it came, and gets unresolved variables thrown', async () => {
  const body = '{"id":12345678901234567890,"n":1.50,"n":1e400}';
  const { run } = answering(json(body), { isApp: true });
  const response = await run();
  expect([response.body, new TextDecoder().decode(response.bodyBytes)]).toEqual([body, body]);
  response.body = 'replaced';
  expect(response.bodyBytes).toBeUndefined();

  const failed = { status: 0 as const, statusText: 'x', error: 'Cannot send request: unresolved y' };
  await expect(answering(failed, { isApp: true }).run()).rejects.toThrow(failed.error);
  expect(await answering(failed).run()).toMatchObject({ statusCode: 0, error: failed.error });
});

test.each([
  ['text/html; charset=ISO-8859-1', '\xfc\x80', 'ü€'],
  ['application/json;Charset="shift_jis"', '\x93\xfa', '日'],
  ['text/plain; charset=unheard-of', '\xc3\xbc', 'ü'],
  ['text/plain; charset=utf-16', '\xfe\xff\0\xfc', 'ü'],
  ['text/plain', '\xff\xfe\xfc\0', 'ü'],
  ['text/xml', '<?xml version="1.0" encoding="ISO-8859-1"?>\xfc', /ü$/],
  ['text/xml', '<?xml version="1.0" encoding="UTF-16"?>\xc3\xbc', /ü$/],
  ['text/html', '<html><META http-equiv=a content="text/html; charset=latin1">\xfc', /ü$/],
  ['text/html', "<meta charset='windows-1252'>\xfc", /ü$/],
])('%s is read in its own encoding: %s', async (type, bytes, text) => {
  const { run } = answering({ headers: [['content-type', type]], body: Buffer.from(bytes, 'latin1') });
  expect((await run()).body).toEqual(typeof text === 'string' ? text : expect.stringMatching(text));
});

test('a failed reply is told with its reason and the plugins that failed before it, and nothing is captured from it', async () => {
  hooks.registerHook('signer', PipelineStage.PreSend, () => {
    throw new Error('no key');
  });
  const getRuntimeVariables = vi.fn(() => []);
  const runtime = { getRuntimeVariables, saveRuntimeVariables: () => [] };
  const reply = { status: 0 as const, statusText: 'aborted', error: 'Request aborted' };
  expect(await answering(reply, { runtime }).run()).toMatchObject({
    statusMessage: 'aborted',
    error: 'Request aborted\nThe plugin "signer" failed while it was preparing the request: no key',
  });
  expect(getRuntimeVariables).not.toHaveBeenCalled();
});

test.each(['wsId', 'grpcId', 'subscriptionId'])('nothing is captured from a reply with a %s', async (id) => {
  const getRuntimeVariables = vi.fn(() => []);
  const runtime = { getRuntimeVariables, saveRuntimeVariables: () => [] };
  expect(await answering({ [id]: 'a' }, { runtime }).run()).toMatchObject({ [id]: 'a' });
  expect(getRuntimeVariables).not.toHaveBeenCalled();
});

test('handlers build on each other, and a request without an address says why', async () => {
  const orchestrator = new RequestOrchestrator();
  const { sent } = answering({});
  orchestrator.onBuildRequest((draft) => ({ ...draft, errorMessage: 'No address.' }));
  const context: RequestEngineContext = {
    isApp: false,
    request: {
      sendSecure: () => ({
        status: 204,
        statusText: '',
        protocol: 'rest',
        headers: [],
        body: null,
        requestMeta: { headers: [] },
      }),
    },
  };
  await expect(orchestrator.executeRequest(section, context)).rejects.toThrow('No address.');
  orchestrator.onBuildRequest((draft) => ({ ...draft, url: 'http://a.test/' }));
  orchestrator.onProcessResponse('checker', () => {
    throw new Error('broken');
  });
  expect(await orchestrator.executeRequest(section, context)).toMatchObject({
    statusCode: 204,
    metadata: { reportEntries: [{ passed: false, message: expect.stringContaining('"checker"') }] },
  });
  expect(sent).toEqual([]);
});
