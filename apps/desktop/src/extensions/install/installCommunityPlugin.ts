/*
 * Installs community plugins from a release or a zip file, and updates them from the registry. All
 * ways end in `install`, which first refuses what it can and then swaps the files and the record
 * within one `extensionManager.change`. A download gets its stage before it begins, so that the
 * next start can tell of one that was killed. A zip file is read without one, and `replacePlugin`
 * makes its own.
 */
import type { ExtensionRecord } from '@pelmor/contract';
import { isPlainName } from '@pelmor/engine';
import { messageOf } from '../../log/appLogger';
import { shell } from '../../shell';
import { withManifest } from '../communityPlugins';
import { extensionManager } from '../extensionManager';
import { pluginsChanged, refreshRegistry } from '../pluginChanges';
import { communityFolder } from '../pluginFolders';
import { prepareExtensionMain } from '../prepareExtensionMain';
import { recordTexts } from '../recordTexts';
import { remoteRegistry } from '../registry/remoteRegistry';
import { satisfiesVersionRange } from '../versionRules';
import { downloadRelease, type PluginPackage } from './downloadRelease';
import { readPluginZip } from './readPluginZip';
import { replacePlugin, stageDownload } from './replacePlugin';

type Listed = ReturnType<typeof recordTexts>;

/** Throws for an id that no community plugin may have. */
function folderFor(id: string): string {
  if (extensionManager.find(id)?.type === 'core')
    throw new Error(`Cannot install: "${id}" conflicts with a core extension`);
  return communityFolder(id);
}

/**
 * Runs before anything is written, so a syntax error or an unsupported import leaves the installed
 * version as it is.
 */
function prepareMain({ id, name }: Listed, { main }: PluginPackage) {
  try {
    return prepareExtensionMain(main.toString());
  } catch (failure) {
    throw new Error(`The plugin "${name || id}" can't be installed. ${messageOf(failure)}`, {
      cause: failure,
    });
  }
}

async function install(listed: Listed, published: PluginPackage, stage?: string): Promise<ExtensionRecord> {
  const { manifest, manifestFile, mainProcess, runner, skill, changelog } = published;
  const installedPath = folderFor(listed.id);
  if (!isPlainName(listed.version)) throw new Error(`"${listed.version}" is no version of a plugin`);
  const { main, extraFiles } = prepareMain(listed, published);
  const record = withManifest(
    { ...listed, type: 'community', enabled: true, installedPath, mainProcess: Boolean(mainProcess) },
    manifest,
  );
  await extensionManager.change(async () => {
    // A part that the package lacks is undefined and isn't written. As the whole folder is
    // swapped, the part of an older version goes with it.
    await replacePlugin(
      { record },
      {
        ...extraFiles,
        'manifest.json': manifestFile,
        'main.js': main,
        'main-process.js': mainProcess?.content,
        'runner.js': runner,
        'skill.md': skill,
        'changelog.json': changelog,
      },
      stage,
    );
    // Comes after the swap, so a failed one leaves the old record in memory too.
    extensionManager.putCommunityRecord(record);
  });
  await pluginsChanged([record.id]);
  return record;
}

export async function installCommunityExtension(record: ExtensionRecord): Promise<ExtensionRecord> {
  if (record.type !== 'community') throw new Error('only community extensions can be installed');
  if (!record.repo) throw new Error('repo not defined');
  // Called only to throw before the download begins; `install` works out the path again.
  folderFor(record.id);
  return stageDownload(record, async (stage) =>
    install(recordTexts(record), await downloadRelease(record), stage),
  );
}

export async function installFromZip(path: string): Promise<ExtensionRecord> {
  const published = await readPluginZip(path);
  // `repo` and `pelmorVersion` from the archive's manifest are dropped, so they don't get into the
  // record from here.
  const { repo: _, pelmorVersion: __, ...texts } = recordTexts({ ...published.manifest, id: published.id });
  return install({ description: '', author: 'Unknown', ...texts }, published);
}

export async function updateCommunityExtension(id: string): Promise<ExtensionRecord> {
  const record = extensionManager.find(id);
  if (!record) throw new Error(`Extension ${id} not found`);
  if (record.type !== 'community') throw new Error('Only community extensions can be updated');
  await refreshRegistry();
  const entry = remoteRegistry.community.find((other) => other.id === id);
  if (!entry) throw new Error(`Remote extension for ${id} not found`);
  // Any other version is taken, even a lower one: with 2.0.0 installed and 1.9.0 in the registry,
  // 1.9.0 gets installed.
  if (entry.version === record.version) return record;
  // The registry may have moved on since the update was offered.
  if (!satisfiesVersionRange(shell.app.version, entry.pelmorVersion))
    throw new Error(`v${entry.version} requires Pelmor ${entry.pelmorVersion}`);
  return installCommunityExtension(entry);
}
