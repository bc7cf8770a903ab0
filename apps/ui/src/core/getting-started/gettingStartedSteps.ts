/**
 * Defines the steps of the getting started tour in one ordered list, from which the id type, the
 * lookups and the test for completion are derived.
 */
export const PLAYGROUND_MARKER_FILE = '1-first-request.pelm';
export const HEADERS_FILE = '2-headers.pelm';
export const REUSE_FILE = '3-reuse-blocks.pelm';

/**
 * The order counts, as `stepIndex` returns positions in it. `as const` keeps the ids literal, so
 * `StepId` follows when a step is added or renamed.
 */
const steps = [
  { id: 'selectEnv', label: 'Pick an environment', file: PLAYGROUND_MARKER_FILE, target: 'env' },
  { id: 'send', label: 'Send your first request', file: PLAYGROUND_MARKER_FILE, target: 'editor' },
  { id: 'writeEnv', label: 'Write an environment variable', target: 'envEditor' },
  { id: 'headers', label: 'Add a headers block', file: HEADERS_FILE, target: 'editor' },
  { id: 'blockMenu', label: "Open a block's menu", file: HEADERS_FILE, target: 'editor' },
  { id: 'reuse', label: 'Reuse a block with @', file: REUSE_FILE, target: 'editor' },
  { id: 'commit', label: 'Commit it to Git', target: 'sidebar' },
  { id: 'plugins', label: 'Open a plugin', target: 'plugins' },
  { id: 'pluginActions', label: 'Enable, disable or uninstall a plugin', target: 'pluginActions' },
  { id: 'outside', label: 'Run it outside the app', target: 'card' },
] as const;

export type StepId = (typeof steps)[number]['id'];
export type DoneSteps = Partial<Record<StepId, boolean>>;

export interface Step {
  id: StepId;
  label: string;
  /** The playground's document in which it is done. */
  file?: string;
  /** What its tip points at. */
  target: (typeof steps)[number]['target'];
}

export const GETTING_STARTED_STEPS: readonly Step[] = steps;
export const TOUR_FILE_NAMES = new Set([PLAYGROUND_MARKER_FILE, HEADERS_FILE, REUSE_FILE]);

/**
 * Gives -1 for null, and 1 for 'send', the second entry.
 */
export const stepIndex = (id: StepId | null): number => steps.findIndex((step) => step.id === id);
/**
 * An id that isn't in the list gives index -1, thus undefined, and falls back to the first step.
 */
export const stepById = (id: StepId): Step => steps[stepIndex(id)] ?? steps[0];
/**
 * A step without an entry in `done` counts as not done, so an empty object gives false.
 */
export const allStepsDone = (done: DoneSteps): boolean => steps.every(({ id }) => done[id]);
