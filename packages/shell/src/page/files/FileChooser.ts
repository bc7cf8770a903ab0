/*
 * Answers an open, folder or save question with an array of paths, empty when cancelled. Each
 * change of folder goes through goTo, whether it comes from a click, a key, a place or a typed
 * path; it replaces the shared listing, from which redraw filters the rows. accept turns the
 * selection, the typed path or the typed name into the answer and leaves saving to save, which
 * asks before a file is replaced. Listings arrive late, so a counter and comparisons of the fields
 * keep an old answer from overriding newer input.
 */
import { messageOf } from '@pelmor/contract/messageOf';
import type { FileFilter } from '../../index';
import type { FolderEntry, FolderListing, Question } from '../../wire';
import { element, icon } from '../surface/element';
import { showMessage } from '../surface/showMessage';
import { showModal } from '../surface/showModal';
import { drawPlaces } from './drawPlaces';
import { FolderList } from './FolderList';
import { Folders, type Invoke } from './Folders';
import { icons } from './icons';
import { PathInput } from './PathInput';

export type FileQuestion = Exclude<Question, { kind: 'message' | 'menu' }>;

/**
 * The dot belongs to the comparison and case does not: "png" lets "A.PNG" pass but not "apng".
 */
const matches = ({ extensions }: FileFilter, name: string): boolean =>
  extensions.some(
    (extension) => extension === '*' || name.toLowerCase().endsWith(`.${extension.toLowerCase()}`),
  );

const tool = (label: string, path: string, onclick: () => void) =>
  element(
    'button',
    { type: 'button', className: 'tool', ariaLabel: label, title: label, onclick },
    icon(path),
  );

/** Resolves with the chosen paths, or none. */
export const chooseFiles = (
  question: FileQuestion,
  invoke: Invoke,
  id: number,
  signal: AbortSignal,
): Promise<string[]> =>
  showModal<string[]>((finish) => {
    const folders = new Folders(invoke, id, question.start.separator);
    const chooser = new FileChooser(question, folders, signal, finish);
    return {
      dialog: chooser.dialog,
      first: chooser.first,
      cancelled: [],
      onKey: (event) => chooser.onKey(event),
    };
  }, signal);

/** Finds files and folders by clicks, by keys alone or by a typed path. */
class FileChooser {
  private readonly isSaving: boolean;
  /**
   * At most one of these two is true; with neither, files are being opened.
   */
  private readonly wantsFolder: boolean;
  private readonly filters: FileFilter[];
  /**
   * Undefined without filters; files then show whatever their names are, unless a folder is
   * wanted.
   */
  private filter: FileFilter | undefined;
  /**
   * The folder on show, unfiltered. Its path goes along with each request as the place a bare name
   * starts from.
   */
  private listing: FolderListing;
  private showsHidden = false;
  private entering = Promise.resolve();
  /**
   * The number of the newest goTo. An older call finds that its own number no longer matches and
   * drops its result.
   */
  private latest = 0;

  private readonly list: FolderList;
  /**
   * The arrow reads folders and listing when a letter is typed, not here: fields are initialised
   * before the constructor body sets the listing.
   */
  private readonly location = new PathInput('Path', (typed) =>
    this.folders.complete(typed, this.listing.path, this.wantsFolder),
  );
  private readonly name = element('input', { ariaLabel: 'Name', spellcheck: false });
  private readonly failure = element('div', { className: 'error', role: 'alert' });
  private readonly newFolder = element('input', { ariaLabel: 'Name of the new folder', spellcheck: false });
  private readonly up = tool('Parent folder', icons.up, () => this.goUp());
  private readonly hidden = tool('Show hidden files', icons.hidden, () => this.toggleHidden());
  private readonly places;
  private readonly content: HTMLElement;
  readonly dialog: HTMLDialogElement;
  readonly first: HTMLElement;

