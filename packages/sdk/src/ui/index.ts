export type * from './contributions';
export type * from './editorContributions';
