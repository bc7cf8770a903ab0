/*
 * Measures the explorer in the running application, with two projects written for it. The first
 * gives the time to open a project; the second is expanded whole and then scrolled, so these steps
 * must keep their order. The result pairs each measured value with its limit and leaves the
 * comparison to the caller.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { Application } from '../../../../../tests/harness';

/** What the page offers to code that runs in it. */
interface PageScope {
  bridge: { state: { setActiveProject: (path: string) => Promise<void> } };
  document: { querySelector: (selector: string) => { scrollTop: number; scrollHeight: number } | null };
  requestAnimationFrame: (callback: (time: number) => void) => void;
}

async function writeProject(project: string, folders: number, documents: number): Promise<void> {
  for (let folder = 0; folder < folders; folder += 1) {
    const path = join(project, `service-${folder}`);
    await mkdir(path, { recursive: true });
    // The files of one folder are written at once but the folders in turn, which bounds the number
    // of files open together.
    await Promise.all(
      Array.from({ length: documents }, (_, index) =>
        writeFile(join(path, `request-${index}.pelm`), `# Request ${index}\n`),
      ),
    );
  }
}

/** From the wish to the files of its first folder. */
async function openProject(page: Page, project: string): Promise<number> {
  const start = performance.now();
  await page.evaluate(
    (path) => (globalThis as unknown as PageScope).bridge.state.setActiveProject(path),
    project,
  );
  // The click waits for the row to appear, so the loading of the tree is part of the time.
  await page.getByRole('treeitem', { name: 'service-0', exact: true }).click();
  await page.getByRole('treeitem', { name: 'request-0.pelm' }).first().waitFor();
  return performance.now() - start;
}

/**
 * At 120 pixels each, the last step is at 599 * 120 = 71,880, well short of the 220,000 that
 * 10,000 rows take up.
 */
const FRAMES = 600;

/** Scrolls ten screens a second: how long a frame takes, and how long the page works for it. */
async function scrollThrough(page: Page): Promise<{ frame: number; work: number }> {
  const devtools = await page.context().newCDPSession(page);
  // Processor time, so that what else the machine does isn't counted.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  // The metric is a running total in seconds, so only the difference of two readings, here in
  // milliseconds, says anything.
  const worked = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000;
  };
  const before = await worked();
  // The function runs in the page and can't see this module's constants, so the number of frames
  // is passed in.
  const duration = await page.evaluate(async (frames) => {
    const { document, requestAnimationFrame } = globalThis as unknown as PageScope;
    const tree = document.querySelector('[role=tree]');
    const start = performance.now();
    for (let frame = 0; tree && frame < frames; frame += 1) {
      tree.scrollTop = frame * 120;
      // Lets the page draw before the next step. At 60 Hz that is about 16.7 ms, just under the
      // limit of 17.
      await new Promise(requestAnimationFrame);
    }
    return performance.now() - start;
  }, FRAMES);
  return { frame: duration / FRAMES, work: ((await worked()) - before) / FRAMES };
}

export default async function measureExplorer() {
  const application = await Application.start({ files: { 'readme.md': '' } });
  try {
    const { page } = application;
    const documents = join(application.folder, 'documents');
    await writeProject(documents, 300, 10);
    const opened = await openProject(page, documents);

    const rows = join(application.folder, 'rows');
    // 200 folders and 200 * 49 files make 10,000 rows once all is expanded.
    await writeProject(rows, 200, 49);
    await openProject(page, rows);
    // The first look at all files keeps the disk busy.
    await page.waitForTimeout(3000);
    const start = performance.now();
    await page.getByRole('button', { name: 'Expand all' }).first().click();
    await page.waitForFunction(() => {
      const tree = (globalThis as unknown as PageScope).document.querySelector('[role=tree]');
      // At 22 pixels a row this takes 9,091 rows, so nearly all have to be there.
      return (tree?.scrollHeight ?? 0) > 200_000;
    });
    const expanded = performance.now() - start;
    // Keeps work left over from expanding out of the scroll's numbers.
    await page.waitForTimeout(500);
    const { frame, work } = await scrollThrough(page);
    return [
      { what: 'opening a project of 3,000 documents', measured: opened, limit: 1000, unit: 'ms' },
      { what: 'opening 10,000 rows at once', measured: expanded, limit: 1000, unit: 'ms' },
      { what: 'a frame while 10,000 rows scroll', measured: frame, limit: 17, unit: 'ms' },
      { what: "the page's work for it", measured: work, limit: 16, unit: 'ms' },
    ];
  } finally {
    await application.close();
  }
}