  constructor(
    question: FileQuestion,
    private readonly folders: Folders,
    private readonly signal: AbortSignal,
    private readonly finish: (paths: string[]) => void,
  ) {
    const { options, start } = question;
    this.isSaving = question.kind === 'save';
    this.wantsFolder = question.kind === 'open' && question.options.kind === 'folder';
    // A folder question ignores its filters, since no files show that they could apply to.
    this.filters = this.wantsFolder ? [] : (options.filters ?? []);
    this.filter = this.filters[0];
    // Without entries until the first goTo resolves, but with a path, because goTo and the
    // completions already pass it along.
    this.listing = { path: start.folder, parent: null, entries: [] };
    this.list = new FolderList({
      multiple: question.kind === 'open' && question.options.multiple === true,
      // A file goes through accept, which reads the selection; a plain double click has selected
      // the row by then.
      onOpen: (entry) => void (entry.isFolder ? this.goTo(entry.name) : this.accept()),
      onSelect: ([first]) => {
        // A selected file lends its name for saving. A folder, or the empty selection that each
        // redraw reports, leaves the typed name alone.
        if (this.isSaving && first && !first.isFolder) this.name.value = first.name;
      },
    });
    this.places = drawPlaces(start, (path) => void this.goTo(path));
    this.content = element('div', { className: 'content' }, this.list.root);
    // draw puts places and content into the dialog, so both must be assigned before it runs.
    this.dialog = this.draw(options.title);
    this.first = this.isSaving ? this.name : this.list.root;
    // Typing begins before the folder is listed.
    this.location.show(start.folder);
    this.suggest(start.name);
    void this.goTo(start.folder);
  }

  private draw(title?: string): HTMLDialogElement {
    const [usual, verb] = this.isSaving
      ? ['Save As', 'Save']
      : this.wantsFolder
        ? ['Open Folder', 'Choose']
        : ['Open File', 'Open'];
    const kinds = element('select', { ariaLabel: 'File type' });
    kinds.append(...this.filters.map(({ name }) => element('option', {}, name)));
    kinds.onchange = () => {
      // The options were appended in the order of filters, so one index fits both.
      this.filter = this.filters[kinds.selectedIndex];
      this.redraw();
    };
    const create = tool('New folder', icons.newFolder, () => this.askForFolder());
    return element(
      'dialog',
      { className: 'files', ariaLabel: title ?? usual },
      element(
        'header',
        { role: 'none' },
        element('h2', {}, title ?? usual),
        this.up,
        this.location.root,
        ...(this.wantsFolder || this.isSaving ? [create] : []),
        this.hidden,
      ),
      element('div', { className: 'middle' }, this.places.root, this.content),
      element(
        'footer',
        { role: 'none' },
        this.failure,
        ...(this.isSaving ? [element('label', { className: 'name' }, 'Name', this.name)] : []),
        ...(this.filters.length > 0 ? [kinds] : []),
        element('button', { type: 'button', onclick: () => this.finish([]) }, 'Cancel'),
        element('button', { type: 'button', className: 'default', onclick: () => void this.accept() }, verb),
      ),
    );
  }

  /** The name to begin with, its ending left as it is when typing begins. */
  private suggest(name: string): void {
    // "notes.txt" has its last dot at 5, so "notes" is selected. ".profile" gives 0 and "README"
    // gives -1, and both are selected whole.
    const ending = name.lastIndexOf('.');
    this.name.value = name;
    this.name.setSelectionRange(0, ending > 0 ? ending : name.length);
  }

  private redraw(): void {
    // Folders pass whatever the filter says, because they lead on to files that may match.
    const isShown = ({ isFolder, isHidden, name }: FolderEntry) =>
      (this.showsHidden || !isHidden) &&
      (isFolder || (!this.wantsFolder && (!this.filter || matches(this.filter, name))));
    this.list.show(this.listing.entries.filter(isShown));
  }

  private complain(reason: unknown): void {
    this.failure.textContent = messageOf(reason);
  }

