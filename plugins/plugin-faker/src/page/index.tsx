/*
 * Sets the plugin up in the window: a hook that fills requests before they are sent, a helper that
 * fills a single text, and a help page. The help loads the library when it is first drawn.
 */
import type { RequestState } from '@pelmor/sdk';
import type { PluginFactory } from '@pelmor/sdk/ui';
import { lazy, Suspense } from 'react';
import { fillBeforeSending } from '../shared/fillBeforeSending';
import { fillFakerReferences } from '../shared/fillFakerReferences';
import { FakerHelp } from './FakerHelp';

/**
 * `lazy` wants a module with a default component, so one is made here around the loaded library.
 */
const LoadedHelp = lazy(async () => {
  const { faker } = await import('../shared/faker.packed');
  return { default: () => <FakerHelp faker={faker} /> };
});

const Help = () => (
  <Suspense fallback={<p className="h-96 text-text-muted">Loading…</p>}>
    <LoadedHelp />
  </Suspense>
);

/** For the messages of streams, which have no content type; throws for an unknown name. */
async function fillText(text: string): Promise<string> {
  // `{"a": 1}` and `[1]` count as JSON, but a text that begins with `{{$faker.` doesn't, as no
  // quote follows its first brace.
  const isJson = /^\s*(\{\s*"|\[)/.test(text);
  const message: RequestState = { url: '', body: text, contentType: isJson ? 'application/json' : undefined };
  await fillFakerReferences(message);
  return String(message.body);
}

const plugin: PluginFactory = (context) => ({
  async onload() {
    await context.pipeline.registerHook('pre-send', fillBeforeSending);
    context.exposeHelpers({ fillText });
    context.registerHelpCommand({
      id: 'help-faker',
      label: 'Faker',
      description: 'The names of made-up values, with examples',
      component: Help,
    });
  },
});

export default plugin;
