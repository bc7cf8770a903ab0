/** Texts as a rule; a file edited by hand may hold numbers, booleans, null, lists and records too. */
export type EnvVariables = Record<string, unknown>;

export interface EnvTreeNode {
  variables?: EnvVariables;
  displayName?: string;
  /** True hides the environment from pickers; its children inherit that unless they set their own. */
  intermediate?: boolean;
  children?: EnvTree;
  [key: string]: unknown;
}

/** Environment names to nodes. The full name of a node is the path of names, joined by dots. */
export type EnvTree = Record<string, EnvTreeNode>;

/** Why a file of environments could not be read. It is never saved over until that is mended. */
export interface EnvFileProblem {
  /** Absolute path of the file. */
  path: string;
  /** A sentence for the user, with the file's name and the place in it. */
  message: string;
  line?: number;
  column?: number;
}

export interface EnvYamlTrees {
  public: EnvTree;
  private: EnvTree;
  /** Absent when both files could be read. */
  problems?: EnvFileProblem[];
}

export interface EnvLoadResult {
  /** The chosen environment's key, null when it is not among `data`. */
  activeEnv: string | null;
  /** The chosen environment's key when it is gone: its file may have changed with a branch. */
  lostEnv?: string;
  /** Null means "default". */
  activeProfile: string | null;
  /** Environment keys to variables, inherited ones included. */
  data: Record<string, EnvVariables>;
  /** The keys of `data` in the order of the files; a record puts names that look like numbers first. */
  order: string[];
  displayNames: Record<string, string>;
  /** The active profile's public file, relative to the project; absent when it has no environment. */
  profileFile?: string;
  /** For environments of nested folders: the folder relative to the project, and the profile. */
  sourcePaths?: Record<string, string>;
  sourceProfiles?: Record<string, string>;
  /** Absent when every file could be read. */
  problems?: EnvFileProblem[];
}

export interface NestedEnvSource extends EnvYamlTrees {
  projectPath: string;
  /** Relative to the project, with "/" between the names. */
  relPath: string;
  profile: string;
}

export interface EnvTreesToSave {
  publicTree: EnvTree;
  privateTree: EnvTree;
  profile?: string;
  /** The project or a nested folder of it; absent means the active project. */
  projectPath?: string;
}

export interface EnvVariableState {
  key: string;
  value: unknown;
  isPrivate: boolean;
}

/** What the user did to one environment, with what it was like before: only that is changed in the files. */
export interface EnvEdit {
  /** Its name before; absent for a new one. */
  from?: string;
  /** Its name now; absent for a deleted one, whose variables and children are listed as deleted. */
  to?: string;
  /** For a new one: the sibling that it follows. */
  after?: string;
  /** Null takes the field away. */
  fields: { displayName?: string | null; intermediate?: boolean | null };
  variables: { before?: EnvVariableState; after?: EnvVariableState }[];
  children: EnvEdit[];
}

export interface EnvEditsToSave {
  projectPath: string;
  profile: string;
  edits: EnvEdit[];
  /** Which stays where the files have changed the same thing. Without it, nothing is written then. */
  prefer?: 'edits' | 'files';
}

export interface EnvExtension {
  comment: string;
  variables: { key: string; value: string }[];
  envName?: string;
}

export interface ExtendEnvResult {
  file: string;
  success: boolean;
  error?: string;
}

/** Variables for one environment, which is made if it is missing. A variable that it has takes the new value. */
export interface EnvAddition {
  /** The names from the top of the tree, or from the addition whose child this is. Empty for the active environment. */
  path: string[];
  /** Leaves an environment of that name alone and makes another, with a number. */
  isNew?: boolean;
  /** For an environment that the public file doesn't have yet. Below others, it is followed by that of the topmost. */
  displayName?: string;
  /** The values are samples: none replaces or hides one that the environment has or inherits. */
  isTemplate?: boolean;
  publicVars: Record<string, string>;
  privateVars: Record<string, string>;
  children?: EnvAddition[];
}
