/*
 * Carries out what a user can do with history entries: replay one as a new document, copy one as
 * curl, or export many into files. Each action first compares the attachments with the disk and
 * asks before it goes on, then reads the whole entry where needed and hands it to the builders.
 * Failures end in a message rather than reaching the caller, and gaps in the result are told in a
 * warning afterwards.
 */
import type { HistoryEntry, HistoryExport } from '@pelmor/contract';
import { isRecord } from '@pelmor/engine';
import { toast } from 'sonner';
import { bridge } from '../../bridge';
import { useEditorStore } from '../../drafts/useEditorStore';
import { showFailure } from '../../elements/showFailure';
import { rememberPlace } from '../../focus/rememberPlace';
import { nextTask } from '../../helpers/nextTask';
import { fileName } from '../../helpers/paths';
import { openPanelTab } from '../../tabs/panelTabs';
import { withVariablesOf } from '../../tabs/variablesFile';
import { historyContext } from '../historyHooks';
import { missingInCurl } from './buildDefaultCurl';
import { checkAttachmentChanges } from './checkAttachmentChanges';
import { buildCurlForEntry, buildPelmFileForEntry } from './entryBuilders';
import { countEntries, localStamp } from './formatting';
import { wholeEntry } from './outlines';

/** As part of a file's name on any system. */
export const baseNameOf = (path: string | undefined, fallback: string): string =>
  fileName(path ?? '')
    .replace(/\.pelm$/, '')
    .replace(/[<>:"|?*]|^\.+$/g, '_')
    .trim() || fallback;

/**
 * True when nothing has changed or the user chose to go on. All entries share one dialog, so an
 * export asks once.
 */
async function confirmAttachmentChanges(
  entries: HistoryEntry[],
  subject: string,
  goOn: string,
): Promise<boolean> {
  // A set, because many entries may have sent the same file: ten requests with a missing
  // "photo.png" give one line.
  const lines = new Set<string>();
  for (const entry of entries)
    for (const { attachment, status } of await checkAttachmentChanges(entry))
      lines.add(`• ${attachment.name} — ${status}`);
  if (lines.size === 0) return true;
  const choice = await bridge.dialog.showMessageBox({
    type: 'warning',
    title: 'Attachment files changed',
    message: `Some attached files have changed since ${subject} recorded.`,
    detail: [...lines].join('\n'),
    buttons: ['Cancel', goOn],
    defaultId: 0,
    cancelId: 0,
  });
  // The answer is the index of the button. Cancel is 0, and also the default and the result of
  // dismissing the dialog, so going on takes a deliberate choice.
  return choice === 1;
}

const confirmEntry = (entry: HistoryEntry) =>
  confirmAttachmentChanges([entry], 'this request was', 'Continue anyway');

function warnOfCurlGaps(entry: HistoryEntry): void {
  const missing = missingInCurl(entry);
  if (missing.length === 0) return;
  toast.warning("The curl command isn't the whole request", {
    description: `It lacks ${missing.join(', ')}.`,
    closeButton: true,
  });
}

/** The document that spells out inherited secrets, where the one for exports has references. */
const secretDocumentOf = ({ requestState }: HistoryEntry): unknown =>
  isRecord(requestState) ? requestState.withSecrets : undefined;

/** Opens the request as a new document, and sends nothing. */
export async function replayHistoryEntry(listed: HistoryEntry, project: string | null): Promise<void> {
  // Taken before anything is awaited, since the dialog and the new tab may move the focus.
  const place = rememberPlace();
  try {
    const entry = await wholeEntry(listed);
    if (!(await confirmEntry(entry))) return;
    const { day, time } = localStamp(Date.now(), '', '');
    // Gives a title such as "replay-login-20260304-090500.pelm".
    const title = `replay-${baseNameOf(entry.filePath, 'replay')}-${day}-${time}.pelm`;
    const document = secretDocumentOf(entry);
    // The builder gets a copy whose state holds just the document with secrets, so the entry in
    // the list keeps its own state. Without such a document the entry goes in as it is.
    const text = await buildPelmFileForEntry(document ? { ...entry, requestState: { document } } : entry);
    if (text) {
      const id = crypto.randomUUID();
      // The text is stored under the id before the tab that refers to it opens.
      useEditorStore.getState().setUnsaved(id, text);
      const tab = withVariablesOf({ id, type: 'document', title, source: null }, entry.filePath);
      await openPanelTab({ panelId: 'main', tab, place });
    } else await historyContext.importCurlFn?.(title, buildCurlForEntry(entry, project), place);
    // The curl route can lose parts of a request, and so can a document built without a recorded
    // state; both lead to the warning.
    if (!text || !entry.requestState) warnOfCurlGaps(entry);
  } catch (failure) {
    showFailure('The request could not be replayed')(failure);
  }
}

export async function copyEntryAsCurl(
  entry: HistoryEntry,
  project: string | null,
  copy: (text: string) => Promise<boolean>,
): Promise<void> {
  try {
    if (!(await confirmEntry(entry))) return;
    // `copy` reports a refusal as false. Throwing turns that into the same message as any other
    // failure here.
    if (!(await copy(buildCurlForEntry(await wholeEntry(entry), project))))
      throw new Error('The clipboard did not take the text.');
    warnOfCurlGaps(entry);
  } catch (failure) {
    showFailure('The curl command could not be copied')(failure);
  }
}

/** Writes a document for each entry into `folders` below `Exports`. False when the user declined or it failed. */
export async function exportEntries(
  project: string,
  folders: string[],
  entries: HistoryEntry[],
): Promise<boolean> {
  try {
    if (!(await confirmAttachmentChanges(entries, 'these requests were', 'Export anyway'))) return false;
    const documents: HistoryExport[] = [];
    let lacksSecrets = false;
    // Oldest first, so that the numbers of one second's files follow the order of sending.
    for (const [index, entry] of entries.toReversed().entries()) {
      // With these separators the day reads "2026-03-04" and a name "login-09-05-00", which has no
      // colon, as some systems forbid it in file names.
      const { day, time } = localStamp(entry.timestamp, '-', '-');
      const whole = await wholeEntry(entry);
      const text = await buildPelmFileForEntry(whole);
      // Asks for both signs: the entry had a document with secrets, and the exported text refers
      // to an inherited variable. One such entry is enough for the single warning at the end.
      lacksSecrets ||= secretDocumentOf(whole) !== undefined && text.includes('{{inherited_');
      // An entry without text is passed over here and counted below as skipped.
      if (text) documents.push({ day, name: `${baseNameOf(entry.filePath, 'entry')}-${time}`, text });
      // Hands control back at entries 0, 20, 40 and so on, so that a long export does not block
      // the window.
      if (index % 20 === 0) await nextTask();
    }
    const { folder, written, problem } = await bridge.history.export(project, folders, documents);
    // Some files may be written by the time a problem arises, so the message gives their number.
    if (problem) throw new Error(`${problem} ${written} of ${countEntries(entries.length)} were written.`);
    if (written > 0) toast.success(`Exported ${countEntries(written)}`, { description: folder });
    // If 10 entries were chosen and 8 written, 2 are reported as skipped.
    const skipped = entries.length - written;
    if (skipped > 0)
      toast.warning(`${countEntries(skipped)} could not be exported`, {
        description: 'No enabled plugin makes a document of them.',
      });
    if (lacksSecrets)
      toast.warning('Inherited secrets were left out', {
        description: 'Exports may be shared. Give the {{inherited_…}} variables a value to send them.',
        closeButton: true,
      });
    // Also false when nothing failed but no entry could be made into a document.
    return written > 0;
  } catch (failure) {
    showFailure('The export failed')(failure);
    return false;
  }
}
