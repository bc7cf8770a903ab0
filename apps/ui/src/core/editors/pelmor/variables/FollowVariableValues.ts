import type { Editor } from '@tiptap/core';
import { useCallback, useEffect, useSyncExternalStore } from 'react';
import { askPlugin } from '../../../../plugins/askPlugin';
import {
  useEnvironmentKeys,
  useFileEnvironment,
  usePelmVariableData,
  usePelmVariablesKeys,
} from '../../../environment/hooks';
import { variablesFileOf } from '../../../tabs/variablesFile';
import { usePelmorEditorStore } from '../usePelmorEditorStore';
import { setVariableValues } from './variableValues';

/** Where no value could be read, the names alone count as known. */
const valuesOrNames = (values: Record<string, unknown> = {}, names: string[] = []) =>
  Object.keys(values).length > 0 ? values : Object.fromEntries(names.map((name) => [name, '']));

/** What the document's own blocks set before a request is sent: until then it has no value to show. */
function useVariablesOfBlocks(editor: Editor | null): string {
  const subscribe = useCallback(
    (onChange: () => void) => {
      editor?.on('update', onChange);
      return () => void editor?.off('update', onChange);
    },
    [editor],
  );
  return useSyncExternalStore(subscribe, () => {
    if (!editor || editor.isDestroyed) return '';
    return editor.state.doc.children
      .flatMap((block) => {
        const { variables } = block.type.spec;
        return (variables && askPlugin('The variables of a block', () => variables(block))) ?? [];
      })
      .join('\n');
  });
}

/** While it is mounted, the marks of variables follow the active document's environment. It draws nothing. */
export function FollowVariableValues(): null {
  const path = usePelmorEditorStore(
    ({ filePath, editor }) => filePath ?? variablesFileOf(editor?.storage.tabId),
  );
  const environment = useFileEnvironment(path);
  const environmentNames = useEnvironmentKeys(path).data;
  const runtime = usePelmVariableData().data;
  const runtimeNames = usePelmVariablesKeys().data;
  const namesOfBlocks = useVariablesOfBlocks(usePelmorEditorStore(({ editor }) => editor));
  useEffect(() => {
    if (!environmentNames || !runtime) return;
    const ofBlocks = Object.fromEntries((namesOfBlocks.match(/.+/g) ?? []).map((name) => [name, '']));
    setVariableValues({
      environment: { ...ofBlocks, ...valuesOrNames(environment, environmentNames) },
      runtime: { ...ofBlocks, ...valuesOrNames(runtime, runtimeNames) },
    });
  }, [environment, environmentNames, runtime, runtimeNames, namesOfBlocks]);
  return null;
}
