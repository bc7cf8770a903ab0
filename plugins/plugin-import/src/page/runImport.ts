import { type EnvAddition, messageOf } from '@pelmor/sdk';
import type { PluginContext } from '@pelmor/sdk/ui';
import { type ImportPlan, type Point, REPORT_NAME } from './ImportPlan';
import { planInWorker } from './planInWorker';
import { variableName } from './readers/values';
import { documentText, reportSections, reportTexts } from './writer/documentText';
import { plainName } from './writer/names';

export interface ImportRun {
  context: PluginContext;
  signal: AbortSignal;
  showProgress(text: string): void;
}

type File = { path: string; text: string };
type Loaded = Awaited<ReturnType<PluginContext['environments']['load']>>;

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

/** To be called in a long loop. */
function pauses({ context, signal }: ImportRun, onPause = () => {}): () => Promise<void> {
  let turnStart = performance.now();
  return async () => {
    if (performance.now() - turnStart < TURN_MS) return;
    onPause();
    await context.helpers.nextTask();
    signal.throwIfAborted();
    turnStart = performance.now();
  };
}

async function makeFiles(run: ImportRun, plan: ImportPlan, points: Point[]): Promise<File[]> {
  const format = await run.context.helpers.loadDocumentFormat();
  const total = plan.documents.filter(isRequest).length;
  let done = 0;
  const letPageWork = pauses(run, () => run.showProgress(`Converting ${count(done)} of ${count(total)}`));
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
  return [...plan.protoFiles, ...files];
}

async function makeReport(
  run: ImportRun,
  plan: ImportPlan,
  points: Point[],
  environment?: string,
): Promise<File> {
  const format = await run.context.helpers.loadDocumentFormat();
  const letPageWork = pauses(run);
  const report: string[] = [];
  for (const text of reportTexts(plan.name, points, format, environment)) {
    report.push(text.trim());
    await letPageWork();
  }
  return { path: REPORT_NAME, text: `${report.join('\n\n')}\n` };
}

/** The environments that an import can add to: neither `.env` files nor those of nested folders. */
const ownKeys = ({ order, sourcePaths = {} }: Loaded): string[] =>
  order.filter((key) => !Object.hasOwn(sourcePaths, key) && !/[\\/]\.env[^\\/]*$/.test(key));

/** The names of an environment's parents and its own, which may itself have dots. */
function pathOf(key: string, keys: string[]): string[] {
  const parent = keys.findLast((one) => key.startsWith(`${one}.`));
  return parent === undefined ? [key] : [...pathOf(parent, keys), key.slice(parent.length + 1)];
}

const isNamedAfter = (name: string, collection: string): boolean =>
  `${variableName(name, 100)}_`.startsWith(`${variableName(collection, 100)}_`);

/**
 * An environment may have been imported before its collection, as its name tells. It gets the names that lead the
 * requests to its secrets; others keep theirs from the collection's servers.
 */
function completeEarlier({ name, folder, environment }: ImportPlan, loaded: Loaded): EnvAddition[] {
  // The environment may belong to the other collection of this name, whose folder is there already.
  if (folder !== plainName(name)) return [];
  const keys = ownKeys(loaded);
  return keys.flatMap((key) => {
    const known = loaded.data[key] ?? {};
    if (!isNamedAfter(loaded.displayNames[key] ?? key, name)) return [];
    const links = Object.entries(environment?.publicVars ?? {}).filter(
      ([link, value]) =>
        !Object.hasOwn(known, link) && Object.hasOwn(known, /^\{\{([^{}]+)\}\}$/.exec(value)?.[1] ?? ''),
    );
    if (links.length === 0) return [];
    return { path: pathOf(key, keys), publicVars: Object.fromEntries(links), privateVars: {} };
  });
}

/** Gives the label of the environment to choose, and whether it is chosen already. */
async function addEnvironment(
  { context }: ImportRun,
  project: string,
  plan: ImportPlan,
  parent?: string,
): Promise<{ environment?: string; isActive?: boolean }> {
  if (!plan.environment) return {};
  const { environments } = context;
  const loaded = await environments.load(project);
  const isActive = !loaded.activeEnv && !loaded.lostEnv;
  const earlier = plan.isEnvironment ? [] : completeEarlier(plan, loaded);
  const path = [...(parent ? pathOf(parent, ownKeys(loaded)) : []), ...plan.environment.path];
  // The source's first environment has the collection's variables too.
  const keys = await environments.merge([...earlier, { ...plan.environment, path }], project);
  const [own = '', first = own] = keys.slice(earlier.length);
  if (isActive) await environments.setActive(first, project);
  const { displayNames } = await environments.load(project);
  return { environment: displayNames[first] ?? first, isActive };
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
  const documents = await makeFiles(run, plan, points);
  const requests = documents.filter(isRequest);
  signal.throwIfAborted();
  if ((await context.project.getActiveProject()) !== project)
    throw new Error('Another project was opened meanwhile.');
  const { environment, isActive } = await addEnvironment(run, project, plan, parent);

  let folder: string | undefined;
  let files: File[] = [];
  let written = 0;
  try {
    // It goes first, so that an import which stops halfway has one.
    if (!plan.isEnvironment || points.length > 0)
      files = [
        await makeReport(run, plan, points, plan.isEnvironment ? undefined : environment),
        ...documents,
      ];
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
    const added = environment ? ` The environment of "${plan.name}" was added.` : '';
    return context.ui.showToast(`${reason} ${stands}${added}`, signal.aborted ? 'warning' : 'error');
  }

  const what = plan.isEnvironment
    ? `the environment "${plan.name}"`
    : `${counted(written, 'request')} into "${folder}"`;
  const listed = reportSections(points).flatMap(([, entries]) => entries).length;
  const toCheck = listed > 0 ? `, with ${counted(listed, 'point')} to check` : '';
  const advice = environment && !isActive ? ` Choose the environment "${environment}" to use it.` : '';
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
  plan: ImportPlan,
  onChosen: (parent?: string) => void,
): Promise<void> {
  const loaded = await context.environments.load();
  const keys = ownKeys(loaded);
  if (keys.length === 0) return onChosen();
  const rows = keys.map((key) => ({ key, label: loaded.displayNames[key] ?? key, hint: key }));
  const named = rows
    .filter(({ label }) => isNamedAfter(plan.name, label))
    .sort((one, other) => other.label.length - one.label.length);
  // With a "Dev" of another API, its servers would get the secrets that this one inherits. A collection has requests.
  const contents = await Promise.all(named.map(({ label }) => context.fs.list(plainName(label))));
  const likely =
    named.find((_, index) => contents[index]?.some(({ name }) => name !== REPORT_NAME)) ??
    (rows.length === 1 ? rows[0] : undefined);
  await context.blocks.pick<{ label: string; hint: string; key?: string }>({
    title: `"${plan.name}" inherits from`,
    placeholder: 'Search environments',
    // The first is selected.
    load: async () => [
      ...(likely ? [likely] : []),
      { label: 'None', hint: 'It stands on its own' },
      ...rows.filter((row) => row !== likely),
    ],
    onPick: ({ key }) => onChosen(key),
  });
}
