import type { FolderListing } from '../../wire';

type Invoke = (channel: string, args: unknown[]) => Promise<unknown>;

/** The folders of this machine, open to the page only while the core waits for a choice. */
export class Folders {
  constructor(
    private readonly invoke: Invoke,
    private readonly questionId: number,
    private readonly separator: string,
  ) {}

  list(path: string, from: string): Promise<FolderListing> {
    return this.invoke('shell:listFolder', [this.questionId, path, from]) as Promise<FolderListing>;
  }

  /** Resolves with the path of the new folder. */
  create(folder: string, name: string): Promise<string> {
    return this.invoke('shell:createFolder', [this.questionId, folder, name]) as Promise<string>;
  }

  join(folder: string, name: string): string {
    return folder.endsWith(this.separator) ? folder + name : folder + this.separator + name;
  }

  /** How a typed path could go on. */
  async complete(typed: string, from: string, onlyFolders: boolean): Promise<string[]> {
    const isSeparator = (letter: string) => letter === '/' || letter === this.separator;
    const end = [...typed].findLastIndex(isSeparator) + 1;
    const start = typed.slice(0, end);
    const begun = typed.slice(end).toLowerCase();
    const { entries } = await this.list(start || '.', from);
    return entries
      .filter(({ isFolder, isHidden }) => (isFolder || !onlyFolders) && (!isHidden || begun.startsWith('.')))
      .filter(({ name }) => name.toLowerCase().startsWith(begun))
      .sort((left, right) => left.name.localeCompare(right.name))
      .map(({ name, isFolder }) => start + name + (isFolder ? this.separator : ''));
  }
}
