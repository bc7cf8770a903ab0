/*
 * Holds the start screen's state and the actions behind its controls. The tour, the spec picker
 * and the folder picker go through `run`, which admits one at a time and turns failures into
 * toasts. Pasted text is trimmed, made into a curl command if it isn't one, and handed to the
 * import dialog, which empties the box once it has opened.
 */
import { messageOf } from '@pelmor/contract';
import { startsWithCurl } from '@pelmor/engine';
import { toast } from 'sonner';
import { create } from 'zustand';
import { bridge } from '../bridge';
import { rememberPlace } from '../focus/rememberPlace';
import { useCloneFormStore } from '../git/clone/useCloneFormStore';
import { fileName } from '../helpers/paths';
import { ensureProject, projectNameFromSource } from '../import/importProject';
import { openImportDialog } from '../import/useImportDialogStore';
import { showLeftPanel } from '../panels/leftPanel';
import { showLeftView } from '../panels/showLeftView';
import { openProject } from '../project/useProjects';
import { openProjectSetupTab } from '../project-setup/openProjectSetupTab';
import { openFileWhereItLies } from '../tabs/openFileInMainTab';
import { sendFirstRequest } from '../tour/tourActions';

type Action = 'sample' | 'import';

/** Outside the tab, which is gone as soon as an action changes the project. */
export const useStartStore = create<{ pasted: string; running: Action | null }>()(() => ({
  pasted: '',
  running: null,
}));

/**
 * The check and the set have no `await` between them, so two quick calls can't both pass. A
 * refused call resolves silently.
 */
async function run(running: Action, action: () => Promise<unknown>): Promise<void> {
  if (useStartStore.getState().running) return;
  useStartStore.setState({ running });
  try {
    await action();
  } catch (failure) {
    toast.error(messageOf(failure) || 'Something went wrong');
  } finally {
    // Also runs after a failure; otherwise the start screen would stay disabled.
    useStartStore.setState({ running: null });
  }
}

const isCurl = (text: string) => /^curl\s/i.test(text) || startsWithCurl(text);

export function describePasteInput(input: string): string {
  const text = input.trim();
  if (!text) return '';
  if (isCurl(text)) return 'Looks like curl. Convert shows what it becomes before creating a .pelm file.';
  if (/^https?:\/\/\S+\.(json|ya?ml)(\?\S*)?$/i.test(text))
    return 'Looks like an OpenAPI spec URL. Download it and use “OpenAPI spec” below to import every endpoint.';
  return /^https?:\/\//i.test(text)
    ? 'A URL. Convert makes a GET request from it.'
    : 'Paste a curl command or a URL.';
}

export const startTour = () => run('sample', sendFirstRequest);

export function openImport(curl?: string): void {
  openImportDialog({
    curl,
    onOpened() {
      showLeftPanel();
      useStartStore.setState({ pasted: '' });
    },
  });
}

/** A shell would end an address at some characters, which are therefore quoted. */
const quoted = (text: string) =>
  /^https?:\/\/\S*[|;<>()'"`$\\]\S*$/i.test(text) ? `'${text.replaceAll("'", '%27')}'` : text;

export function convertPasted(): void {
  const text = useStartStore.getState().pasted.trim();
  if (text) openImport(isCurl(text) ? text : `curl ${quoted(text)}`);
}

export const pickSpec = () =>
  run('import', async () => {
    const filters = [{ name: 'OpenAPI / Swagger', extensions: ['json', 'yaml', 'yml'] }];
    // An empty result leaves `path` undefined, and the action ends without a message.
    const [path] = await bridge.dialog.openFile({ properties: ['openFile'], filters });
    if (!path) return;
    await ensureProject(projectNameFromSource(fileName(path)));
    await openFileWhereItLies(path, rememberPlace());
  });

/**
 * Doesn't go through `run`, so the cards stay enabled meanwhile. The form opens only if the view
 * could be shown and no repository root was found.
 */
export async function showCloneForm(): Promise<void> {
  if (!(await showLeftView('gitSourceControl')))
    toast.error("Source Control isn't available in this window.");
  else if (await bridge.git.getRepoRoot())
    toast.info('This project is a repository already', {
      description: 'To clone another one, choose File → Close Project first.',
    });
  else useCloneFormStore.setState({ isOpen: true });
}

export const openFolder = () =>
  run('import', async () => {
    // A falsy result ends the action quietly, before the panel or the setup tab is touched.
    if (!(await openProject('~/'))) return;
    showLeftPanel();
    await openProjectSetupTab();
  });
