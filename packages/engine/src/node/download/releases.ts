// Plugins are published as releases of their repositories. What is downloaded from one will run, so it is checked.
import { isRecord, serverAddresses } from '@pelmor/contract';
import { isPlainName, repositoryPath } from '../../plugins/registryDocument';
import { digestOf } from '../files/digestOf';
import { downloadFailure, fetchHttps, HttpStatusError } from './fetchHttps';

export interface ReleaseAsset {
  name: string;
  /** Fails unless the bytes match the digest in the release's record. */
  download(): Promise<Buffer>;
}

/** A JSON document of the host of the repositories, with that host's reason for a refusal. */
export async function fetchGitHubJson(address: string, userAgent: string): Promise<unknown> {
  const headers = { 'User-Agent': userAgent, Accept: 'application/vnd.github+json' };
  const body = await fetchHttps(address, { headers }).catch((failure) => {
    // Failures without a status become plain errors, while answers stay `HttpStatusError`, so that
    // a caller can still tell a 404 apart.
    if (!(failure instanceof HttpStatusError))
      throw new Error(`Network error fetching ${address}: ${failure.message}`);
    throw new HttpStatusError(refusalOf(failure), failure.status);
  });
  try {
    return JSON.parse(body.toString());
  } catch (failure) {
    throw new Error(`Failed to parse JSON from ${address}: ${(failure as Error).message}`);
  }
}

/**
 * The host's JSON `message` is preferred: status 404 with `{"message":"Not Found"}` gives "HTTP
 * 404: Not Found". JSON without that field is quoted as it came, and a body that isn't JSON, such
 * as an empty one, falls back to the message of the failure.
 */
function refusalOf({ status, body, message }: HttpStatusError): string {
  try {
    const reason = String(JSON.parse(body).message ?? body);
    return reason.includes('rate limit exceeded')
      ? 'GitHub API rate limit exceeded. Please try again in an hour or use a GitHub token.'
      : `HTTP ${status}: ${reason}`;
  } catch {
    return message;
  }
}

/** Refuses an id, version or repository that would lead to another folder or address. */
export async function listReleaseAssets(
  { id, repo, version }: { id: string; repo?: string; version: string },
  userAgent: string,
): Promise<ReleaseAsset[]> {
  // Checked before the address is built, since the version becomes part of its path.
  if (!isPlainName(id)) throw new Error(`"${id}" is no name of a plugin`);
  if (!isPlainName(version)) throw new Error(`"${version}" is no version of a plugin`);
  const repository = repositoryPath(repo);
  if (!repository) throw new Error(`The plugin registry names no repository to download "${id}" from`);
  // Tags carry a "v" before the version, so 1.2.0 is looked up as `v1.2.0`.
  const record = `${serverAddresses().releases}/repos/${repository}/releases/tags/v${version}`;
  const release = await fetchGitHubJson(record, userAgent).catch((failure) => {
    // A network failure has no status, so it passes on unchanged here, as does a refusal other
    // than 404.
    if (failure.status !== 404) throw failure;
    throw new Error(
      "Release not found (HTTP 404). The registry may reference a version that hasn't been published to GitHub yet.",
    );
  });
  // A record without a list of assets gives an empty list, not an error.
  const assets = isRecord(release) && Array.isArray(release.assets) ? release.assets : [];
  // Nothing is fetched yet: each asset keeps its address and digest for when `download` is called.
  return assets.filter(isRecord).map(({ name, digest, browser_download_url: address }) => ({
    name: String(name),
    async download() {
      const refusal = (reason: string) => new Error(`${name} v${version} ${reason}, so it wasn't installed`);
      // Refused before the request, as content without a digest could never be accepted.
      if (!digest) throw refusal('has no digest to check it against');
      const headers = { 'User-Agent': userAgent };
      const content = await fetchHttps(String(address), { headers }).catch((failure) => {
        throw downloadFailure(String(address), failure);
      });
      // The whole string is compared, prefix included, so a digest of another algorithm is refused
      // like a wrong one. The content is returned only after this.
      if (digest !== `sha256:${await digestOf(content)}`)
        throw refusal("doesn't match the digest of its release");
      return content;
    },
  }));
}
