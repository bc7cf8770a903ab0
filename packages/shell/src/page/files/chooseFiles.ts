/*
 * Asks for files, a folder or a name to save under, with its state held in the variables of one
 * call. goTo replaces listing and redraws, accept turns the selection or the typed name into the
 * answer, and save completes the name and asks before replacing. These functions use elements that
 * are declared below them, so none may run before the first goTo near the end.
 */
import type { FileFilter } from '../../index';
import type { FolderEntry, FolderListing, Question } from '../../wire';
import { element, icon } from '../surface/element';
import { showMessage } from '../surface/showMessage';
import { showModal } from '../surface/showModal';
import { drawPlaces } from './drawPlaces';
import { FolderList } from './FolderList';
import type { Folders } from './Folders';
import { PathInput } from './PathInput';

/**
 * The kinds answered with paths: saving, or opening either files or folders.
 */
type Choice = Exclude<Question, { kind: 'message' | 'menu' }>;

/**
 * One fitting extension is enough: with "txt" and "md", "Notes.MD" passes, but "notesmd" lacks the
 * dot.
 */
const matches = ({ extensions }: FileFilter, name: string): boolean =>
  extensions.some(
    (extension) => extension === '*' || name.toLowerCase().endsWith(`.${extension.toLowerCase()}`),
  );

const tool = (label: string, path: string) =>
  element('button', { type: 'button', className: 'tool', ariaLabel: label, title: label }, icon(path));

