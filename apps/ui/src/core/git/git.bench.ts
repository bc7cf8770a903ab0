/*
 * Measures how quickly the source control panel copes with large repositories and returns the
 * figures with their limits. It builds one repository with many files and one with many commits,
 * then switches between them in a running application, timing from within the page. The time that
 * git itself takes is subtracted where it would hide the panel's own share. Scrolling, held keys
 * and a hanging fetch are measured at the end, on the long history.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import type { Bridge } from '@pelmor/contract';
import type { Page } from 'playwright-core';
import { Application } from '../../../../../tests/harness';
import { median } from '../../../../../tests/median';
import { TestRepository } from '../../../../desktop/src/testing/TestRepository';

const FILES = 20_000;
const CHANGED = 2000;
const COMMITS = 20_000;
const ROUNDS = 5;
const FRAMES = 300;

interface PageElement {
  scrollTop: number;
  textContent: string;
  click: () => void;
  dispatchEvent: (event: unknown) => void;
}
/** What the page offers to code that runs in it. */
interface PageScope {
  bridge: Bridge;
  document: { querySelector: (selector: string) => PageElement | null };
  requestAnimationFrame: (callback: (time: number) => void) => void;
  KeyboardEvent: new (type: string, options: object) => unknown;
}

/**
 * Spreads the files over 200 folders: index 203 becomes service-3/request-203.txt, and 20,000
 * files make 100 to a folder.
 */
const fileName = (index: number): string => `service-${index % 200}/request-${index}.txt`;

/**
 * For synchronous work; a promise would be timed up to its creation, not its end.
 */
function timed(run: () => unknown): number {
  const start = performance.now();
  run();
  return performance.now() - start;
}

/** Every fifth commit merges the one before it. */
function createRepository(folder: string, commits: number, files: number): TestRepository {
  const repository = TestRepository.create(folder);
  // The files share the blob with mark 1, so the import stores a single content however many there
  // are.
  const all = Array.from({ length: files }, (_, index) => `M 644 :1 ${fileName(index)}\n`).join('');
  const history = Array.from({ length: commits }, (_, index) => {
    // Mark 1 is the blob, so commit n has mark n + 2. Commit 4 thus takes mark 3, which is commit
    // 1, as first parent and merges mark 5, commit 3; commits 2 and 3 become the side branch.
    // Without a from line, a commit follows the tip of the branch.
    const parents = index % 5 === 4 ? `from :${index - 1}\nmerge :${index + 1}\n` : '';
    const subject = `Commit ${index}`;
    const header = `commit refs/heads/main\nmark :${index + 2}\ncommitter Ada <a@b> ${1e9 + index} +0000\n`;
    // The length that fast-import expects is in bytes; it equals the string's length as long as
    // the subject is plain ASCII.
    return `${header}data ${subject.length}\n${subject}\n${parents}${index === 0 ? all : ''}\n`;
  });
  execFileSync('git', ['fast-import', '--quiet'], {
    cwd: folder,
    input: `blob\nmark :1\ndata 1\na\n${history.join('')}`,
  });
  // The import writes objects and the branch but no files, so the working tree is filled here.
  repository.git('reset', '--hard', '--quiet');
  return repository;
}

/** From a click to the frame after which something shows; measured in the page, since Playwright polls slowly. */
const clickUntil = (page: Page, clicked: string, shown: string): Promise<number> =>
  page.evaluate(
    async ([button = '', result = '']) => {
      const { document, requestAnimationFrame } = globalThis as unknown as PageScope;
      const start = performance.now();
      document.querySelector(button)?.click();
      // Waits for at least one frame. After 30 seconds it gives up without an error, and the
      // result is then a duration of about 30,000 ms.
      do await new Promise(requestAnimationFrame);
      while (!document.querySelector(result) && performance.now() - start < 30_000);
      return performance.now() - start;
    },
    [clicked, shown],
  );

/** Switching drops all that the page knows of a repository. */
async function switchTo(page: Page, name: string, shown: string): Promise<number> {
  await page.locator('#left-sidebar button[aria-haspopup=dialog]').click();
  const row = `[cmdk-item][data-value$="${name}"]`;
  await page.locator(row).waitFor();
  const duration = await clickUntil(page, row, shown);
  // Lets the rest of the panel load outside the measured time.
  await page.waitForTimeout(700);
  return duration;
}

const frameWhile = (page: Page, doing: 'scrolling' | 'keys'): Promise<number> =>
  page.evaluate(
    async ({ doing, frames }) => {
      const { document, requestAnimationFrame, KeyboardEvent } = globalThis as unknown as PageScope;
      const list = document.querySelector('[aria-label="Commit history"]');
      if (!list) throw new Error('The history is not shown.');
      const start = performance.now();
      for (let frame = 0; frame < frames; frame += 1) {
        // Moves 120 pixels a frame, which comes to 35,880 after 300 frames.
        if (doing === 'scrolling') list.scrollTop = frame * 120;
        else list.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }));
        await new Promise(requestAnimationFrame);
      }
      // The mean over the frames, so a single slow one is evened out.
      return (performance.now() - start) / frames;
    },
    { doing, frames: FRAMES },
  );

