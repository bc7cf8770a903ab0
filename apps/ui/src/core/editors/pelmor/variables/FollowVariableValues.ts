import { useEffect } from 'react';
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

/** While it is mounted, the marks of variables follow the active document's environment. It draws nothing. */
export function FollowVariableValues(): null {
  const path = usePelmorEditorStore(
    ({ filePath, editor }) => filePath ?? variablesFileOf(editor?.storage.tabId),
  );
  const environment = useFileEnvironment(path);
  const environmentNames = useEnvironmentKeys(path).data;
  const runtime = usePelmVariableData().data;
  const runtimeNames = usePelmVariablesKeys().data;
  useEffect(() => {
    if (!environmentNames || !runtime) return;
    setVariableValues({
      environment: valuesOrNames(environment, environmentNames),
      runtime: valuesOrNames(runtime, runtimeNames),
    });
  }, [environment, environmentNames, runtime, runtimeNames]);
  return null;
}
