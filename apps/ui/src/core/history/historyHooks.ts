import type { RequestState } from '@pelmor/contract';
import type { PipelineHookContexts } from '@pelmor/engine';
import type { SectionView } from '@pelmor/sdk/ui';
import { finishBeforeClosing } from '../drafts/finishBeforeClosing';
import type { Place } from '../focus/rememberPlace';
import { hookRegistry } from '../request-engine/pipeline';
import { useSettingsStore } from '../settings/settingsStore';

const EXTENSION_ID = 'core-history';
const UNRECORDED: unknown[] = ['ws', 'wss', 'grpc', 'grpcs'];
/** Until the response has been drawn, and then until the page has nothing else to do. */
const CAPTURE_DELAY_MS = { small: 80, large: 250 };
const LONGEST_IDLE_WAIT_MS = 300;
const LARGE_BODY = 1024 * 1024;

type ImportCurl = (title: string, curl: string, place?: Place) => Promise<void>;

/** Handed in by the plugin loader, which imports this folder. */
export const historyContext: { importCurlFn?: ImportCurl } = {};

export const loadCapture = () => import('./capture/recordEntries');

/** By section view, which both stages share and every send makes anew. */
const writtenRequests = new WeakMap<object, RequestState>();

function preProcessingHistoryHook({ editor, requestState }: PipelineHookContexts['pre-processing']): void {
  const isOn = useSettingsStore.getState().settings?.history?.enabled === true;
  if (isOn && !UNRECORDED.includes(requestState.protocolType))
    writtenRequests.set(editor, structuredClone(requestState));
}

function postProcessingHistoryHook({
  editor,
  requestState,
  responseState,
}: PipelineHookContexts['post-processing']): void {
  const written = writtenRequests.get(editor);
  writtenRequests.delete(editor);
  const section = editor as SectionView;
  const { source: document } = section.storage;
  const { __scope: scope } = section;
  if (!written || !document || !scope.projectFolder) return;

  // Later hooks change the response. Reading `body` beside its bytes would decode all of it.
  const { status, statusText, protocol, operationType, contentType, bytesContent, error, url } =
    responseState;
  const response = {
    ...{ status, statusText, protocol, operationType, contentType, bytesContent, error, url },
    timing: { ...responseState.timing },
    headers: structuredClone(responseState.headers),
    body: responseState.bodyBytes ?? responseState.body,
  };
  const exchange = {
    ...{ project: scope.projectFolder, document, section, written, response },
    scriptVariables: requestState.metadata?.scriptVariables,
    timestamp: Date.now(),
  };
  const size = bytesContent > LARGE_BODY ? 'large' : 'small';
  const delay = new Promise((resolve) =>
    setTimeout(() => requestIdleCallback(resolve, { timeout: LONGEST_IDLE_WAIT_MS }), CAPTURE_DELAY_MS[size]),
  );
  void finishBeforeClosing(delay.then(loadCapture).then(({ recordExchange }) => recordExchange(exchange)));
}

/** A request isn't to blame when it can't be recorded, so its response doesn't tell of it. */
const passOver =
  <Context>(hook: (context: Context) => void) =>
  (context: Context): void => {
    try {
      hook(context);
    } catch (failure) {
      console.error("Couldn't record the request:", failure);
    }
  };

export function registerHistoryHooks(importCurlFn: ImportCurl): void {
  historyContext.importCurlFn = importCurlFn;
  hookRegistry.unregisterExtension(EXTENSION_ID);
  // Before every other hook, since those fill the request in place.
  hookRegistry.registerHook(
    EXTENSION_ID,
    'pre-processing',
    passOver(preProcessingHistoryHook),
    Number.NEGATIVE_INFINITY,
  );
  hookRegistry.registerHook(EXTENSION_ID, 'post-processing', passOver(postProcessingHistoryHook), 50);
}