/** How much longer a status and a commit take while a fetch waits for a server that never answers. */
async function delayByHangingFetch(page: Page, repository: TestRepository): Promise<number> {
  const commitOften = async () => {
    const durations: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      // New content in each round, or there would be nothing to commit.
      repository.write({ [fileName(0)]: String(Math.random()) });
      const start = performance.now();
      await page.evaluate(async (path) => {
        const { git } = (globalThis as unknown as PageScope).bridge;
        await git.getStatus();
        await git.stage([path]);
        await git.commit('More');
      }, fileName(0));
      durations.push(performance.now() - start);
      // The panel reads everything again after a commit; that must not fall into the next round.
      await page.waitForTimeout(1500);
    }
    return median(durations);
  };
  // Port 0 lets the system choose a free one. The server accepts connections but writes nothing,
  // so a fetch from it hangs.
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  repository.git('remote', 'add', 'origin', `http://127.0.0.1:${(server.address() as AddressInfo).port}/a`);
  // Listens before the fetch begins, so the connection can't be missed.
  const connected = once(server, 'connection');
  const alone = await commitOften();
  // The void keeps the promise from being returned; evaluate would otherwise wait for the fetch
  // that hangs. The catch takes the failure that destroying the socket causes.
  await page.evaluate(
    () => void (globalThis as unknown as PageScope).bridge.git.fetchRemote().catch(() => {}),
  );
  // Once connected, git is surely waiting for the server while the second series runs.
  const [socket] = await connected;
  const meanwhile = await commitOften();
  // Ends the fetch. Closing the server alone would stop new connections but leave this one open.
  socket.destroy();
  server.close();
  return meanwhile - alone;
}

export default async function measureGit() {
  const application = await Application.start({ files: { 'readme.md': '' } });
  try {
    const { page } = application;
    const project = join(application.folder, 'large');
    // One commit with 20,000 files here, 20,000 commits with one file below: the size of the tree
    // and the length of the history are measured apart.
    const wide = createRepository(join(project, 'wide'), 1, FILES);
    const long = createRepository(join(project, 'long'), COMMITS, 1);
    const changed = Array.from({ length: CHANGED }, (_, index) => fileName(index));
    wide.write(Object.fromEntries(changed.map((name) => [name, 'changed'])));
    await page.evaluate(
      (path) => (globalThis as unknown as PageScope).bridge.state.setActiveProject(path),
      project,
    );
    await page.getByRole('tab', { name: 'Source Control' }).click();
    // The first look at all files keeps the disk busy.
    await page.waitForTimeout(5000);

    const [lists, staging, rows]: [number[], number[], number[]] = [[], [], []];
    const changes = '[aria-label=Changes] [data-scm-row]';
    for (let round = 0; round < ROUNDS; round += 1) {
      const status = timed(() => wide.git('status', '--porcelain', '-uall'));
      lists.push((await switchTo(page, 'wide', changes)) - status);
      const staged = await clickUntil(page, '[aria-label="Stage all"]', '[aria-label=Staged] [data-scm-row]');
      // Unstages what the click has staged, so that git add below has the same work to do; the
      // second reset restores the state for the next round.
      wide.git('reset', '--quiet');
      staging.push(staged - timed(() => wide.git('add', '--', ...changed)));
      wide.git('reset', '--quiet');
      // Also leaves the wide repository, so that the next round has to switch back to it.
      rows.push(await switchTo(page, 'long', `[data-hash="${long.git('rev-parse', 'HEAD')}"]`));
    }
    // Runs 19 times, for loaded from 100 to 1,900; at 100 commits a click this brings the list to
    // 2,000.
    for (let loaded = 100; loaded < 2000; loaded += 100) {
      await page.getByRole('button', { name: 'Load More Commits' }).click();
    }
    await page.mouse.move(700, 300);
    await page.waitForTimeout(1000);
    // The awaits inside run in the order of the entries. The hanging fetch comes last, since it
    // adds commits and a remote to the long repository.
    return [
      {
        what: '2,000 changes of 20,000 files show, beyond git status',
        measured: median(lists),
        limit: 300,
        unit: 'ms',
      },
      { what: 'staging them all, beyond git add', measured: median(staging), limit: 300, unit: 'ms' },
      { what: 'the first 100 of 20,000 commits show', measured: median(rows), limit: 300, unit: 'ms' },
      {
        what: 'a frame while 2,000 commits scroll',
        measured: await frameWhile(page, 'scrolling'),
        limit: 17,
        unit: 'ms',
      },
      {
        what: 'a frame while an arrow key is held',
        measured: await frameWhile(page, 'keys'),
        limit: 17,
        unit: 'ms',
      },
      {
        what: 'what a hanging fetch adds to status and commit',
        measured: await delayByHangingFetch(page, long),
        limit: 100,
        unit: 'ms',
      },
    ];
  } finally {
    // Runs after a failed measurement too, so the application isn't left open.
    await application.close();
  }
}
