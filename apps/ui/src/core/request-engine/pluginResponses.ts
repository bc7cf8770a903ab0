import type { BlockNode } from '@pelmor/contract';
import type { ResponseMembers } from '@pelmor/sdk/ui';
import { bridge } from '../bridge';
import { followSection, type Recipient } from './followSection';
import { getBody } from './stores/responseBodies';
import { useResponseStore } from './stores/responseStore';

let recipient: Recipient | null = null;

/** While a response handler runs, what it stores goes to the tab and section that sent the request. */
export async function delivering(to: Recipient, runHandler: () => Promise<unknown>): Promise<void> {
  recipient = to;
  useResponseStore.setState({ currentRequestTabId: to.tabId, currentRequestSectionIndex: to.sectionIndex });
  try {
    await runHandler();
  } finally {
    recipient = null;
    const currentRequestTabId = useResponseStore.getState().loadingTabs.at(-1) || null;
    useResponseStore.setState({ currentRequestTabId, currentRequestSectionIndex: null });
  }
}

const currentTabId = () => recipient?.tabId ?? useResponseStore.getState().currentRequestTabId;

/** Stores a response document. Without a request under way, no panel shows it. */
export async function openPelmorTab(_title: string, content: BlockNode): Promise<void> {
  if (recipient?.signal.aborted) return;
  useResponseStore.getState().setResponse(currentTabId() ?? '__default__', content, null, recipient?.meta);
}

/** The `response` group of a plugin's context. */
export const responseMembers: ResponseMembers = {
  followSection(responseDoc, onChange) {
    if (!recipient) throw new Error('Only a response handler can follow its section.');
    recipient.signal.throwIfAborted();
    return followSection(recipient, responseDoc, onChange);
  },
  getCurrentTabId: async () => currentTabId(),
  async setError(tabId, error) {
    if (recipient?.signal.aborted) return;
    const section =
      recipient?.tabId === tabId ? { sectionIndex: recipient.sectionIndex, ...recipient.meta } : {};
    useResponseStore.getState().setError(tabId, error, section);
  },
  getBody,
  saveBody: (name, bytes) => bridge.request.saveBody(name, bytes),
};
