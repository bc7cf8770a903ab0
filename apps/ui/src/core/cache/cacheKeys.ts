// Every key of the page's cache. A key called without its last parts is the prefix of all below it, so
// `refresh(cacheKeys.panelTabs())` reads the tab lists of every panel again.

type Part = string | number | null | undefined;

/**
 * A key is the name followed by the parts that were given: `key<[panelId:
 * string]>('panel:tabs')('main')` is `['panel:tabs', 'main']`, and a call without arguments is
 * `['panel:tabs']`. The cache matches prefixes element by element, so a part can only be left out
 * from the end. An `undefined` handed over in the middle stays in the key and matches nothing but
 * another `undefined`, while `null` is a value with an entry of its own, such as that of no open
 * project.
 */
const key =
  <Parts extends Part[]>(name: string) =>
  (...parts: Partial<Parts>) =>
    [name, ...parts] as const;

/**
 * The order of the parts is a rule, not a matter of taste: `updateCachedContent` finds a tab's id
 * at index 2 of a `tabContent` key, and `tabContentKeysOf` takes the panel from index 1 of a
 * `panelTabs` key. Names have to differ, or two queries would share one entry. The prefix `git:`
 * has a meaning too, since `removeGitQueries` goes by it when it drops or resets entries.
 */
export const cacheKeys = {
  version: key<[]>('app:version'),
  updaterLog: key<[]>('app:updaterLog'),
  themes: key<[]>('themes'),
  cliInstalled: key<[]>('cli:isInstalled'),
  appState: key<[]>('app:state'),
  projects: key<[]>('projects'),
  projectLocked: key<[projectRoot: string]>('project:locked'),
  panelTabs: key<[panelId: string]>('panel:tabs'),
  tabContent: key<[panelId: string, tabId: string, source: string | null]>('tab:content'),
  sidebarTabs: key<[side: string]>('sidebar:tabs'),
  responsePanelPosition: key<[]>('response-panel-position'),
  terminalShells: key<[]>('terminal:shells'),
  nerdFont: key<[]>('fonts:nerd'),
  extensions: key<[]>('extensions'),
  extensionFile: key<[file: string, repo: string, id: string, version: string]>('extension:file'),
  fileTree: key<[projectRoot: string]>('files:tree'),
  folderEntries: key<[folder: string]>('files:entries'),
  subfolders: key<[projectRoot: string | null, prefix: string]>('files:dirList'),
  fileBlob: key<[path: string | null]>('files:blob'),
  fileExists: key<[path: string]>('file:exists'),
  activeDocument: key<[]>('active:document'),
  projectSetup: key<[projectRoot: string | null]>('onboarding:project-setup'),
  isPlayground: key<[projectRoot: string | null]>('onboarding:is-playground'),
  tourHeaders: key<[projectRoot: string | null]>('onboarding:headers-file'),
  env: key<[]>('env'),
  environments: key<[projectRoot: string | null]>('environments'),
  environmentKeys: key<[filePath: string]>('environment-keys'),
  fileEnvironment:
    key<[filePath: string, environment: string | null, profile: string | null]>('file-environment'),
  yamlEnvironments: key<[projectRoot: string | null, profile: string]>('yaml-environments'),
  envProfiles: key<[projectRoot: string | null]>('env-profiles'),
  envProfileFiles: key<[projectRoot: string | null]>('env-profile-files'),
  nestedEnvSources: key<[projectRoot: string | null]>('nested-env-sources'),
  variableKeys: key<[]>('pelm-variable-keys'),
  variableData: key<[]>('pelm-variable-data'),
  linkedBlock: key<[projectRoot: string | null, file: string | null]>('pelmor-wrapper:blockContent'),
  gitBranches: key<[]>('git:branches'),
  gitStatus: key<[]>('git:status'),
  gitLog: key<[limit: number]>('git:log'),
  gitRepos: key<[projectRoot: string | null]>('git:repos'),
  gitIsRepo: key<[projectRoot: string | null, repository: string | null]>('git:isRepo'),
  gitCommitFiles: key<[hash: string]>('git:commitFiles'),
  gitCommitDetails: key<[hash: string]>('git:commitDetails'),
  gitAuthorAvatar: key<[email: string]>('git:authorAvatar'),
  gitRemoteUrl: key<[]>('git:remoteUrl'),
  gitStashList: key<[]>('git:stashList'),
  gitDiff: key<[base: string, compare: string, repository: string | null]>('git:diff'),
  gitFileAtRef: key<[ref: string, path: string, repository: string | null]>('git:file:branch'),
  gitWorkingFile: key<[path: string, repository: string | null]>('file:read:working'),
  gitFileBlob: key<[ref: string | null, path: string, repository: string | null]>('git:file:blob'),
};
