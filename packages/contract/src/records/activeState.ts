export interface ActiveStateTab {
  filePath: string;
  isActive: boolean;
  isDirty: boolean;
  displayName: string;
  /** ISO 8601 */
  lastAccessed: string;
}

/** A window's active folder and the documents that were opened in each folder. */
export interface ActiveStateFile {
  activeDirectory?: string;
  directories: Record<string, { tabs: ActiveStateTab[] }>;
}
