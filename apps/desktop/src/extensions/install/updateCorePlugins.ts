/*
 * Updates core plugins from the releases in their repositories. A run picks its candidates from
 * the extension list, asks for their newest manifests all at once, then goes through them one by
 * one: a plugin is skipped as incompatible, found to be at hand, or downloaded into a stage and
 * put in place through `extensionManager.change`. Failures are caught for each plugin and gathered
 * in the result. `pluginsChanged` comes last and once, for all updated ids together, as it reloads
 * core parts from the files that must be in place by then.
 */
import {
  type CoreUpdateResult,
  type ExtensionManifest,
  type ExtensionRecord,
  enqueue,
} from '@pelmor/contract';
import { isRecord, repositoryPath } from '@pelmor/engine';
import { fetchGitHubJson } from '@pelmor/engine/node/download';
import { userAgent } from '../../activity/userAgent';
import { appLogger, messageOf } from '../../log/appLogger';
import { shell } from '../../shell';
import { type CacheEntry, coreRegistrySnapshot, isShipped, readCoreCache } from '../corePlugins';
import { extensionManager } from '../extensionManager';
import { pluginsChanged } from '../pluginChanges';
import { latestReleaseFile } from '../registry/repositoryFiles';
import { isVersionGreater, satisfiesVersionRange } from '../versionRules';
import { downloadRelease } from './downloadRelease';
import { replacePlugin, stageDownload } from './replacePlugin';

const log = (text: string) => appLogger.info('plugin', `[CoreExtensions] ${text}`);

interface Latest {
  version: string;
  range?: string;
}

/** Only the version is taken from here: "latest" may move on between two downloads, a release's record doesn't. */
async function resolveLatestRelease({ id, repo, pelmorVersion }: ExtensionRecord): Promise<Latest> {
  // As the function is async, this throw becomes the rejected lookup of one plugin and doesn't end
  // the run.
  const repository = repositoryPath(repo);
  if (!repository) throw new Error(`"${repo}" is no repository`);
  const address = latestReleaseFile(repository, 'manifest.json');
  const manifest = await fetchGitHubJson(address, userAgent(';')).catch((failure) => {
    throw new Error(`Could not read manifest.json for ${id} from ${repo}: ${failure.message}`);
  });
  if (!isRecord(manifest) || typeof manifest.version !== 'string')
    throw new Error(`manifest.json for ${id} is empty or invalid`);
  // The release's own range wins. The one in the record may belong to another version and only
  // fills in when the manifest has none.
  return { version: manifest.version, range: (manifest as ExtensionManifest).pelmorVersion ?? pelmorVersion };
}

/**
 * True when nothing needs downloading. With 1.2.0 shipped and 1.3.0 cached, a remote 1.3.0 is at
 * hand and a remote 1.4.0 is not.
 */
async function isAtHand(id: string, version: string): Promise<boolean> {
  const cached = (await readCoreCache()).get(id)?.version;
  log(`  ${id}: cached=${cached ?? 'none'} remote=${version}`);
  // Not a string when the plugin isn't shipped, so without a cache entry the last comparison fails
  // and the plugin is downloaded.
  const shipped = isShipped(id) && coreRegistrySnapshot.find((record) => record.id === id)?.version;
  // A release that is older than the shipped bundle would never run.
  if (shipped && isVersionGreater(shipped, version)) return true;
  // Compares for equality, not order: with 1.3.0 cached and nothing newer shipped, a remote 1.2.0
  // is downloaded too.
  return version === (cached ?? shipped);
}

