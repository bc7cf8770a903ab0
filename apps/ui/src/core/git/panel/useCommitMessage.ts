import type { GitStatusSummary } from '@pelmor/contract';
import { shorten } from '@pelmor/engine';
import { useEffect } from 'react';
import { create } from 'zustand';
import { readStored, writeStored } from '../../storage';
import { useGitLog, useSelectedGitRepo } from '../data/queries';
import { COMMIT_PAGE_SIZE } from '../history/CommitHistory';

/**
 * By repository, and outside the box: neither another repository, a failed status nor the end may lose a message. A
 * commit that git has prepared has its own, and the one that was begun before comes back after it.
 */
const useCommitMessages = create<Record<string, string>>()(() => ({}));
const keyOf = (draft: string): string => `pelmor:commit-message:${draft}`;
/** The commit on which the message's own is being made: git goes on with it when the application ends. */
const basisKeyOf = (draft: string): string => `pelmor:commit-basis:${draft}`;
const FIRST = 'none';

/** As git makes it from the first paragraph. */
const subjectOf = (text: string): string =>
  text
    .trim()
    .replace(/\n\s*\n[\s\S]*/, '')
    .replace(/\s+/g, ' ');

const readMessage = (draft: string) => useCommitMessages.getState()[draft] ?? readStored(keyOf(draft));

function writeMessage(draft: string, text: string): void {
  useCommitMessages.setState({ [draft]: text });
  writeStored(keyOf(draft), text || null);
  writeStored(basisKeyOf(draft), null);
}

/** Above what has been written there for the next commit, so that neither is lost. */
export function giveBackMessage(repository: string, message: string): void {
  writeMessage(repository, [message, readMessage(repository)?.trim()].filter(Boolean).join('\n\n'));
}

export function useCommitMessage({ prepared }: GitStatusSummary) {
  const repository = useSelectedGitRepo() ?? '';
  const draft = prepared ? `${repository}:${prepared.id}` : repository;
  const messageNow = () => readMessage(draft) ?? prepared?.message ?? '';
  const message = useCommitMessages(messageNow);
  const setMessage = (text: string) => writeMessage(draft, text);

  const log = useGitLog(COMMIT_PAGE_SIZE).data;
  const head = log?.latest;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new commit can be the one that was being made
  useEffect(() => {
    if (!head || readStored(basisKeyOf(draft)) !== (head.parents[0] ?? FIRST)) return;
    // A pull may have ended first, and the commit may yet fail.
    if (subjectOf(head.message) === shorten(subjectOf(messageNow()))) setMessage('');
  }, [head?.hash, draft]);

  /** The message goes when its commit is made, even if nobody hears of that before the next start. */
  async function commitMessage<Answer>(commit: (message: string) => Promise<Answer>): Promise<Answer> {
    if (log !== undefined) writeStored(basisKeyOf(draft), head?.hash ?? FIRST);
    try {
      const answer = await commit(message);
      // The next one may have been begun while a hook ran.
      if (messageNow() === message) setMessage('');
      return answer;
    } catch (failure) {
      if ((failure as { code?: string }).code !== 'UNANSWERED') writeStored(basisKeyOf(draft), null);
      throw failure;
    }
  }
  return { message, setMessage, commitMessage };
}