/** Resolves with the chosen paths, or none. */
export function chooseFiles(question: Choice, folders: Folders, signal: AbortSignal): Promise<string[]> {
  return showModal<string[]>((finish) => {
    const { options, start } = question;
    const isSaving = question.kind === 'save';
    const wantsFolder = question.kind === 'open' && question.options.kind === 'folder';
    const multiple = question.kind === 'open' && question.options.multiple === true;
    const filters = wantsFolder ? [] : (options.filters ?? []);
    const title = options.title ?? (isSaving ? 'Save As' : wantsFolder ? 'Open Folder' : 'Open File');

    // Has a path from the start, because goTo uses it as the default for from.
    let listing: FolderListing = { path: start.folder, parent: null, entries: [] };
    let showsHidden = false;
    let filter = filters[0];

    // The filter applies to files only; a folder stays visible so that it can be entered.
    const isShown = ({ isFolder, isHidden, name }: FolderEntry) =>
      (showsHidden || !isHidden) && (isFolder || (!wantsFolder && (!filter || matches(filter, name))));
    const redraw = () => {
      const note = wantsFolder ? 'No folders in here.' : 'Nothing to choose in here.';
      list.show(listing.entries.filter(isShown), note);
    };
    const complain = (reason: unknown) => {
      // An Error shows its message alone, without the "Error:" that String would put before it.
      failure.textContent = reason instanceof Error ? reason.message : String(reason);
    };

    /** Opens what a path leads to; a file is the answer, or the name to save under. */
    const goTo = async (path: string, from = listing.path) => {
      try {
        const found = await folders.list(path, from);
        // Cleared only once a listing has succeeded, so the last error stays readable until then.
        failure.textContent = '';
        if (found.file && !isSaving && !wantsFolder) return finish([folders.join(found.path, found.file)]);
        // Must precede redraw, which filters whatever listing holds.
        listing = found;
        location.input.value = found.path;
        location.close();
        up.disabled = found.parent === null;
        places.mark(found.path);
        redraw();
        // Written directly, since selectByName finds no row when the filter hides the file.
        if (found.file && isSaving) name.value = found.file;
        // Only after redraw, which empties the selection.
        if (found.file) list.selectByName(found.file);
      } catch (reason) {
        complain(reason);
      }
    };

    const accept = async () => {
      const selected = list.selected;
      // Rows are sorted with folders first, so when a folder is among the selected rows, first is
      // one. Opening then enters that folder instead of choosing the files.
      const [first] = selected;
      if (isSaving) {
        // While saving, the typed name decides; a selected folder is opened only when the field is
        // blank.
        const typed = name.value.trim();
        if (typed) await save(typed);
        else if (first?.isFolder) await goTo(first.name);
        else complain('Give the file a name.');
      } else if (wantsFolder) {
        // With nothing selected, the folder on show is the answer.
        finish(
          selected.length > 0
            ? selected.map((entry) => folders.join(listing.path, entry.name))
            : [listing.path],
        );
      } else if (first?.isFolder) await goTo(first.name);
      else if (first) {
        const files = selected.filter((entry) => !entry.isFolder);
        finish(files.map((entry) => folders.join(listing.path, entry.name)));
      }
    };

    const save = async (typed: string) => {
      const extension = filter?.extensions[0];
      // With the filter "png", "photo" becomes "photo.png", but "photo.jpg" already ends in a dot
      // and word characters and stays. The extension "*" is never appended.
      const needsExtension =
        extension && extension !== '*' && filter && !matches(filter, typed) && !/\.\w+$/.test(typed);
      const fileName = needsExtension ? `${typed}.${extension}` : typed;
      // The name may itself be a path, and may lead to a folder.
      const found = await folders.list(fileName, listing.path).catch(() => null);
      // A listing without a file means that the name led to a folder, which is opened instead. A
      // failed one left null, which counts as a new name.
      if (found && !found.file) return goTo(fileName);
      // Cuts behind the last separator of either kind: "sub/a.txt" gives 4, so "sub/" and "a.txt".
      // A bare name gives -1 + 1 = 0 and thus no folder part, for which "." is listed.
      const end = Math.max(fileName.lastIndexOf('/'), fileName.lastIndexOf(start.separator)) + 1;
      try {
        const folder = found ?? (await folders.list(fileName.slice(0, end) || '.', listing.path));
        // The folder comes from the listing and not from the typed text, which may be relative.
        const path = folders.join(folder.path, found?.file ?? fileName.slice(end));
        // Declining returns without finish, so the dialog stays open for another name.
        if (found?.file && !(await confirmReplacing(found.file, signal))) return;
        finish([path]);
      } catch (reason) {
        complain(reason);
      }
    };

    const list = new FolderList({
      multiple,
      accepts: (entry) => !wantsFolder && (!filter || matches(filter, entry.name)),
      onOpen: (entry) => void (entry.isFolder ? goTo(entry.name) : accept()),
      // Can read list, because the list reports selections from show and refresh and not from its
      // constructor.
      onSelect: () => {
        const [first] = list.selected;
        if (isSaving && first && !first.isFolder) name.value = first.name;
      },
    });
    const location = new PathInput('Path', (typed) => folders.complete(typed, listing.path, wantsFolder));
    const up = tool('Parent folder', 'M8 13V3.5M3.8 7.5L8 3.3l4.2 4.2');
    // Before the first listing arrives, the button is not disabled yet and parent is null, so the
    // check is needed here, too.
    up.onclick = () => void (listing.parent !== null && goTo(listing.parent));
    const hidden = tool(
      'Show hidden files',
      'M1.5 8S4 3.5 8 3.5S14.5 8 14.5 8S12 12.5 8 12.5S1.5 8 1.5 8M8 6.2a1.8 1.8 0 1 0 0 3.6a1.8 1.8 0 1 0 0-3.6',
    );
    hidden.ariaPressed = 'false';
    hidden.onclick = () => {
      showsHidden = !showsHidden;
      hidden.ariaPressed = String(showsHidden);
      redraw();
    };
    const create = tool(
      'New folder',
      'M1.5 4.2c0-.7.5-1.2 1.2-1.2h3l1.5 1.7h6.1c.7 0 1.2.5 1.2 1.2v6c0 .7-.5 1.2-1.2 1.2H2.7c-.7 0-1.2-.5-1.2-1.2zM8 7v4M6 9h4',
    );
    create.onclick = () => {
      const field = element('input', {
        ariaLabel: 'Name of the new folder',
        placeholder: 'New folder',
        spellcheck: false,
      });
      const row = element(
        'div',
        { className: 'row folder' },
        icon(
          'M1.5 4.2c0-.7.5-1.2 1.2-1.2h3l1.5 1.7h6.1c.7 0 1.2.5 1.2 1.2v6c0 .7-.5 1.2-1.2 1.2H2.7c-.7 0-1.2-.5-1.2-1.2z',
        ),
        field,
      );
      field.onblur = () => row.remove();
      field.onkeydown = (event) => {
        if (event.key !== 'Enter' || !field.value.trim()) return;
        // then passes a single value, the path of the new folder, so from keeps its default.
        folders.create(listing.path, field.value.trim()).then(goTo, complain);
        row.remove();
      };
      list.root.prepend(row);
      field.focus();
    };
    const places = drawPlaces(start, (path) => void goTo(path));

    const name = element('input', { ariaLabel: 'Name', value: start.name, spellcheck: false });
    const failure = element('div', { className: 'error', role: 'alert' });
    const kinds = element('select', { ariaLabel: 'File type' });
    kinds.append(...filters.map((offered) => element('option', {}, offered.name)));
    kinds.onchange = () => {
      // Options and filters have the same order, so the index of one fits the other.
      filter = filters[kinds.selectedIndex];
      redraw();
    };
    const verb = isSaving ? 'Save' : wantsFolder ? 'Choose' : 'Open';
    const box = element(
      'dialog',
      { className: 'files', ariaLabel: title },
      element(
        'header',
        {},
        element('h2', {}, title),
        up,
        location.root,
        ...(wantsFolder || isSaving ? [create] : []),
        hidden,
      ),
      element('div', { className: 'middle' }, places.root, list.root),
      element(
        'footer',
        {},
        failure,
        ...(isSaving ? [element('label', { className: 'name' }, 'Name', name)] : []),
        ...(filters.length > 0 ? [kinds] : []),
        element('button', { type: 'button', onclick: () => finish([]) }, 'Cancel'),
        element('button', { type: 'button', className: 'default', onclick: () => void accept() }, verb),
      ),
    );
    // Started once all elements that goTo touches exist. goTo catches its own failures, so the
    // name is filled in even when the start folder cannot be listed.
    void goTo(start.folder, start.folder).then(() => {
      if (!isSaving) return;
      name.value = start.name;
      // "report.pdf" has its last dot at 6, so "report" is selected and the ending survives
      // typing. ".profile" has it at 0 and is selected whole, as is a name without a dot.
      name.setSelectionRange(
        0,
        start.name.lastIndexOf('.') > 0 ? start.name.lastIndexOf('.') : start.name.length,
      );
    });
    return {
      box,
      first: isSaving ? name : list.root,
      cancelled: [],
      onKey(event) {
        // The completions get the key first. For Enter they write the marked one into the field
        // and return false, so the goTo below opens it.
        if (location.onKey(event) || list.onKey(event)) return;
        if (event.key === 'Enter' && location.input.matches(':focus')) void goTo(location.input.value);
        else if (event.key === 'Enter' && name.matches(':focus')) void accept();
        else if (event.altKey && event.key === 'ArrowUp') up.click();
        else if (event.key === 'Backspace' && list.root.matches(':focus')) up.click();
        else if ((event.ctrlKey || event.metaKey) && event.key === 'h') hidden.click();
        else if ((event.ctrlKey || event.metaKey) && event.key === 'l') location.input.select();
        else return;
        // Reached only by the shortcuts above; any other key has returned and keeps its usual
        // effect.
        event.preventDefault();
      },
    };
  }, signal);
}

/**
 * True only for button 0, "Replace". The abort signal of the chooser is passed on, so it covers
 * this question as well.
 */
const confirmReplacing = async (name: string, signal: AbortSignal): Promise<boolean> => {
  const options = {
    type: 'warning' as const,
    buttons: ['Replace', 'Cancel'],
    defaultId: 1,
    cancelId: 1,
    title: `"${name}" already exists.`,
    message: 'Replacing it overwrites its contents.',
  };
  return (await showMessage(options, signal)) === 0;
};
