// A bundle is imported from memory, where no module name resolves: it takes the page's modules from this map.
import * as floatingUi from '@floating-ui/react-dom';
import * as sdk from '@pelmor/sdk';
import type sharedLibraries from '@pelmor/sdk/sharedLibraries.json';
import * as sdkUi from '@pelmor/sdk/ui';
import * as reactQuery from '@tanstack/react-query';
import * as core from '@tiptap/core';
import * as model from '@tiptap/pm/model';
import * as state from '@tiptap/pm/state';
import * as tables from '@tiptap/pm/tables';
import * as transform from '@tiptap/pm/transform';
import * as view from '@tiptap/pm/view';
import * as react from '@tiptap/react';
import * as React from 'react';
import * as jsxRuntime from 'react/jsx-runtime';
import * as reactDom from 'react-dom';
import * as reactDomClient from 'react-dom/client';
import * as zustand from 'zustand';
import { pluginHelpers } from '../pluginHelpers';
import { applicationModules, largeApplicationModules } from './applicationModules';
import { loadEditorParts, NAMES_EDITOR_PARTS } from './lateEditorParts';

declare global {
  interface Window {
    /** Our own bundles ask for the libraries of a module that they load late. */
    __pelmor_load_shim__(name: string): Promise<unknown>;
  }
}

const libraries = {
  react: React,
  'react/jsx-runtime': jsxRuntime,
  'react-dom': reactDom,
  'react-dom/client': reactDomClient,
  '@pelmor/sdk': sdk,
  '@pelmor/sdk/ui': sdkUi,
  '@tanstack/react-query': reactQuery,
  zustand,
  '@floating-ui/react-dom': floatingUi,
  '@tiptap/core': core,
  '@tiptap/react': react,
  '@tiptap/pm/model': model,
  '@tiptap/pm/state': state,
  '@tiptap/pm/tables': tables,
  '@tiptap/pm/transform': transform,
  '@tiptap/pm/view': view,
};

/** These would slow every start, so each joins the map only for a bundle that names it. */
const largeLibraries: Record<
  Exclude<keyof typeof sharedLibraries, keyof typeof libraries> | 'lucide-react',
  () => Promise<unknown>
> = {
  '@tiptap/suggestion': () => import('@tiptap/suggestion'),
  '@codemirror/state': () => import('@codemirror/state'),
  '@codemirror/view': () => import('@codemirror/view'),
  '@codemirror/autocomplete': () => import('@codemirror/autocomplete'),
  '@codemirror/language': () => import('@codemirror/language'),
  '@codemirror/lint': () => import('@codemirror/lint'),
  '@lezer/common': () => import('@lezer/common'),
  '@lezer/highlight': () => import('@lezer/highlight'),
  yaml: () => import('yaml'),
  'lucide-react': async () => {
    const { icons } = await import('../../core/elements/iconSet');
    return { ...icons, icons };
  },
  'react-dnd': () => import('react-dnd'),
  'react-dnd-html5-backend': () => import('react-dnd-html5-backend'),
  'react-markdown': () => import('react-markdown'),
  'remark-gfm': () => import('remark-gfm'),
};

const loaders: Record<string, () => Promise<unknown>> = { ...largeLibraries, ...largeApplicationModules };

async function loadModule(name: string): Promise<unknown> {
  window.__pelmor_shims__[name] ??= await loaders[name]?.();
  return window.__pelmor_shims__[name];
}

export function publishModuleMap(): void {
  window.__pelmor_shims__ ??= { ...libraries, ...applicationModules };
  // A bundle that was downloaded for an older version writes `late-shim:` before the name.
  window.__pelmor_load_shim__ = (name) => loadModule(name.replace('late-shim:', ''));
  window.__pelmorHelpers__ = pluginHelpers;
}

/** Our own bundles take the editor from the map. The whole of it is for those of others. */
export async function publishEditorFramework(): Promise<void> {
  window.tiptap ??= (await import('../editorFramework')).editorFramework;
}

/** Completes the map for somebody else's bundle, before that is evaluated. Ours ask for what they need. */
export async function loadModulesNamedIn(bundle: string): Promise<void> {
  const quoted = new RegExp(`["'\`](${Object.keys(loaders).join('|')})["'\`]|__pelmor_shims__\\.(yaml)`, 'g');
  const names = new Set([...bundle.matchAll(quoted)].flatMap(([, name, member]) => name ?? member ?? []));
  await Promise.all([...[...names].map(loadModule), NAMES_EDITOR_PARTS.test(bundle) && loadEditorParts()]);
}
