import { create } from 'zustand';

interface ImportDialogStore {
  open: boolean;
  initialCurl?: string;
  /** What the user made of it. It outlives the dialog, which a click beside it closes. */
  editedCurl?: string;
  /** Called after an import that succeeded. */
  onOpened?: () => void;
  /** Whether the host and the secrets become variables. */
  movesValues: boolean;
  isBusy: boolean;
  /** Made by a try that failed; the next one uses it. */
  project?: string;
}

/** The dialog stands above the window: an import changes the project, and with it the tab that opened the dialog. */
export const useImportDialogStore = create<ImportDialogStore>()(() => ({
  open: false,
  movesValues: true,
  isBusy: false,
}));

export const openImportDialog = ({ curl, onOpened }: { curl?: string; onOpened: () => void }): void =>
  useImportDialogStore.setState(({ initialCurl, editedCurl }) => ({
    open: true,
    initialCurl: curl,
    editedCurl: curl === initialCurl ? editedCurl : undefined,
    onOpened,
    project: undefined,
  }));

export const closeImportDialog = (): void => useImportDialogStore.setState({ open: false });
