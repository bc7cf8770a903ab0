import * as React from 'react';
import { pelmorLog } from '../core/log/Logger';
import type { editorFramework } from './editorFramework';

declare global {
  interface Window {
    React?: typeof React;
    tiptap?: typeof editorFramework;
    pelmorLog?: typeof pelmorLog;
    __EXTENSION_HOOK__?: unknown;
  }
}

const HOOK = '__EXTENSION_HOOK__';
const UNHOOK = '__EXTENSION_UN_HOOK__';

/** What plugin bundles and a developer at the console find on the window. */
export function publishPageGlobals(): void {
  window.React = React;
  window.pelmorLog = pelmorLog;
}

/** Keeps what the page last told itself under the hook's name. Frames and other windows can't set it. */
export function followExtensionHook(): void {
  window.addEventListener('message', ({ source, data }: MessageEvent) => {
    if (source !== window) return;
    if (data?.event === HOOK) window.__EXTENSION_HOOK__ = data.eventData;
    if (data?.event === UNHOOK) delete window.__EXTENSION_HOOK__;
  });
}
