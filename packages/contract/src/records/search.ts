export interface SearchFlags {
  matchCase: boolean;
  matchWholeWord: boolean;
  useRegex: boolean;
  useMultiline: boolean;
}

export interface SearchFilesRequest extends SearchFlags {
  query: string;
  /** Chosen by the page, unique in it. */
  searchId: number;
  fileMask?: string;
  dirMask?: string;
  includeHidden?: boolean;
}

export interface SearchMatch {
  path: string;
  /** From 1. */
  line: number;
  /** From 1, in UTF-16 code units. */
  col: number;
  preview: string;
  colInPreview: number;
  matchLength: number;
}

export interface SearchInFileRequest extends SearchFlags {
  path: string;
  query: string;
}

export interface ReplaceMatchRequest extends SearchInFileRequest {
  line: number;
  col: number;
  replacement: string;
}

export interface ReplaceMatchResult {
  success: boolean;
  updatedPaths: string[];
  /** What was written in place of the match. */
  replacement?: string;
  error?: string;
}

export interface ReplaceInFilesRequest extends SearchFlags {
  query: string;
  replacement: string;
  paths: string[];
}

export interface ReplaceInFilesResult {
  replacedCount: number;
  updatedPaths: string[];
  /** By path, one text for each match in the order of the file; null for one that is no text, and stayed. */
  replacements?: Record<string, (string | null)[]>;
  /** The files that were left as they are, each with the reason. */
  failures?: { path: string; reason: string }[];
  error?: string;
}
