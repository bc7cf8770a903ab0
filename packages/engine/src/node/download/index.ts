export { downloadToFile, fetchHttps, HttpStatusError } from './fetchHttps';
export { fetchGitHubJson, listReleaseAssets, type ReleaseAsset } from './releases';
