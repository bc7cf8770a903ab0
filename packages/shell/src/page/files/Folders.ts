import type { FolderListing } from '../../wire';

export type Invoke = (channel: string, args: unknown[]) => Promise<unknown>;

/** The folders of this machine, open to the page only while the core waits for a choice. */
export class Folders {
  /** The folder of the last completion, which the next letter mostly asks for again. */
  private completed: { key: string; listing: Promise<FolderListing> } | null = null;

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

  /** The folder ends with its separator, where it has one. */
  split(path: string): { folder: string; name: string } {
    const end = Math.max(path.lastIndexOf('/'), path.lastIndexOf(this.separator)) + 1;
    return { folder: path.slice(0, end), name: path.slice(end) };
  }

  /** How a typed path could go on. */
  async complete(typed: string, from: string, onlyFolders: boolean): Promise<string[]> {
    const { folder, name: last } = this.split(typed);
    const begun = last.toLowerCase();
    const key = `${from}\n${folder}`;
    if (this.completed?.key !== key) this.completed = { key, listing: this.list(folder || '.', from) };
    const { entries } = await this.completed.listing;
    return entries
      .filter(({ isFolder, isHidden }) => (isFolder || !onlyFolders) && (!isHidden || begun.startsWith('.')))
      .filter(({ name }) => name.toLowerCase().startsWith(begun))
      .sort((left, right) => left.name.localeCompare(right.name))
      .map(({ name, isFolder }) => folder + name + (isFolder ? this.separator : ''));
  }
}
