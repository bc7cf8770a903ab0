// What the details page shows of a plugin's repository. None of it runs, and none of these fails.
import { type ExtensionManifest, type ExtensionRelease, serverAddresses } from '@pelmor/contract';
import { isRecord, repositoryPath } from '@pelmor/engine';
import { userAgent } from '../../activity/userAgent';
import { NO_CACHE } from './fetchPluginRegistry';

/**
 * One day in milliseconds.
 */
const FRESH_MS = 86_400_000;

type Place = 'release' | 'main' | 'master';

export const latestReleaseFile = (repository: string, name: string) =>
  `${serverAddresses().downloads}/${repository}/releases/latest/download/${name}`;

/** The first copy of the file that `read` accepts. */
async function fetchFirst<Value>(
  repo: string,
  name: string,
  places: Place[],
  read: (text: string) => Value | undefined,
): Promise<Value | undefined> {
  // Without a usable repository path, nothing is requested at all.
  const repository = repositoryPath(repo);
  if (!repository) return undefined;
  const { fetchHttps } = await import('@pelmor/engine/node/download');
  const headers = { 'User-Agent': userAgent(';'), Accept: 'application/vnd.github.v3+json', ...NO_CACHE };
  for (const place of places) {
    const address =
      place === 'release'
        ? latestReleaseFile(repository, name)
        : `${serverAddresses().rawFiles}/${repository}/${place}/${name}`;
    // A failed download and a throw from `read`, such as JSON.parse on broken text, are treated
    // alike: the loop goes on to the next place.
    const value = await fetchHttps(address, { headers })
      .then((body) => read(body.toString()))
      .catch(() => undefined);
    if (value !== undefined) return value;
  }
  return undefined;
}

/**
 * The key names neither the places nor the reader. A file name must therefore be fetched through
 * the cache with the same reader everywhere, or one caller gets a value of the other's type.
 */
const cache = new Map<string, { value: unknown; fetchedAt: number }>();

/** What wasn't found is asked for again. */
const fetchFirstCached: typeof fetchFirst = async (repo, name, places, read) => {
  const key = `${repo}/${name}`;
  const cached = cache.get(key);
  if (cached && Date.now() - cached.fetchedAt < FRESH_MS) return cached.value as ReturnType<typeof read>;
  const value = await fetchFirst(repo, name, places, read);
  // A miss isn't stored, and an expired entry stays in the map until a later success overwrites
  // it.
  if (value !== undefined) cache.set(key, { value, fetchedAt: Date.now() });
  return value;
};

/**
 * Wrapping the parsed value in an array lets `find` return it when it fits, and undefined when it
 * doesn't. A changelog that holds `{}` fails Array.isArray, so the copy on `main` is tried after
 * the one in the release.
 */
const jsonIf =
  <Value>(fits: (value: unknown) => boolean) =>
  (text: string): Value | undefined =>
    [JSON.parse(text)].find(fits);

/**
 * An empty README still counts as found, since only undefined moves on to `master`.
 */
export const fetchExtensionReadme = async (repo: string): Promise<string> =>
  (await fetchFirstCached(repo, 'README.md', ['main', 'master'], (text) => text)) ?? '';

/**
 * Goes round the cache, so every call sees the manifest as it is published now.
 */
export const fetchExtensionManifest = async (repo: string): Promise<ExtensionManifest | null> =>
  (await fetchFirst(
    repo,
    'manifest.json',
    ['release', 'main', 'master'],
    jsonIf<ExtensionManifest>(isRecord),
  )) ?? null;

export const fetchExtensionChangelog = async (repo: string): Promise<ExtensionRelease[] | null> =>
  (await fetchFirstCached(
    repo,
    'changelog.json',
    ['release', 'main'],
    jsonIf<ExtensionRelease[]>(Array.isArray),
  )) ?? null;
