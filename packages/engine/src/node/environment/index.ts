export { createProfile, deleteProfile, renameProfile } from './changeProfiles';
export { isDotenvSample, parseDotenv } from './dotenv';
export { ensureEnvPath, ensureMapping } from './envTree';
export { toRecord } from './envYaml';
export { loadEnvironmentData } from './loadEnvironmentData';
export { mergeEnvironments } from './mergeEnvironments';
export { getNestedEnvDirsCached, readNestedEnvSources } from './nestedFolders';
export {
  changeYamlTrees,
  hasProfile,
  listProfiles,
  profileFileNames,
  readEnvYamlTree,
  readYamlTrees,
  saveYamlTrees,
} from './profileFiles';
export {
  describeMissing,
  type EnvironmentChoice,
  getRequestEnvironment,
  type RequestEnvironment,
  resolveDotenvChain,
} from './requestEnvironment';
export {
  type EnvProfileInfo,
  envFilesOutside,
  listEnvironmentPaths,
  listEnvProfiles,
  loadEnvFile,
  profileFilesOutside,
  resolveProfileEnvironment,
  type VariableMap,
} from './runnerEnvironment';
export {
  changeRuntimeVariables,
  GLOBAL_ENV_KEY,
  mergedSection,
  moveSections,
  pruneFlatSiblings,
  type RuntimeSections,
  readCaptured,
  readRuntimeVariables,
  sectionKeyOf,
  sectionOf,
  sectionPrefixOf,
} from './runtimeVariables';
export { saveEnvEdits } from './saveEnvEdits';
