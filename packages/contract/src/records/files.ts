import type { GitPathStatus } from './git';
import type { ReadableUnion } from './readableUnion';

export interface FileTreeNode {
  name: string;
  path: string;
  type: 'file' | 'folder';
  /** Folders only; empty while they are not loaded. */
  children?: FileTreeNode[];
  /** A folder whose entries are not loaded. */
  lazy?: boolean;
  git?: GitPathStatus;
  aggregatedGitStatus?: GitPathStatus | null;
}

export type FileCategory =
  | 'image'
  | 'document'
  | 'audio'
  | 'video'
  | 'font'
  | 'archive'
  | 'executable'
  | 'database'
  | 'binary'
  | 'text';

export interface FileBlobInfo {
  exists: boolean;
  size: number;
  binary: boolean;
  category: FileCategory;
  label: string;
  /** Only of pictures. */
  dataUrl?: string;
  /** Only of submodules and other repositories inside: where they stand. */
  commit?: string;
}

export interface FileChunk {
  content: string;
  done: boolean;
  /** These three are missing when the offset lies at or past the end. */
  bytesRead?: number;
  nextOffset?: number;
  totalSize?: number;
  /** The bytes are no UTF-8, so the text can't be turned back into them. */
  notUtf8?: true;
}

export type LoadedFile = ReadableUnion<
  | { fullPath: string; fileName: string; mimeType: string; data: Uint8Array }
  | { fullPath: string; fileName: string; mimeType: null; data: null; error: string }
>;

export type FileStat = ReadableUnion<{ exists: true; size: number; mtime: number } | { exists: false }>;
export type FileHash = ReadableUnion<{ exists: true; size: number; hash: string } | { exists: false }>;

export interface CreatedEntry {
  path: string;
  name: string;
}

export interface CreatedProject {
  projectPath: string;
  /** The document to open first. */
  welcomeFile: string | null;
}

export interface ProjectDocument {
  id: string;
  type: 'document';
  title: string;
  source: string;
  content: string;
}

export interface DocumentText {
  filePath: string;
  filename: string;
  content: string;
}

/** A run of matched characters, its end not included. */
export interface MatchFragment {
  startOffset: number;
  endOffset: number;
}

export interface FlatListEntry {
  name: string;
  path: string;
  pathFragments?: MatchFragment[];
  filenameFragments?: MatchFragment[];
}

export interface ProjectSetupScan {
  pelmCount: number;
  specs: string[];
  envFiles: string[];
}

export interface PathMapping {
  oldPath: string;
  newPath: string;
}

export interface MoveConflict {
  dragId: string;
  targetPath: string;
  fileName: string;
}

export type RenameResult = ReadableUnion<
  { success: true; data: CreatedEntry } | { success: false; error: string }
>;
export type MoveResult = ReadableUnion<
  | { success: true; moved: string[]; conflicts: MoveConflict[]; pathMappings: PathMapping[] }
  /** What was moved before the failure stays moved. */
  | {
      success: false;
      moved: string[];
      conflicts: MoveConflict[];
      pathMappings: PathMapping[];
      error: string;
    }
>;
export type MoveForceResult = ReadableUnion<
  | { success: true; pathMappings: PathMapping[] }
  | { success: false; pathMappings: PathMapping[]; error: string }
>;
export type DropResult = ReadableUnion<
  | { success?: true; name: string; path: string }
  /** `isKept`: the name was taken, and the user chose to keep what has it. */
  | { success: false; error: string; isKept?: true }
>;

/** One item of the project tree. */
export interface FileContextTarget {
  path: string;
  type: 'file' | 'folder';
  name: string;
}

export interface FileContextMenuRequest extends FileContextTarget {
  isProjectRoot?: boolean;
  pluginItems?: { id: string; label: string }[];
  /** Where the menu shows when it was asked for by key; otherwise at the pointer. */
  position?: { x: number; y: number };
}

/** What a project's watcher saw change on disk. */
export interface FileWatchEvent {
  path: string;
  project: string;
  /** The window whose project it is. */
  watcherId: string;
  /** What appeared or disappeared. */
  type?: 'file' | 'folder';
}

export interface FilePickerOptions {
  title?: string;
  defaultPath?: string;
  filters?: { name: string; extensions: string[] }[];
  properties?: ('openFile' | 'openDirectory' | 'createDirectory' | 'multiSelections')[];
}

export interface MessageBoxOptions {
  type?: 'none' | 'info' | 'warning' | 'error' | 'question';
  buttons?: string[];
  defaultId?: number;
  cancelId?: number;
  title?: string;
  message: string;
  detail?: string;
}
