import { HookRegistry } from '@pelmor/engine';

export { PipelineStage } from '@pelmor/engine';

/** The hooks that plugins run around the requests of this page. */
export const hookRegistry = new HookRegistry({ isWindow: true });