  /** Opens what a path leads to; a file is the answer, or the name to save under. True when a folder shows. */
  private async goTo(path: string): Promise<boolean> {
    this.latest += 1;
    const call = this.latest;
    // Kept from before the wait, to tell afterwards whether somebody has typed in either field
    // meanwhile.
    const { value: shownPath } = this.location.input;
    const { value: shownName } = this.name;
    try {
      const found = await this.folders.list(path, this.listing.path);
      // A newer call is under way and updates the dialog, so this one leaves even the old error in
      // place.
      if (call !== this.latest) return false;
      this.failure.textContent = '';
      const { file } = found;
      if (file && !this.isSaving && !this.wantsFolder) {
        // For a file, the listing's path is the folder that holds it, so joining the two gives the
        // whole path. The false tells callers that nothing is left to do.
        this.finish([this.folders.join(found.path, file)]);
        return false;
      }
      this.listing = found;
      // A slow folder must not replace what has been typed since.
      if (this.location.input.value === shownPath) this.location.show(found.path);
      this.up.disabled = found.parent === null;
      this.places.mark(found.path);
      this.redraw();
      // Comes after redraw, which clears the selection. Selecting also fills in the name through
      // onSelect, so it is skipped when the name was edited during the wait.
      if (file && this.name.value === shownName) this.list.selectByName(file);
      return true;
    } catch (reason) {
      // The failure of an overtaken call would say nothing about the folder asked for since.
      if (call === this.latest) this.complain(reason);
      return false;
    }
  }

  /** Shows the typed folder, or chooses it when it is shown already. A quick second Enter waits for the first. */
  private enterPath(): void {
    this.entering = this.entering.then(async () => {
      // Read when this step's turn comes, so a second Enter compares with what the first one
      // opened. With /a on show and /b typed, the first Enter shows /b; the second finds the path
      // unchanged and finishes with it. A path to a file also shows its folder, hence the check of
      // listing.file.
      const shown = this.listing.path;
      const isShown = await this.goTo(this.location.input.value);
      if (isShown && this.wantsFolder && this.listing.path === shown && !this.listing.file)
        this.finish([shown]);
    });
  }

  private goUp(): void {
    const { parent } = this.listing;
    // Alt+Up and Backspace get here without the button, so its disabled state is not enough at the
    // topmost folder.
    if (parent !== null) void this.goTo(parent);
  }

  private toggleHidden(): void {
    this.showsHidden = !this.showsHidden;
    this.hidden.ariaPressed = String(this.showsHidden);
    this.redraw();
  }

  private askForFolder(): void {
    const row = element('div', { className: 'row folder' }, icon(icons.folder), this.newFolder);
    this.newFolder.value = '';
    // Any loss of focus drops the row, so Escape and createFolder only have to move the focus.
    this.newFolder.onblur = () => row.remove();
    // The row goes before the list and not into it, since FolderList finds its rows by their place
    // among the children.
    this.content.prepend(row);
    this.newFolder.focus();
  }

  private createFolder(): void {
    const name = this.newFolder.value.trim();
    if (!name) return;
    this.folders.create(this.listing.path, name).then(
      (path) => this.goTo(path),
      (reason) => this.complain(reason),
    );
    // Blurs the field and so removes its row at once, without waiting for the folder to be
    // created.
    this.first.focus();
  }

  private async accept(): Promise<void> {
    // A path may have been typed without Enter.
    const path = this.location.input.value;
    // A typed path counts only while nothing is selected. When goTo returns false, the path has
    // failed, was overtaken or has already given the answer, so there is nothing left to accept.
    if (this.list.selected.length === 0 && path !== this.listing.path && !(await this.goTo(path))) return;
    // Read after the wait, because goTo may have drawn another folder and selected a file in it.
    const { selected } = this.list;
    const [first] = selected;
    const typed = this.name.value.trim();
    // While saving, a name in the field wins over a selected folder; only with an empty name does
    // the folder open.
    if (this.isSaving && typed) await this.save(typed);
    else if (this.wantsFolder) {
      const names = selected.map(({ name }) => this.folders.join(this.listing.path, name));
      // With nothing selected, the folder on show is itself the answer.
      this.finish(names.length > 0 ? names : [this.listing.path]);
    } else if (first?.isFolder) await this.goTo(first.name);
    else if (this.isSaving) this.complain('Give the file a name.');
    else if (first) {
      const files = selected.filter(({ isFolder }) => !isFolder);
      this.finish(files.map(({ name }) => this.folders.join(this.listing.path, name)));
    }
  }

