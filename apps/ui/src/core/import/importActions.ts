import { messageOf } from '@pelmor/contract';
import { toast } from 'sonner';
import { bridge, bridgeTo } from '../bridge';
import { rememberPlace } from '../focus/rememberPlace';
import { fileName } from '../helpers/paths';
import { showProject } from '../panels/showProject';
import { openFileWhereItLies } from '../tabs/openFileInMainTab';
import { importCurlAsNewTab } from './importCurlAsNewTab';
import { ensureProject, projectNameFromSource } from './importProject';
import type { ImportSource } from './importSources';
import { moveCurlValues } from './moveCurlValues';
import type { RequestPreview } from './parseCurlPreview';
import { useImportDialogStore } from './useImportDialogStore';

const FAILURE_TOAST = { id: 'import-failed' };

/** After a failure the dialog stays as it is. */
async function importIntoProject(
  source: string,
  failureText: string,
  work: (project: string) => Promise<void>,
): Promise<void> {
  const { isBusy, project, onOpened } = useImportDialogStore.getState();
  if (isBusy) return;
  useImportDialogStore.setState({ isBusy: true });
  try {
    const folder = project ?? (await ensureProject(projectNameFromSource(source)));
    if (project) await showProject(project);
    else useImportDialogStore.setState({ project: folder });
    await work(folder);
    toast.dismiss(FAILURE_TOAST.id);
    useImportDialogStore.setState({ open: false });
    onOpened?.();
  } catch (failure) {
    toast.error(messageOf(failure) || failureText, FAILURE_TOAST);
  } finally {
    useImportDialogStore.setState({ isBusy: false });
  }
}

export async function openImportFile(path: string): Promise<void> {
  const failureText = "Couldn't open that file";
  // A file dragged out of a browser has no path.
  if (!path) return void toast.error(failureText, { description: 'Save it first, then choose it.' });
  if ((await bridge.ipc.invoke('fileLink:size', path)) === null)
    return void toast.error(failureText, {
      description: `${fileName(path)} is a folder or can't be read. Choose the file that was exported.`,
    });
  await importIntoProject(fileName(path), failureText, async () => {
    await openFileWhereItLies(path, rememberPlace());
    toast.success(`Opened ${fileName(path)}`, {
      description: 'Use the Import button in the editor toolbar to turn it into .pelm files.',
    });
  });
}

export async function chooseImportFile({ name, extensions }: ImportSource): Promise<void> {
  const [path] = await bridge.dialog.openFile({ properties: ['openFile'], filters: [{ name, extensions }] });
  if (path) await openImportFile(path);
}

export const createFromCurl = (text: string, preview: RequestPreview): Promise<void> =>
  importIntoProject(preview.host, "Couldn't create the request", async (project) => {
    const { movesValues } = useImportDialogStore.getState();
    await importCurlAsNewTab(
      preview.title,
      movesValues ? await moveCurlValues(preview, false, bridgeTo({ project })) : text.trim(),
    );
    useImportDialogStore.setState({ editedCurl: undefined });
    const hasMovedSecret = movesValues && preview.secrets.length > 0;
    toast.success(`Created ${preview.title}.pelm`, {
      description: hasMovedSecret ? 'The secret is in git-ignored env-private.yaml.' : undefined,
    });
  });
