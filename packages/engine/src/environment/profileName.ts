export const DEFAULT_PROFILE = 'default';
export const PROFILE_NAME_PATTERN = /^[a-z0-9][a-z0-9-]*$/;

/** The key of an environment that a folder below the project defines. */
export const nestedEnvKey = (folder: string, profile: string, name: string): string =>
  `${folder}${profile === DEFAULT_PROFILE ? '' : `::${profile}`}/${name}`;