  /** The name may itself be a path, and may lead to a folder. */
  private async save(typed: string): Promise<void> {
    const [extension] = this.filter?.extensions ?? [];
    // With the filter "png", "photo" becomes "photo.png", while "photo.jpg" stays as it is,
    // because any dot followed by word characters at the end counts as an ending. No filter, or
    // "*", adds nothing.
    const hasEnding = /\.\w+$/.test(typed) || !extension || extension === '*';
    const fileName = hasEnding ? typed : `${typed}.${extension}`;
    // A folder opens, and the name to save under may be typed before it does.
    this.name.select();
    // A failed listing is taken to mean that the name is still free. If its folder cannot be
    // listed either, the request below reports that.
    const existing = await this.folders.list(fileName, this.listing.path).catch(() => null);
    if (existing && !existing.file) {
      // The text named a folder and not the file, so it is cleared, unless it was edited during
      // the wait.
      if (this.name.value.trim() === typed) this.name.value = '';
      await this.goTo(fileName);
      return;
    }
    try {
      const { folder, name } = this.folders.split(fileName);
      // "sub/a.txt" splits into "sub/" and "a.txt", and "sub/" is listed. A bare name has no
      // folder part and asks for "." instead.
      const { path } = existing ?? (await this.folders.list(folder || '.', this.listing.path));
      // Only an existing file needs the question; declining it leaves the dialog open with the
      // name still there.
      if (!existing || (await this.confirmReplacing(name))) this.finish([this.folders.join(path, name)]);
    } catch (reason) {
      this.complain(reason);
    }
  }

  private async confirmReplacing(name: string): Promise<boolean> {
    const options = {
      type: 'warning' as const,
      buttons: ['Replace', 'Cancel'],
      defaultId: 1,
      cancelId: 1,
      title: `"${name}" already exists.`,
      message: 'Replacing it overwrites its contents.',
    };
    // 0 is the place of "Replace" among the buttons; any other answer keeps the file.
    return (await showMessage(options, this.signal)) === 0;
  }

  onKey(event: KeyboardEvent): void {
    const isIn = (field: HTMLElement) => field.matches(':focus');
    const withMain = event.ctrlKey || event.metaKey;
    // Must come before list.onKey, which would take either key as the beginning of a name to find.
    if (!event.isComposing && isIn(this.list.root) && (event.key === '/' || event.key === '~')) {
      // A path that is typed without looking; the key itself goes into the field, too.
      this.location.show('');
      this.location.input.focus();
      return;
    }
    // During composition Enter belongs to the input method. Otherwise the completions come first,
    // then the list; the path field returns false for Enter, so enterPath still runs with the
    // chosen completion.
    if (event.isComposing || this.location.onKey(event) || this.list.onKey(event)) return;
    if (event.key === 'Enter' && isIn(this.newFolder)) this.createFolder();
    else if (event.key === 'Enter' && isIn(this.location.input)) this.enterPath();
    else if (event.key === 'Enter' && (isIn(this.name) || isIn(this.list.root))) void this.accept();
    else if (event.key === 'Escape' && isIn(this.newFolder)) {
      this.first.focus();
      // Escape gives up the new folder only; listeners further out do not get to see it.
      event.stopPropagation();
    } else if (event.key === 'Backspace' && isIn(this.list.root)) this.goUp();
    else if (event.key === 'ArrowUp' && event.altKey) this.goUp();
    else if (event.key === 'h' && withMain) this.toggleHidden();
    else if (event.key === 'l' && withMain) this.location.input.select();
    else return;
    event.preventDefault();
  }
}
