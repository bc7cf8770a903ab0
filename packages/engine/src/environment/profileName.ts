export const PELMOR_FOLDER = '.pelmor';
export const DEFAULT_PROFILE = 'default';
export const PROFILE_NAME_PATTERN = /^[a-z0-9][a-z0-9-]*$/;

/** The key of an environment that a folder below the project defines. */
export const nestedEnvKey = (folder: string, profile: string, name: string): string =>
  `${folder}${profile === DEFAULT_PROFILE ? '' : `::${profile}`}/${name}`;

/** What a user knows an environment by, also when it is gone: "dev", or "dev (client)" in another profile. */
export function environmentLabel(key: string): string {
  const profile = /::([^/]+)\//.exec(key)?.[1];
  return `${key.split(/[\\/]/).at(-1)}${profile ? ` (${profile})` : ''}`;
}

/** Paths relative to the folder that owns the profile. */
export function profileFileNames(profile: string = DEFAULT_PROFILE): {
  publicFile: string;
  privateFile: string;
} {
  // The name becomes part of a path.
  if (!/^[a-z0-9-]*$/.test(profile)) throw new Error(`"${profile}" isn't the name of a profile.`);
  const name = profile === DEFAULT_PROFILE || profile === '' ? 'env' : `env-${profile}`;
  return {
    publicFile: `${PELMOR_FOLDER}/${name}-public.yaml`,
    privateFile: `${PELMOR_FOLDER}/${name}-private.yaml`,
  };
}
