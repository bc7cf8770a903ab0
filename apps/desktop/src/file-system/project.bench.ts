/*
 * Measures a large generated project in a test core: opening the tree, answering typed queries,
 * noticing an outside change, and processor use at rest. The results come back with their limits,
 * and the core is closed even if a step fails. The pauses between steps keep the work of one out
 * of the figures of the next.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { startTestCore } from '../testing/startTestCore';

const FOLDERS = 300;
const DOCUMENTS = 10;

/** A project of 3,000 documents, asked as the page asks. */
export default async function measureProject() {
  const core = await startTestCore();
  try {
    const project = join(core.folder, 'large');
    for (let folder = 0; folder < FOLDERS; folder += 1) {
      // Spreads the folders over 20 areas, so the first level stays short: service-47 lands in
      // area-7.
      const path = join(project, `area-${folder % 20}`, `service-${folder}`);
      await mkdir(path, { recursive: true });
      await Promise.all(
        Array.from({ length: DOCUMENTS }, (_, index) =>
          writeFile(join(path, `request-${index}.pelm`), `# Request ${index}\n`),
        ),
      );
    }
    const time = async (action: () => Promise<unknown>) => {
      const start = performance.now();
      await action();
      return performance.now() - start;
    };
    // The wait begins before the project is opened, so that an early event isn't missed.
    const ready = core.next('file:new');
    const tree = await time(() => core.bridge.files.tree(project));
    await core.bridge.state.setActiveProject(project);
    // This first listing is not timed, so the figures below are for queries in a session that is
    // already open.
    await core.bridge.files.flatList(project, 'bench', '');
    const keys = [];
    for (const query of ['r', 're', 'req', 'req ', 'req 7']) {
      keys.push(await time(() => core.bridge.files.flatList(project, 'bench', query)));
    }
    // Index 2 is the middle of the five sorted times.
    const typed = keys.sort((a, b) => a - b)[2] ?? 0;

    // The watcher tells the first change once it has looked at everything.
    const probe = setInterval(() => void writeFile(join(project, `probe-${Date.now()}`), ''), 200);
    await ready;
    clearInterval(probe);
    await new Promise((resolve) => setTimeout(resolve, 1000));
    const outside = await time(async () => {
      // Listen first, write second: the event could otherwise come before anyone waits for it.
      const told = core.next('file:changed');
      await writeFile(join(project, 'area-3/service-3/request-3.pelm'), 'changed');
      await told;
    });
    await new Promise((resolve) => setTimeout(resolve, 1000));
    const before = process.cpuUsage();
    await new Promise((resolve) => setTimeout(resolve, 2000));
    // The values are microseconds over two seconds, so dividing by 20,000 gives percent: 40,000 of
    // 2,000,000 is 2%.
    const { user, system } = process.cpuUsage(before);
    return [
      { what: 'first level of the tree', measured: tree, limit: 50, unit: 'ms' },
      { what: 'files for a typed query, at the median', measured: typed, limit: 30, unit: 'ms' },
      { what: "another program's change told", measured: outside, limit: 600, unit: 'ms' },
      { what: 'processor while nothing happens', measured: (user + system) / 20_000, limit: 2, unit: '%' },
    ];
  } finally {
    await core.close();
  }
}
