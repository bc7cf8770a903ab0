import type { BlockNode, RequestScope } from '@pelmor/contract';
import {
  maskJsonTemplates,
  readLeniently,
  readLiteral,
  referenceNames,
  withoutJsonComments,
} from '@pelmor/engine';
import type { FollowedSection, LiveStatus } from '@pelmor/sdk/ui';
import { create } from 'zustand';
import { bridge, bridgeTo } from '../bridge';
import { onTextForgotten } from '../drafts/openTexts';
import { onSectionsRenumbered } from '../editors/pelmor/sections/sectionNumbers';
import { saveEnvironments } from '../environment-editor/environmentDrafts';
import { shownScope } from '../project/boundBridge';
import { documentEditor, startRun } from './runActions';
import { renumbered, type SectionMeta, useResponseStore } from './stores/responseStore';

export interface Recipient {
  tabId: string;
  sectionIndex: number;
  meta: SectionMeta;
  filePath?: string;
  /** The environment that it was sent with. The window may show another one, whose secrets are not for its server. */
  scope: RequestScope;
  /** Aborted when its run is stopped: nothing is shown for it any more. */
  signal: AbortSignal;
}

/** By response document. Kept beside it, since a changed document would be drawn anew. */
export const useLiveStatuses = create<{ statuses: ReadonlyMap<unknown, LiveStatus> }>()(() => ({
  statuses: new Map(),
}));

function setLiveStatus(responseDoc: BlockNode, status?: LiveStatus): void {
  const statuses = new Map(useLiveStatuses.getState().statuses);
  if (status) statuses.set(responseDoc, status);
  else statuses.delete(responseDoc);
  useLiveStatuses.setState({ statuses });
}

/** Keeps a response that goes on, such as a stream, tied to the section that asked for it. */
export function followSection(
  { tabId, sectionIndex, meta, filePath, scope }: Recipient,
  responseDoc: BlockNode,
  onChange: () => void,
): FollowedSection {
  let isTabClosed = false;
  const stops = [
    useResponseStore.subscribe(
      ({ responses }, before) => responses[tabId] !== before.responses[tabId] && onChange(),
    ),
    onSectionsRenumbered((moved) => {
      if (moved.tabId === tabId && section.index !== undefined)
        section.index = renumbered(section.index, moved.numbers);
    }),
    onTextForgotten((closed) => {
      if (closed !== tabId) return;
      isTabClosed = true;
      onChange();
    }),
  ];
  const section: FollowedSection = {
    tabId,
    index: sectionIndex,
    place() {
      const { responses, loadingTabs } = useResponseStore.getState();
      if (isTabClosed) return 'closed';
      // While the tab waits, the next response may yet be this section's.
      const isShown = Object.values(responses[tabId] ?? {}).some(
        (entry) => entry.responseDoc === responseDoc,
      );
      return isShown || loadingTabs.includes(tabId) ? 'shown' : 'displaced';
    },
    setStatus: (status) => setLiveStatus(responseDoc, status),
    async resend() {
      const editor = documentEditor();
      if (section.index === undefined || editor?.storage.tabId !== tabId)
        throw new Error("That request isn't in the file anymore");
      await startRun(editor, { index: section.index, separatorUid: meta.separatorUid });
    },
    async fill(text, fillOwn = (filled) => filled) {
      await saveEnvironments();
      const { missing } = await bridge.request.readVariables(filePath);
      if (missing) throw new Error(missing);
      if (!text.includes('{{')) return text;
      // A message has no content type.
      const isJson = typeof readLeniently(maskJsonTemplates(withoutJsonComments(text)).masked) === 'object';
      const { projectFolder: project, ...choice } = scope;
      const { env } = bridgeTo({ project, ...choice });
      const filled = await fillOwn(await env.replaceVariables(text, filePath, isJson));
      const open = referenceNames(filled).filter(Boolean);
      if (open.length === 0) return readLiteral(filled);
      const isShown = shownScope().activeEnv === choice.activeEnv;
      const place = isShown ? '' : ' in the environment that the connection was opened with';
      throw new Error(`No value for ${open.map((name) => `{{${name}}}`).join(', ')}${place}.`);
    },
    stop() {
      for (const stop of stops) stop();
      setLiveStatus(responseDoc);
    },
  };
  return section;
}
