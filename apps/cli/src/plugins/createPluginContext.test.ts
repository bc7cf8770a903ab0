import { HookRegistry, type RequestEngineContext, RequestOrchestrator } from '@pelmor/engine';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { runnerPrimitives } from '../document/runPelmFile';
import { createPluginContext } from './createPluginContext';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  RequestOrchestrator.getInstance().clear();
  HookRegistry.getInstance().clearAll();
});

const hang = () => new Promise<never>(() => {});

test.each([
  ['pre-processing', 0],
  ['request-compilation', 0],
  ['pre-send', 0],
  ['post-processing', 1],
  ['build', 0],
  ['process', 1],
] as const)('a plugin that hangs in %s fails the request by its name', async (stage, sent) => {
  const context = createPluginContext('acme', false, false, runnerPrimitives);
  context.onBuildRequest((request) => ({ ...request, url: 'http://a.test/' }));
  if (stage === 'build') context.onBuildRequest(hang);
  else if (stage === 'process') context.onProcessResponse(hang);
  else context.pipeline.registerHook(stage, hang);

  const sendSecure = vi.fn(async () => ({ status: 200, statusText: 'OK', headers: [], body: null }));
  const engine = { isApp: false, request: { sendSecure } } as unknown as RequestEngineContext;
  const section = { getJSON: () => ({ type: 'doc' as const, content: [] }) };
  const running = RequestOrchestrator.getInstance().executeRequest(section, engine).catch(String);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(JSON.stringify(await running)).toMatch(/The plugin \\+"acme\\+" failed .* within 30 seconds/);
  expect(sendSecure).toHaveBeenCalledTimes(sent);
});
