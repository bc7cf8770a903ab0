import type { EnvAddition } from '@pelmor/sdk';

export interface Point {
  /** The path of a document or a folder; empty for the collection. */
  place: string;
  text: string;
  /** The report names each place, however many share the text. */
  isOwn?: boolean;
  /** It holds only if this file is missing. */
  file?: string;
  /** It holds only if no environment above the imported one has this variable. */
  variable?: string;
}

/** All that an import will write. Paths are relative to its folder. */
export interface ImportPlan {
  name: string;
  folder: string;
  /** Each after its parent. */
  folders: string[];
  /** `nodes` is JSON: as objects, a thousand documents would block the page while they arrive. */
  documents: { path: string; nodes: string }[];
  protoFiles: { path: string; text: string }[];
  environment?: EnvAddition;
  isEnvironment: boolean;
  points: Point[];
}

export const REPORT_NAME = 'Import report.md';

/** What the points on variables without a value begin with. */
export const NO_VALUE = 'No value for';
