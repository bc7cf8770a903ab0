import { stringifyExactJson } from '@pelmor/engine';
import type { CustomVariableHighlighter } from '@pelmor/sdk/ui';
import { createStore } from 'zustand';

export interface VariableValues {
  environment: Readonly<Record<string, unknown>>;
  runtime: Readonly<Record<string, unknown>>;
}

export interface VariableSources {
  /** Null until they have been read: variables would flash red before that. */
  values: VariableValues | null;
  customHighlighters: readonly CustomVariableHighlighter[];
}

/** What the variables in prose, code and previews are judged by: the values of the active document. */
export const variableSources = createStore<VariableSources>()(() => ({
  values: null,
  customHighlighters: [],
}));

export function setVariableValues(values: VariableValues): void {
  // Every open document draws its marks again, and most changes of tab bring the same values.
  if (stringifyExactJson(values) !== stringifyExactJson(variableSources.getState().values)) {
    variableSources.setState({ values });
  }
}

/** Takes the place of an earlier highlighter with the same prefix. */
export function registerCustomVariableHighlighter(added: CustomVariableHighlighter): void {
  const { customHighlighters } = variableSources.getState();
  const index = customHighlighters.findIndex(({ prefix }) => prefix === added.prefix);
  variableSources.setState({
    customHighlighters: index < 0 ? [...customHighlighters, added] : customHighlighters.with(index, added),
  });
}
