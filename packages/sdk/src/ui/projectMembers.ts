import type { EnvAddition, EnvLoadResult, ProjectDocument } from '@pelmor/contract';

/** The members of the context that reach the project's files. */
export interface ProjectMembers {
  project: {
    /** The folder of the active project, if there is one. */
    getActiveProject(): Promise<string | undefined>;
    /** The same as `getActiveProject`. */
    getPath(): Promise<string | undefined>;
    /** Every `.pelm` document of the project, with its text. */
    getPelmFiles(): Promise<ProjectDocument[]>;
    /** Writes a file; a community plugin only inside the project. Permission `filesystem`. */
    createFile(path: string, content: string): Promise<void>;
    /** Writes new files into folders that exist, all or none, and quicker than one by one. Permission `filesystem`. */
    createFiles(files: { path: string; text: string }[]): Promise<void>;
    /** Makes a folder with its parents; a community plugin only inside the project. Permission `filesystem`. */
    createFolder(path: string): Promise<void>;
    /** Makes a folder that wasn't there, with a number if the name is taken, and gives its name. Permission `filesystem`. */
    createNewFolder(parent: string, name: string): Promise<string>;
    /** Whether the user has locked the active project against changes. */
    isLocked(): Promise<boolean>;
    /** Shows a file in a tab; the path is relative to the project unless `absolute` is set. */
    openFile(path: string, absolute?: boolean): Promise<void>;
    /** Opens a new document with the request of a curl command, and rejects when no plugin can read it. */
    importCurl(title: string, curl: string): Promise<void>;
  };
  files: {
    /** A file's text, empty when it is missing; a community plugin only inside the project. Permission `filesystem`. */
    read(path: string): Promise<string>;
    /** For a path that a stranger's text names: rejects unless, with links followed, it is a file in one of the folders. */
    readInside(folders: string[], path: string): Promise<string>;
  };
  /**
   * Of the active profile, and for Pelmor's own plugins only: they hold secrets. What takes a while names its project,
   * since the user may have opened another one meanwhile.
   */
  environments: {
    /** All environments with their variables. */
    load(project?: string): Promise<EnvLoadResult>;
    /** Adds to the public and the private file, and gives the environments' keys, each before its children. */
    merge(additions: EnvAddition[], project?: string): Promise<string[]>;
    /** Makes the environment of that key the active one. */
    setActive(key: string, project?: string): Promise<void>;
  };
  /** Paths are relative to the project, and one that leads out of it is refused. Permission `filesystem`. */
  fs: {
    /** A file's text, empty when it is missing. */
    read(path: string): Promise<string>;
    /** Writes a file into a folder that exists. */
    write(path: string, content: string): Promise<void>;
    /** As `write`, with an empty text unless one is given. */
    create(path: string, content?: string): Promise<void>;
    /** Makes a folder with its parents, and leaves an existing one alone. */
    createDirectory(path: string): Promise<void>;
    /** Asks the user, and moves the file to the trash if they agree. */
    delete(path: string): Promise<void>;
    /** Moves an entry into the folder of `to`, which is made if needed; the entry keeps its name. */
    move(from: string, to: string): Promise<void>;
    /** Whether a file or a folder is there. */
    exists(path: string): Promise<boolean>;
    /** The entries of a folder, or of the project's. */
    list(folder?: string): Promise<{ name: string; path: string; type: 'file' | 'directory' }[]>;
  };
}
