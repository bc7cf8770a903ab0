import { messageOf } from '@pelmor/sdk';
import type { PluginContext } from '@pelmor/sdk/ui';
import { type ImportPlan, type Point, REPORT_NAME } from './ImportPlan';
import { planInWorker } from './planInWorker';
import { documentText, reportSections, reportTexts } from './writer/documentText';

export interface ImportRun {
  context: PluginContext;
  signal: AbortSignal;
  showProgress(text: string): void;
}

type File = { path: string; text: string };

const WRITES_AT_ONCE = 40;
const TURN_MS = 12;

const count = (number: number) => number.toLocaleString('en');
const counted = (number: number, noun: string) => `${count(number)} ${noun}${number === 1 ? '' : 's'}`;
const isRequest = ({ path }: { path: string }) => path.endsWith('.pelm');

/** Reads the tab's text and plans its import. Writes nothing. */
export async function readSource(
  { context, signal }: ImportRun,
  tab: Parameters<PluginContext['tab']['getText']>[0],
): Promise<{ project: string; plan: ImportPlan }> {
  const project = await context.project.getActiveProject();
  if (!project) throw new Error('Open a project first.');
  if (await context.project.isLocked()) throw new Error('The project is locked. Unlock it first.');
  // It loads while the worker reads; a failure shows where it is needed.
  context.helpers.loadDocumentFormat().catch(() => {});
  const [text, entries] = await Promise.all([context.tab.getText(tab), context.fs.list()]);
  const folders = tab.source ? [project, tab.source.replace(/[^/\\]*$/, '')] : [project];
  const source = { text, path: tab.source ?? `${project}/${tab.title}` };
  const order = { source, existing: entries.map(({ name }) => name) };
  return {
    project,
    plan: await planInWorker(order, (path) => context.files.readInside(folders, path), signal),
  };
}

async function openPoints({ context }: ImportRun, plan: ImportPlan, parent?: string): Promise<Point[]> {
  const { data } = await context.environments.load();
  const inherited = data[parent ?? ''] ?? {};
  const points: Point[] = [];
  for (const point of plan.points) {
    const isMet = point.file
      ? await context.fs.exists(point.file)
      : Object.hasOwn(inherited, point.variable ?? '');
    if (!isMet) points.push(point);
  }
  return points;
}

async function makeFiles(
  { context, signal, showProgress }: ImportRun,
  plan: ImportPlan,
  points: Point[],
): Promise<File[]> {
  const format = await context.helpers.loadDocumentFormat();
  const total = plan.documents.filter(isRequest).length;
  let done = 0;
  let turnStart = performance.now();
  async function letPageWork(): Promise<void> {
    if (performance.now() - turnStart < TURN_MS) return;
    showProgress(`Converting ${count(done)} of ${count(total)}`);
    await context.helpers.nextTask();
    signal.throwIfAborted();
    turnStart = performance.now();
  }

  const files: File[] = [];
  for (const { path, nodes } of plan.documents) {
    try {
      files.push({ path, text: documentText(path, nodes, format) });
    } catch (failure) {
      points.push({ place: path, text: `It was left out: ${messageOf(failure)}` });
    }
    if (isRequest({ path })) done += 1;
    await letPageWork();
  }
  const report: string[] = [];
  for (const text of reportTexts(plan.name, points, format)) {
    report.push(text.trim());
    await letPageWork();
  }
  // The report goes first, so that an import which stops halfway has one.
  return [{ path: REPORT_NAME, text: `${report.join('\n\n')}\n` }, ...plan.protoFiles, ...files];
}

/** Gives a sentence for the toast where the user must still choose the environment. */
async function addEnvironment(
  { context: { environments } }: ImportRun,
  project: string,
  plan: ImportPlan,
  parent?: string,
): Promise<string> {
  if (!plan.environment) return '';
  const { activeEnv } = await environments.load(project);
  const path = [...(parent?.split('.') ?? []), ...plan.environment.path];
  // The source's first environment has the collection's variables too.
  const [own = '', first = own] = await environments.merge([{ ...plan.environment, path }], project);
  if (!activeEnv) await environments.setActive(first, project);
  const { displayNames } = await environments.load(project);
  return activeEnv ? ` Choose the environment "${displayNames[first] ?? first}" to use it.` : '';
}

/** Writes what was planned, and tells the user what stands, however it ends. `parent` is an environment's key. */
export async function writePlan(
  run: ImportRun,
  project: string,
  plan: ImportPlan,
  parent?: string,
): Promise<void> {
  const { context, signal, showProgress } = run;
  const points = await openPoints(run, plan, parent);
  const files = plan.isEnvironment && points.length === 0 ? [] : await makeFiles(run, plan, points);
  const requests = files.filter(isRequest);
  signal.throwIfAborted();
  if ((await context.project.getActiveProject()) !== project)
    throw new Error('Another project was opened meanwhile.');
  const advice = await addEnvironment(run, project, plan, parent);

  let folder: string | undefined;
  let written = 0;
  try {
    if (files.length > 0) folder = await context.project.createNewFolder(project, plan.folder);
    for (const path of plan.folders) {
      signal.throwIfAborted();
      await context.project.createFolder(`${project}/${folder}/${path}`);
    }
    for (let start = 0; start < files.length; start += WRITES_AT_ONCE) {
      signal.throwIfAborted();
      const batch = files.slice(start, start + WRITES_AT_ONCE);
      await context.project.createFiles(
        batch.map(({ path, text }) => ({ path: `${project}/${folder}/${path}`, text })),
      );
      written += batch.filter(isRequest).length;
      showProgress(`${count(written)} of ${count(requests.length)}`);
    }
  } catch (failure) {
    const stands = folder
      ? `${count(written)} of ${counted(requests.length, 'request')} are in "${folder}".`
      : 'No request was written.';
    const reason = signal.aborted ? 'The import was cancelled.' : `The import stopped. ${messageOf(failure)}`;
    const environment = plan.environment ? ` The environment of "${plan.name}" was added.` : '';
    return context.ui.showToast(`${reason} ${stands}${environment}`, signal.aborted ? 'warning' : 'error');
  }

  const what = plan.isEnvironment
    ? `the environment "${plan.name}"`
    : `${counted(written, 'request')} into "${folder}"`;
  const listed = reportSections(points).flatMap(([, entries]) => entries).length;
  const toCheck = listed > 0 ? `, with ${counted(listed, 'point')} to check` : '';
  context.ui.showToast(
    `Imported ${what}${toCheck}.${advice}`,
    written > 0 || plan.environment ? 'success' : 'warning',
  );
  const shown = (points.length === 0 && requests[0]) || files[0];
  if (shown)
    await context.project
      .openFile(`${project}/${folder}/${shown.path}`, true)
      .catch((failure) => context.ui.showToast(messageOf(failure), 'error'));
}

export async function chooseParent(
  context: PluginContext,
  name: string,
  onChosen: (parent?: string) => void,
): Promise<void> {
  const { order, displayNames, profileFile, sourcePaths = {} } = await context.environments.load();
  const keys = profileFile ? order.filter((key) => !Object.hasOwn(sourcePaths, key)) : [];
  if (keys.length === 0) return onChosen();
  await context.blocks.pick<{ label: string; hint: string; key?: string }>({
    title: `"${name}" inherits from`,
    placeholder: 'Search environments',
    load: async () => [
      { label: 'None', hint: 'It stands on its own' },
      ...keys.map((key) => ({ key, label: displayNames[key] ?? key, hint: key })),
    ],
    onPick: ({ key }) => onChosen(key),
  });
}
