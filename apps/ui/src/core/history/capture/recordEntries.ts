/*
 * Records sent requests in the project's history, and lets plugins add entries and read them. An
 * exchange is summarized from the request as written, its filled values are turned back into
 * references, and an adapter may take over the capture before `append` stores the result. Stored
 * entries also go to the history store, but only while their project is still the open one.
 * Failures are reported and not passed on to whoever sent the request or saved the entry.
 */
import { type HistoryEntry, messageOf, type RequestState, type ResponseState } from '@pelmor/contract';
import { readLiteral, shorten, valueToText } from '@pelmor/engine';
import type { SectionView } from '@pelmor/sdk/ui';
import { toast } from 'sonner';
import { historyAdapterRegistry } from '../../../plugins/historyRegistries';
import { bridge } from '../../bridge';
import { extensionLogger } from '../../log/Logger';
import { cachedProject } from '../../project/useAppState';
import { useSettingsStore } from '../../settings/settingsStore';
import { readBodies, wholeIfRead } from '../entries/outlines';
import { readAllHistory } from '../entries/readHistory';
import { patternOf } from '../entries/searchEntries';
import { useHistoryStore } from '../useHistoryStore';
import { recordedBody, summarizeRequest, summarizeResponse } from './summarize';

interface Exchange {
  project: string;
  document: string;
  timestamp: number;
  section: SectionView;
  /** As the handlers built it. */
  written: RequestState;
  /** Its `url` and `error` hold filled values. */
  response: ResponseState;
  /**
   * Read last by `withReferences`, so their names win where another source holds the same value.
   */
  scriptVariables?: Record<string, unknown>;
}

/**
 * The id is the time in base 36 and five random digits; the padding keeps the length, so 35 gives
 * "0000z" and not "z".
 */
const newEntry = (timestamp = Date.now()) => ({
  id:
    timestamp.toString(36) +
    Math.floor(Math.random() * 36 ** 5)
      .toString(36)
      .padStart(5, '0'),
  timestamp,
});

async function append(project: string, filePath: string, entry: HistoryEntry): Promise<void> {
  const written = await bridge.history.append(project, filePath, entry);
  // The user may have switched projects during the write; the entry is then stored but not shown
  // among those of another project.
  if (project === cachedProject()) useHistoryStore.getState().addEntry({ ...written, filePath });
}

/** Puts the references back into a text of the sender. */
function withReferences(text: string, { section, response, scriptVariables }: Exchange, url: string): string {
  const references = new Map([[response.url, url]]);
  const sources = [
    ['', section.__cliEnv],
    ['process.', section.__cliVars],
    ['', scriptVariables],
  ] as const;
  for (const [prefix, variables] of sources)
    for (const [name, value] of Object.entries(variables ?? {})) {
      const filled = readLiteral(valueToText(value));
      // An error may quote an address, where a value stands percent-encoded, so both forms lead to
      // the same reference.
      for (const form of [filled, encodeURIComponent(filled)]) references.set(form, `{{${prefix}${name}}}`);
    }
  // Longest first, because a pattern takes the first alternative that fits: with "abc" before
  // "abcdef", the longer value would become a reference followed by "def".
  const values = [...references.keys()].filter(Boolean).sort((one, other) => other.length - one.length);
  const anyValue = new RegExp(values.map((value) => patternOf(value).source).join('|'), 'g');
  return text.replace(anyValue, (value) => references.get(value) ?? value);
}

async function buildEntry(exchange: Exchange): Promise<HistoryEntry> {
  const { project, section, written, response, timestamp } = exchange;
  const request = summarizeRequest(written);
  const { method, url, headers, body, contentType } = request;
  // The address comes from the request as written, not from the filled one in `response`.
  // References go into the error before it is shortened, since a value cut in half would no longer
  // be found.
  const responseState = {
    ...response,
    url,
    body: recordedBody(response.body, response.contentType),
    error: response.error && shorten(withReferences(response.error, exchange, url)),
    requestMeta: { method, url, headers, body, bodyContentType: contentType },
  };
  // The send's own metadata holds what scripts printed.
  const context = { editor: section, requestState: written, responseState, metadata: {} };
  const adapter = historyAdapterRegistry.findForContext(context);
  // Without an adapter the entry holds just the two summaries and no `pluginId`.
  if (!adapter) return { ...newEntry(timestamp), request, response: summarizeResponse(responseState) };
  const captured = await adapter.captureEntry({ ...context, _projectPath: project });
  // The id and timestamp are spread after the captured fields, so an adapter can't replace them.
  return { ...captured, ...newEntry(timestamp), pluginId: adapter.pluginId };
}

export async function recordExchange(exchange: Exchange): Promise<void> {
  try {
    await append(exchange.project, exchange.document, await buildEntry(exchange));
  } catch (failure) {
    console.error('[history] Failed to save history entry:', failure);
    toast.warning('The request was sent, but not added to the history', {
      id: 'history-not-saved',
      description: messageOf(failure),
      closeButton: true,
    });
  }
}

export async function savePluginEntry(
  source: string,
  entry: Partial<HistoryEntry>,
  filePath: string,
): Promise<void> {
  const project = cachedProject();
  // Only an explicit `false` turns recording off; a missing setting counts as on.
  if (!project || useSettingsStore.getState().settings?.history?.enabled === false) return;
  // Here the given fields come last, so a plugin's own timestamp or id replaces the new one.
  await append(project, filePath, { ...newEntry(), source, ...entry }).catch((failure) =>
    extensionLogger.error(`[history] Plugin ${source} failed to save entry:`, failure),
  );
}

export async function readForPlugin(): Promise<HistoryEntry[]> {
  const project = cachedProject();
  const entries = project ? await readAllHistory(project, () => {}).catch(() => []) : [];
  // Has to end before the entries are mapped, as `wholeIfRead` depends on bodies that were read;
  // an entry it has nothing for is passed on as it stands.
  await readBodies(entries);
  return entries.map((entry) => wholeIfRead(entry) ?? entry);
}
