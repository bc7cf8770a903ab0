import { create } from 'zustand';

export type UnsavedAnswer = 'save' | 'discard' | 'cancel';

interface UnsavedPrompt {
  title: string;
  /** The tab's project refuses writes, so the edits can only be dropped or kept open. */
  locked: boolean;
  resolve: (answer: UnsavedAnswer) => void;
}

export const useUnsavedPromptStore = create<{ request: UnsavedPrompt | null }>()(() => ({ request: null }));

export function resolveUnsavedPrompt(answer: UnsavedAnswer): void {
  const { request } = useUnsavedPromptStore.getState();
  useUnsavedPromptStore.setState({ request: null });
  request?.resolve(answer);
}

/** Asks what becomes of a tab's edits. A question that still stands is answered with "cancel". */
export function requestUnsavedPrompt(title: string, locked: boolean): Promise<UnsavedAnswer> {
  resolveUnsavedPrompt('cancel');
  return new Promise((resolve) => useUnsavedPromptStore.setState({ request: { title, locked, resolve } }));
}
