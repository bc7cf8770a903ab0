import { type AnyExtension, getSchema } from '@tiptap/core';
import type { Schema } from '@tiptap/pm/model';
import { useSyncExternalStore } from 'react';
import { useEditorEnhancementStore } from '../../../plugins/useEditorEnhancementStore';
import { usePluginStore } from '../../../plugins/usePluginStore';
import { dropBrokenExtensions } from './dropBrokenExtensions';
import { afterPluginExtensions, pelmorExtensions } from './extensions';

export interface ExtensionsAndSchema {
  finalExtensions: AnyExtension[];
  /** For reading documents without an editor. Nodes for an editor are made with its own `schema`. */
  readonly memoizedSchema: Schema;
}

let assembled: (ExtensionsAndSchema & { ofPlugins: AnyExtension[] }) | undefined;

/** The same object until plugins have been loaded anew; while they load, their list lacks types. */
export function getExtensionsAndSchema(): ExtensionsAndSchema {
  const ofPlugins = useEditorEnhancementStore.getState().pelmorExtensions;
  const { isInitialized, hasEverInitialized } = usePluginStore.getState();
  if (assembled && (assembled.ofPlugins === ofPlugins || (hasEverInitialized && !isInitialized)))
    return assembled;
  const finalExtensions = [...pelmorExtensions, ...ofPlugins, ...afterPluginExtensions];
  let schema: Schema | undefined;
  assembled = {
    ofPlugins,
    finalExtensions,
    get memoizedSchema() {
      try {
        schema ??= getSchema(finalExtensions);
        return schema;
      } catch (failure) {
        // Not during a render. "Try again" then works.
        queueMicrotask(() => dropBrokenExtensions(failure));
        throw failure;
      }
    },
  };
  return assembled;
}

function subscribe(listener: () => void): () => void {
  const stops = [useEditorEnhancementStore.subscribe(listener), usePluginStore.subscribe(listener)];
  return () => {
    for (const stop of stops) stop();
  };
}

export const usePelmorExtensionsAndSchema = (): ExtensionsAndSchema =>
  useSyncExternalStore(subscribe, getExtensionsAndSchema);
