/*
 * Measures how long the longest task keeps the page's main thread busy during an action, so that a
 * test can set a limit to it. It records a trace of the whole browser and then keeps only the
 * tasks of threads that the trace itself names as a renderer's main thread.
 */
import type { Page } from 'playwright-core';

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Microseconds of the processor's time, which other work on the machine doesn't lengthen. */
  tdur?: number;
  args: { name?: string };
}

/** The milliseconds that the page's longest task takes while something happens. */
export async function longestTask(page: Page, action: () => Promise<unknown>): Promise<number> {
  const session = await page.context().browser()?.newBrowserCDPSession();
  // Comparisons with NaN are false, so a measurement that couldn't be made doesn't pass for a fast
  // one.
  if (!session) return Number.NaN;
  const events: TraceEvent[] = [];
  session.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])));
  const traceConfig = { includedCategories: ['toplevel', 'disabled-by-default-devtools.timeline'] };
  await session.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig });
  await action();
  // Listens before the end is requested, or the event could come too early to be noticed. The last
  // data arrive before it.
  const isComplete = new Promise((resolve) => session.once('Tracing.tracingComplete', resolve));
  await session.send('Tracing.end');
  await isComplete;
  await session.detach();
  // Thread numbers may repeat in different processes, so the process is part of the key.
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid} ${tid}`;
  const pages = events.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain');
  const threads = new Set(pages.map(threadOf));
  const tasks = events.filter((event) => event.name.endsWith('RunTask') && threads.has(threadOf(event)));
  // From microseconds to milliseconds: 48000 becomes 48. A task without a measured time counts as
  // 0.
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000;
}
