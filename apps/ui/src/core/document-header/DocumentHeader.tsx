/*
 * Puts a row with breadcrumbs and actions over a document's text, and the find bar below it
 * whether or not the row is there. The path, the plugins' actions and the tests of the file's name
 * come first and decide whether the row appears. A request document gets its plugin actions in one
 * menu; other documents get them side by side, each in its own error boundary.
 */
import type { TabContent } from '@pelmor/contract';
import type { ReactNode } from 'react';
import { ErrorBoundary } from '../elements/ErrorBoundary';
import { FindReplaceBar } from '../find-bar/FindReplaceBar';
import { useActiveProject } from '../project/useAppState';
import { Slot } from '../slots/Slot';
import { Breadcrumbs } from './Breadcrumbs';
import { breadcrumbPath } from './breadcrumbPath';
import { EditorActionsMenu } from './EditorActionsMenu';
import { RunScriptButton } from './RunScriptButton';
import { useEditorActions } from './useEditorActions';

/** Above a document's text: where it lies, what can be done with it, and the find bar. */
export function DocumentHeader({ document }: { document: TabContent }): ReactNode {
  const { title, source } = document;
  const path = breadcrumbPath(useActiveProject(), source);
  // `tab` carries the text as it reads now and goes to the actions; the slot gets `document` as it
  // came in.
  const { tab, actions } = useEditorActions(document);
  const isRequestDocument = title.endsWith('.pelm') || source?.endsWith('.pelm');
  // Holds the path rather than true, so a script that has no file yet gets no button.
  const runsAsScript = title.endsWith('.sh') && source;
  return (
    <>
      {(path || isRequestDocument || runsAsScript || actions.length > 0) && (
        <div className="flex h-6 shrink-0 items-center gap-2 pr-1 pl-3 text-xs text-text-muted">
          {path && <Breadcrumbs path={path} />}
          <div className="ml-auto flex shrink-0 items-center gap-0.5">
            <Slot name="documentActions" document={document} />
            {runsAsScript && <RunScriptButton source={source} />}
            {isRequestDocument ? (
              <EditorActionsMenu actionsToDisplay={actions} tab={tab} />
            ) : (
              actions.map(({ id, component: Action }) => (
                <ErrorBoundary key={id} fallback={null}>
                  <Action tab={tab} />
                </ErrorBoundary>
              ))
            )}
          </div>
        </div>
      )}
      <FindReplaceBar />
    </>
  );
}
