const unfinished = new Set<Promise<unknown>>();

/** For writes that nothing else waits for: the window doesn't close or reload before they have ended. */
export function finishBeforeClosing<Result>(work: Promise<Result>): Promise<Result> {
  unfinished.add(work);
  return work.finally(() => unfinished.delete(work));
}

export const closingWorkSettled = (): Promise<unknown> => Promise.allSettled(unfinished);
