/*
 * Chooses the words of a tip from the state of the application. Most steps take fixed text from
 * the table of tips. Four have a component of their own, which watches what the step depends on:
 * the environment and last response, a file's content, the git status, or the plugin page as
 * drawn. Where something has to come first, the text says so, and two of them offer a button that
 * moves the tour there.
 */
import type { PanelTabType, ResponseObject } from '@pelmor/contract';
import { useQuery } from '@tanstack/react-query';
import { Fragment, type ReactNode, useEffect, useState, useSyncExternalStore } from 'react';
import { subscribePluginEvent } from '../../plugins/pluginEvents';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { classes } from '../elements/classes';
import { useEnvironments } from '../environment/hooks';
import { HEADERS_FILE, type StepId } from '../getting-started/gettingStartedSteps';
import { useGettingStartedStore } from '../getting-started/useGettingStartedStore';
import { useGitStatus, useIsGitRepo } from '../git/data/queries';
import { useActiveProject } from '../project/useAppState';
import { FIXED_PLUGIN_ACTIONS, PLUGIN_ACTIONS } from './placeTourTip';
import { COMMIT_TOUR_SUBSTEPS, STEP_TIPS } from './stepTips';
import { OpenFileButton, TipButton } from './TipBox';
import { requestTip } from './tourActions';

function SendText(): ReactNode {
  const { data } = useEnvironments();
  const [isUnanswered, setIsUnanswered] = useState(false);
  // A status code of 0 or none at all counts as unanswered. The next response that has one brings
  // the usual text back.
  useEffect(
    () =>
      subscribePluginEvent('response:received', ({ response }) =>
        setIsUnanswered(!(response as ResponseObject).statusCode),
      ),
    [],
  );
  // Until the environments have loaded the usual text is shown, so the warning doesn't flash up
  // for someone who has picked one.
  if (!data || data.activeEnv) return <p>{isUnanswered ? STEP_TIPS.send.unanswered : STEP_TIPS.send.body}</p>;
  return (
    <>
      <p>
        {
          "No environment is picked, so {{baseUrl}} can't resolve and the request fails. Pick Local first, then send."
        }
      </p>
      <TipButton onClick={() => void requestTip('selectEnv')}>Pick an environment</TipButton>
    </>
  );
}

/** Done in another document, it would only show that it is done. */
function repeatHeadersStep(): void {
  const { done, toggleStep } = useGettingStartedStore.getState();
  // Toggles only a step that is done, as the toggle would otherwise mark an open one. This comes
  // before the tip is asked for, so that the tip finds the step open.
  if (done.headers) toggleStep('headers');
  void requestTip('headers');
}

function ReuseText(): ReactNode {
  const project = useActiveProject();
  // With a `gcTime` of 0 the content is dropped once this text is gone, so coming back after an
  // edit doesn't bring up the old content.
  const { data: text } = useQuery({
    queryKey: cacheKeys.tourHeaders(project),
    queryFn: async () => {
      const path = await bridge.utils.pathJoin(project ?? '', HEADERS_FILE);
      // A file that can't be read counts as empty, which leads to the advice to add the block
      // first.
      return (await bridge.files.read(path).catch(() => '')) ?? '';
    },
    enabled: project !== null,
    gcTime: 0,
  });
  // Undefined means not read yet, or no project; both get the usual text.
  if (text === undefined || /type:\s*headers-table/.test(text)) return <p>{STEP_TIPS.reuse.body}</p>;
  return (
    <>
      <p>This imports the headers block from 2-headers.pelm. Add it there first.</p>
      <OpenFileButton id="headers" onClick={repeatHeadersStep} />
    </>
  );
}

function CommitText(): ReactNode {
  const isRepository = useIsGitRepo().data;
  const hasStaged = Boolean(useGitStatus().data?.staged.length);
  // Index of the current substep: 0 without a repository, 1 in one with nothing staged, 2 once
  // something is staged. Substeps before it are struck through.
  const current = isRepository ? 1 + Number(hasStaged) : 0;
  return (
    <>
      <p className="flex flex-wrap gap-x-1.5 text-sm text-white/60">
        {COMMIT_TOUR_SUBSTEPS.map(({ id, label }, index) => (
          <Fragment key={id}>
            {index > 0 && <span aria-hidden>·</span>}
            <span
              aria-current={index === current && 'step'}
              className={classes(
                index === current && 'font-semibold text-white',
                index < current && 'line-through',
              )}
            >
              {label}
            </span>
          </Fragment>
        ))}
      </p>
      <p>{COMMIT_TOUR_SUBSTEPS[current]?.body}</p>
    </>
  );
}

/** The details page is drawn anew whenever plugins are reloaded. */
function followMainPanel(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange);
  // Naming attributes in the filter is enough to have them watched. Both additions of elements and
  // changes to these two attributes can alter the answer.
  const changes = { subtree: true, childList: true, attributeFilter: ['data-enabled', 'data-onboarding'] };
  // Falls back to the whole body if the panel isn't in the page.
  observer.observe(document.getElementById('main-editor') ?? document.body, changes);
  return () => observer.disconnect();
}

function PluginActionsText({ isOpen }: { isOpen: boolean }): ReactNode {
  // Each snapshot is a plain boolean, so the many changes in the panel cause a new render only
  // when an answer flips.
  const isShown = (selector: string) => document.querySelector(selector) !== null;
  const isOff = useSyncExternalStore(followMainPanel, () =>
    isShown(`${PLUGIN_ACTIONS}[data-enabled="false"]`),
  );
  const isFixed = useSyncExternalStore(followMainPanel, () => isShown(FIXED_PLUGIN_ACTIONS));
  const { body, open } = STEP_TIPS.pluginActions;
  // Being off is tested first, so it wins if both selectors match.
  if (isOff) return <p>It's off now: its blocks stop working. Click Enable to turn it back on.</p>;
  if (isFixed) return <p>This plugin can't be disabled. Choose another one in the list.</p>;
  return <p>{isOpen ? body : open}</p>;
}

/** What to do for a step that isn't done, as things stand. */
export function TipText({ id, tabType }: { id: StepId; tabType?: PanelTabType }): ReactNode {
  // These steps are separate components so that their hooks, and the queries and observers behind
  // them, run only while their step is showing.
  if (id === 'send') return <SendText />;
  if (id === 'reuse') return <ReuseText />;
  if (id === 'commit') return <CommitText />;
  if (id === 'pluginActions') return <PluginActionsText isOpen={tabType === 'extensionDetails'} />;
  const { body, open, points } = STEP_TIPS[id];
  // The `writeEnv` step first explains how to open the environment editor, and its body takes over
  // once that tab is active.
  return (
    <>
      <p>{id === 'writeEnv' && tabType !== 'environmentEditor' ? open : body}</p>
      {points && (
        <ul className="list-disc pl-4 text-sm">
          {points.map((point) => (
            <li key={point}>{point}</li>
          ))}
        </ul>
      )}
    </>
  );
}
