import type { RequestMembers, ResponseMembers } from '@pelmor/sdk/ui';
import { bridge } from '../bridge';
import { followSection, type Recipient } from './followSection';
import { getBody } from './stores/responseBodies';
import { useResponseStore } from './stores/responseStore';

let recipient: Recipient | null = null;

/** The stopped runs that a plugin's handler is still at work for, by plugin: what it shows meanwhile belongs to them. */
const givenUpRuns = new Map<string | undefined, Recipient>();

/** While a response handler runs, what it stores goes to the tab and section that sent the request. */
export async function delivering(
  to: Recipient,
  extensionId: string | undefined,
  runHandler: () => Promise<unknown>,
  givenUp: Promise<unknown>,
): Promise<void> {
  if (givenUpRuns.has(extensionId)) throw new Error('It is still at work for a request that was stopped.');
  recipient = to;
  useResponseStore.setState({ currentRequestTabId: to.tabId, currentRequestSectionIndex: to.sectionIndex });
  let isAtWork = true;
  const work = runHandler().finally(() => {
    isAtWork = false;
    givenUpRuns.delete(extensionId);
  });
  try {
    await Promise.race([work, givenUp]);
  } finally {
    if (isAtWork) givenUpRuns.set(extensionId, to);
    recipient = null;
    const currentRequestTabId = useResponseStore.getState().loadingTabs.at(-1) || null;
    useResponseStore.setState({ currentRequestTabId, currentRequestSectionIndex: null });
  }
}

/** What one plugin's context does with responses. */
export function responseMembersOf(
  extensionId: string,
): Pick<RequestMembers, 'openPelmorTab'> & { response: ResponseMembers } {
  const recipientNow = () => givenUpRuns.get(extensionId) ?? recipient;
  const currentTabId = () => recipientNow()?.tabId ?? useResponseStore.getState().currentRequestTabId;
  return {
    /** Stores a response document. Without a request under way, no panel shows it. */
    async openPelmorTab(_title, content) {
      const to = recipientNow();
      if (to?.signal.aborted) return;
      useResponseStore.getState().setResponse(currentTabId() ?? '__default__', content, null, to?.meta);
    },
    response: {
      followSection(responseDoc, onChange) {
        const to = recipientNow();
        if (!to) throw new Error('Only a response handler can follow its section.');
        to.signal.throwIfAborted();
        return followSection(to, responseDoc, onChange);
      },
      getCurrentTabId: async () => currentTabId(),
      async setError(tabId, error) {
        const to = recipientNow();
        if (to?.signal.aborted) return;
        const section = to?.tabId === tabId ? { sectionIndex: to.sectionIndex, ...to.meta } : {};
        useResponseStore.getState().setError(tabId, error, section);
      },
      getBody,
      saveBody: (name, bytes) => bridge.request.saveBody(name, bytes),
    },
  };
}
