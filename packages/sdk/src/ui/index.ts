import type { Bridge } from '@pelmor/contract';

declare global {
  interface Window {
    /** The way to the core. The core part's channels are under `ipc`, as `ext:<plugin id>:<channel>`. */
    bridge: Bridge;
    /** The libraries that the page shares, by the names of `sharedLibraries.json`. */
    __pelmor_shims__: Record<string, unknown>;
  }
}

export type * from './blockKit';
export type * from './blockViews';
export type * from './codeEditor';
export type * from './contributions';
export type * from './editorContributions';
export type * from './editorMembers';
export type * from './history';
export type * from './paste';
export type * from './pluginContext';
export type * from './pluginEvents';
export { preloadable } from './preloadable';
export type * from './projectMembers';
export type * from './requestMembers';
export type * from './requests';
export type * from './streams';
export type * from './windowMembers';
export type { Bridge };
