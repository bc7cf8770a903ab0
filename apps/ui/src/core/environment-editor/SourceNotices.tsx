/*
 * Shows the alerts that stand between a profile's edits and its files: one for each problem, one
 * for a conflict and one for a failed save. They are drawn from the source's `problems` and
 * `draft`, and nothing is stored here. The save buttons hand the source's key to `saveDraft`, and
 * a notice goes once the draft no longer carries its reason.
 */
import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../elements/Button';
import { rememberPlace } from '../focus/rememberPlace';
import { openFileInMainTab } from '../tabs/openFileInMainTab';
import { saveDraft } from './environmentDrafts';
import type { EnvSource } from './useEnvSources';

function Notice({ text, children }: { text: string; children: ReactNode }): ReactNode {
  return (
    <div
      role="alert"
      className="flex shrink-0 flex-wrap items-center gap-2 border-b border-border bg-surface px-3 py-1.5"
    >
      <TriangleAlert size={14} className="shrink-0 text-warning" />
      <p className="min-w-40 flex-1 select-text">{text}</p>
      {children}
    </div>
  );
}

/**
 * Seven conflicts are shown as the first five and ', …'; exactly five get no ellipsis.
 */
const MOST_NAMED = 5;

/** Why a profile can't be edited or isn't saved, with the way out. */
export function SourceNotices({
  source: { key, relPath, problems, draft },
}: {
  source: EnvSource;
}): ReactNode {
  // `saveDraft` clears one of these whenever it sets the other, so they don't compete for the
  // user's answer.
  const { conflicts, failure } = draft;
  const place = relPath === undefined ? '' : `${relPath}: `;
  // Falsy without conflicts, also for an empty list, which leaves the notice out.
  const named =
    conflicts && conflicts.slice(0, MOST_NAMED).join(', ') + (conflicts.length > MOST_NAMED ? ', …' : '');
  return (
    <>
      {problems.map(({ path, message }) => (
        <Notice key={path} text={`${place}${message}. This profile can't be edited until that is mended.`}>
          <Button onClick={() => void openFileInMainTab(path, { place: rememberPlace() })}>Open File</Button>
        </Notice>
      ))}
      {named && (
        <Notice
          text={`${place}The files changed ${named} while you were editing. Nothing is saved until you choose.`}
        >
          <Button onClick={() => void saveDraft(key, 'edits')}>Keep My Changes</Button>
          <Button onClick={() => void saveDraft(key, 'files')}>Take the Files' Values</Button>
        </Notice>
      )}
      {failure && (
        <Notice text={`${place}Your changes aren't saved. ${failure}`}>
          <Button onClick={() => void saveDraft(key)}>Try Again</Button>
        </Notice>
      )}
    </>
  );
}
