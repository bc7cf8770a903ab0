export * from './environment';
export { queueForFile } from './files/fileQueue';
export { isTemporaryFileName, writeFileAtomic, writeFilesAtomic } from './files/writeFileAtomic';
