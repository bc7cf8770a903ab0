const settings = Object.entries(process.env).filter(([name]) =>
  /^PELMOR_(\w+_URL|RELEASE_SERVER|PACKAGED_VERSION)$/.test(name),
);

/** A bundler's `define`, which fixes what `packages/contract/src/buildSettings.ts` reads. */
export const defineBuildSettings = { PELMOR_BUILD_SETTINGS: JSON.stringify(Object.fromEntries(settings)) };