async function download(
  { id, name, repo = '' }: ExtensionRecord,
  { version, range }: Latest,
  stage: string,
): Promise<void> {
  log(`Downloading ${id} v${version} from ${repo}...`);
  const { manifest, manifestFile, main, mainProcess, skill, changelog } = await downloadRelease({
    id,
    repo,
    version,
  });
  // The ending is kept because Node takes `.cjs` as CommonJS whatever surrounds it. Version 1.4.0
  // gives `1.4.0-main.cjs` or `1.4.0-main.js`.
  const mainFile = `${version}-main.${mainProcess?.name.endsWith('.cjs') ? 'cjs' : 'js'}`;
  // `mainFile` is named only when the release has a core part; the loader takes the file to run
  // from this entry.
  const entry: CacheEntry = {
    version,
    name: manifest.name ?? name,
    file: `${id}.js`,
    pelmorVersion: range,
    repo,
    manifestFile: 'manifest.json',
    ...(mainProcess && { mainFile }),
    ...(skill && { skillFile: 'skill.md' }),
  };
  const files = {
    [`${version}.js`]: main,
    [mainFile]: mainProcess?.content,
    'manifest.json': manifestFile,
    'skill.md': skill,
    'changelog.json': changelog,
  };
  // The download is complete before this point, so a slow network doesn't hold up other changes of
  // the list.
  await extensionManager.change(() => replacePlugin({ coreId: id, entry }, files, stage));
}

async function updateCorePlugins(onlyId?: string): Promise<CoreUpdateResult> {
  const result: CoreUpdateResult = {
    updated: [],
    upToDate: false,
    incompatible: [],
    incompatibleVersions: {},
    failed: [],
  };
  // Updating all installs nothing that the user removed or never asked for.
  const candidates = extensionManager.extensions.filter(
    ({ id, type, repo, isLocallyAvailable }) =>
      type === 'core' && repo && (onlyId ? id === onlyId : isLocallyAvailable),
  );
  // Only a named plugin can be missing. An update of all with no candidates ends as up to date.
  if (onlyId && candidates.length === 0)
    return { ...result, error: `Plugin ${onlyId} not found in registry` };

  const lookups = candidates.map((record) => ({ record, lookup: resolveLatestRelease(record) }));
  // Waits for all lookups and also handles their rejections. Without it, one that fails while the
  // loop is still downloading an earlier plugin would be an unhandled rejection. The `await` in
  // the loop throws the same failure again, inside its `try`.
  await Promise.allSettled(lookups.map(({ lookup }) => lookup));
  const reasons: string[] = [];
  for (const { record, lookup } of lookups) {
    const { id, name } = record;
    try {
      const { version, range } = await lookup;
      // A release that states no range counts as compatible.
      if (range && !satisfiesVersionRange(shell.app.version, range)) {
        log(`Skipping ${id} — requires ${range}, app is ${shell.app.version}`);
        result.incompatible.push(id);
        result.incompatibleVersions[id] = { version, requiredPelmorVersion: range };
      } else if (!(await isAtHand(id, version))) {
        await stageDownload({ name, version }, (stage) => download(record, { version, range }, stage));
        result.updated.push(id);
      }
    } catch (failure) {
      appLogger.error('plugin', '[CoreExtensions] checkAndUpdate failed:', {
        id,
        reason: messageOf(failure),
      });
      result.failed.push(id);
      // The name is put in front only when several plugins may have failed and the reasons are
      // joined.
      reasons.push(onlyId ? messageOf(failure) : `${name}: ${messageOf(failure)}`);
    }
  }
  // Runs even if other plugins failed, as the files of these have already been replaced.
  if (result.updated.length > 0) await pluginsChanged(result.updated);
  if (reasons.length > 0) return { ...result, error: reasons.join('; ') };
  // Reached only without failures. Three plugins at hand give 0 + 0, so true; a single
  // incompatible one gives 1, so false.
  return { ...result, upToDate: result.updated.length + result.incompatible.length === 0 };
}

/** Runs never overlap. A plugin that fails keeps its version, and the others are updated. */
export const checkAndUpdate = (onlyId?: string): Promise<CoreUpdateResult> =>
  enqueue('updates of our plugins', () => updateCorePlugins(onlyId));
