import { PluginTimeoutError } from '../plugins/withPluginTimeout';
import type { HookContext } from './hookContexts';
import { PipelineStage } from './pipelineStage';
import { describePluginFailure } from './reportPluginFailure';

type HookHandler<Stage> = (context: HookContext<Stage>) => unknown;
export type WaitForHook = (extensionId: string, work: unknown) => unknown;

export interface RegisteredHook {
  extensionId: string;
  stage: PipelineStage;
  handler: HookHandler<never>;
  priority: number;
}

export interface HookFailure {
  extensionId: string;
  error: unknown;
}

const slot = Symbol.for('pelmor.hookRegistry');

/** The hooks that plugins run around a request, by stage and ascending priority. */
export class HookRegistry {
  readonly #hooks = new Map<PipelineStage, RegisteredHook[]>();

  /**
   * In a window, a priority of 0 counts as the default, 100, and errors are printed for the authors of plugins. A run
   * prints none: HTTP clients' errors hold the whole request, and a build server keeps what it reads.
   */
  constructor(private readonly options: { isWindow?: boolean } = {}) {}

  /** One for the whole process, also for copies of this module inside plugin bundles. */
  static getInstance(): HookRegistry {
    const shared = globalThis as { [slot]?: HookRegistry };
    shared[slot] ??= new HookRegistry();
    return shared[slot];
  }

  registerHook<Stage extends PipelineStage>(
    extensionId: string,
    stage: Stage,
    handler: HookHandler<Stage>,
    priority = 100,
  ): void {
    const hooks = this.#hooks.get(stage) ?? [];
    const order = Number.isNaN(priority) || (priority === 0 && this.options.isWindow) ? 100 : priority;
    const before = hooks.findIndex((hook) => hook.priority > order);
    hooks.splice(before === -1 ? hooks.length : before, 0, { extensionId, stage, handler, priority: order });
    this.#hooks.set(stage, hooks);
  }

  unregisterExtension(extensionId: string): void {
    for (const [stage, hooks] of this.#hooks)
      this.#hooks.set(
        stage,
        hooks.filter((hook) => hook.extensionId !== extensionId),
      );
  }

  getHooks(stage: PipelineStage): readonly RegisteredHook[] {
    return this.#hooks.get(stage) ?? [];
  }

  /**
   * Runs the stage's hooks in turn, also when one throws. Gives those that threw. Throws itself when one runs out of
   * time before the request is sent.
   */
  async executeHooks<Stage extends PipelineStage>(
    stage: Stage,
    context: HookContext<Stage>,
    waitForHook: WaitForHook = (_, work) => work,
  ): Promise<HookFailure[]> {
    const failures: HookFailure[] = [];
    for (const { extensionId, handler } of [...this.getHooks(stage)]) {
      try {
        await waitForHook(extensionId, handler(context as never));
      } catch (error) {
        // It may change the request at any time, or have been about to cancel it.
        if (error instanceof PluginTimeoutError && stage !== PipelineStage.PostProcessing)
          throw new Error(describePluginFailure(extensionId, 'preparing the request', error));
        if (this.options.isWindow)
          console.error(`[HookRegistry] Error in hook ${extensionId} at ${stage}:`, error);
        failures.push({ extensionId, error });
      }
    }
    return failures;
  }

  clearAll(): void {
    this.#hooks.clear();
  }

  getStats(): Record<string, number> {
    return Object.fromEntries([...this.#hooks].map(([stage, hooks]) => [stage, hooks.length]));
  }
}
