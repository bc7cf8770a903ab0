/** Settings of the build. Without a registry, the shipped one is all there is. */
export const registryAddress = process.env.PELMOR_REGISTRY_URL;
export const releaseServer = process.env.PELMOR_RELEASE_SERVER || 'https://api.github.com';
