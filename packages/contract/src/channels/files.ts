import { change, message, pushed, request } from '../channel';
import type {
  CreatedEntry,
  CreatedProject,
  DocumentText,
  DropResult,
  FileBlobInfo,
  FileChunk,
  FileContextMenuRequest,
  FileContextTarget,
  FileHash,
  FilePickerOptions,
  FileStat,
  FileTreeNode,
  FileWatchEvent,
  FlatListEntry,
  LoadedFile,
  MessageBoxOptions,
  MoveConflict,
  MoveForceResult,
  MoveResult,
  ProjectDocument,
  ProjectSetupScan,
  RenameResult,
} from '../records/files';

/** Answered from the very start, before calls are timed. */
export const documentTextChannels = {
  'pelmor-wrapper:getDocuments': request<(folder: string) => DocumentText[]>(),
  /** From the project that is named, or else the one that shows. */
  'pelmor-wrapper:getBlockContent': request<(path: string, project?: string) => string>(),
  'utils:pathJoin': request<(...parts: string[]) => string>(),
};

export const fileChannels = {
  'files:tree': request<(folder: string) => FileTreeNode | null>(),
  'files:expandDir': request<(folder: string) => FileTreeNode[]>(),
  'files:expandDirAll': request<(folder: string) => Record<string, FileTreeNode[]>>(),
  'files:read': request<(path: string) => string | null>(),
  /** Fails unless the path, with all links followed, is a file in one of the folders. */
  'files:readInside': request<(folders: string[], path: string) => string>(),
  'files:readChunk': request<(path: string, offset: number, length: number) => FileChunk>(),
  /** With `inProject`, for a path that a document names: null when it leads out of the project, by a link too. */
  'files:readBlob': request<(path: string, inProject?: boolean) => FileBlobInfo | null>(),
  /** Paths are relative to the project unless `absolute` is set. */
  'files:getFiles': request<(paths: string[], absolute?: boolean) => LoadedFile[]>(),
  'files:listDir': request<(folder: string) => string[]>(),
  'files:stat': request<(path: string) => FileStat>(),
  'files:hash': request<(path: string) => FileHash>(),
  'files:getPelmFiles': request<() => ProjectDocument[]>(),
  'files:resolveInheritedChain': request<(filePath: string, projectRoot: string) => string[]>(),
  'files:getDirectoryExist': request<(folder: string, name?: string) => boolean>(),
  'files:getFileExist': request<(folder: string, name?: string) => boolean>(),
  'files:flatList':
    request<
      (
        root: string,
        sessionId?: string,
        query?: string,
        currentFolder?: string,
        fileMask?: string,
      ) => FlatListEntry[]
    >(),
  'files:flatListCloseSession': request<(sessionId: string) => void>(),
  'files:scan-project-setup': request<(folder: string) => ProjectSetupScan>(),
  /**
   * Without a path the user is asked for one; null when that was cancelled. With `loadedHash`, the SHA-256 of the
   * text that the change was made to, a file that holds anything else is left alone: the call fails with `FILE_CHANGED`.
   */
  'files:write':
    change<(path: string | null, content: string, tabId?: string, loadedHash?: string) => string | null>(),
  /** All or none, into folders that exist. For many new files, which no tab shows yet. */
  'files:writeMany': change<(files: { path: string; text: string }[]) => void>(),
  'files:appendChunk':
    change<(path: string, chunk: string, isFirst: boolean, isLast: boolean, loadedHash?: string) => string>(),
  'files:create-pelm': change<(folder: string, name: string) => CreatedEntry>(),
  'files:create': change<(folder: string, name: string) => CreatedEntry>(),
  'files:createDirectory': change<(parent: string, name?: string) => string>(),
  'files:createInheritedConfig': change<(folder: string) => { path: string; created: boolean }>(),
  'files:drop': change<(folder: string, name: string, bytes: Uint8Array) => DropResult>(),
  'files:dropFolder': change<(folder: string, sourceFolder: string) => DropResult>(),
  'files:create-new-project': request<(name?: string) => string>(),
  'files:bootstrap-project':
    request<(parentFolder: string, useSample: boolean, name?: string) => CreatedProject>(),
  'files:create-playground': request<(parentFolder: string) => CreatedProject>(),
  'files:delete': change<(path: string) => void>(),
  'files:deleteDirectory': change<(path: string) => boolean>(),
  'files:bulkDelete': change<(targets: FileContextTarget[]) => boolean>(),
  'files:rename': change<(path: string, newName: string) => RenameResult>(),
  'files:move': change<(paths: string[], targetFolder: string) => MoveResult>(),
  'files:moveForce': change<(moves: MoveConflict[]) => MoveForceResult>(),
  'dialog:openFile': request<(options: FilePickerOptions) => string[]>(),
  'dialog:showMessageBox': request<(options: MessageBoxOptions) => number>(),
  'files:tree:changed': pushed(),
  'files:referencesUpdated': pushed<[documentPaths: string[]]>(),
};

/** What the watchers of the open projects see. */
export const fileWatcherChannels = {
  'file:new': pushed<[event: FileWatchEvent]>(),
  'file:changed': pushed<[event: FileWatchEvent]>(),
  /** Also sent for a file that was deleted from a menu, with the item as the menu got it. */
  'file:delete': pushed<[deleted: FileWatchEvent | FileContextTarget]>(),
  'document:changed': pushed<[event: FileWatchEvent]>(),
  'env:changed': pushed<[event: FileWatchEvent]>(),
  'pelmor:yaml-changed': pushed<[event: FileWatchEvent]>(),
};

export const fileMenuChannels = {
  'show-file-context-menu': message<[request: FileContextMenuRequest]>(),
  'show-bulk-delete-menu': message<[targets: FileContextTarget[]]>(),
  'filetree:focus-state': message<[target: FileContextTarget | null]>(),
  'files:deleteItems': change<(targets: FileContextTarget[]) => void>(),
  'files:revealInFinder': request<(path: string) => void>(),
  'file:create-pelm': pushed<[folder: { path: string }]>(),
  'file:create': pushed<[folder: { path: string }]>(),
  'directory:create': pushed<[folder: { path: string }]>(),
  'file:create-inherited-config': pushed<[folder: { path: string }]>(),
  'directory:close-project': pushed(),
  'file:rename': pushed<[item: { path: string }]>(),
  'file:delete-start': pushed(),
  'file:delete-complete': pushed(),
  'directory:delete': pushed<[target: FileContextTarget]>(),
  'file:bulk-delete-complete': pushed<[deleted: { count: number }]>(),
  'plugin:file-context-action': pushed<[chosen: { id: string; target: FileContextTarget }]>(),
};
