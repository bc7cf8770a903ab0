/*
 * Composes the text of the `pelmor` skill in memory; writing it is left to the caller. Each
 * enabled plugin with a guide adds a file under `extensions/` and a line to the index, which is
 * then put into the base text. The version is filled in last, so placeholders that reach the index
 * from a summary are replaced too.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { ExtensionRecord } from '@pelmor/contract';
import { isPlainName } from '@pelmor/engine';
import { readText } from '../disk/readFiles';
import { readCoreCache } from '../extensions/corePlugins';
import { communityFolder, coreFolder, shippedBundlesDir } from '../extensions/pluginFolders';
import { shell } from '../shell';
import { summarizeSkill } from './summarizeSkill';

export interface SkillBundle {
  skillMd: string;
  /** By path below the skill's folder. */
  files: Record<string, string>;
}

const VERSION = '__PELMOR_APP_VERSION__';
const INDEX = '__PELMOR_EXTENSION_INDEX__';

/**
 * A file that can't be read counts as empty.
 */
const readTrimmed = async (path: string) => (await readText(path).catch(() => null))?.trim() ?? '';
const finished = (text: string) => `${text.replaceAll(VERSION, shell.app.version)}\n`;

/** The guide that came with an update goes before the shipped one. */
function findCoreSkillFile(id: string, downloaded?: string): string {
  const cached = isPlainName(downloaded) && join(coreFolder(id), downloaded);
  return cached && existsSync(cached) ? cached : shippedBundlesDir(`${id}-skill.md`);
}

/** The `pelmor` skill: the base text, and a guide for each enabled plugin that has one. */
export async function composeSkillBundle(extensions: ExtensionRecord[]): Promise<SkillBundle> {
  const cache = await readCoreCache();
  const files: Record<string, string> = {};
  const indexLines: string[] = [];
  for (const { id, name, type, enabled } of extensions) {
    // The id becomes part of a path, so one that isn't a plain name is passed over.
    if (!enabled || !isPlainName(id)) continue;
    const guide = await readTrimmed(
      type === 'core'
        ? findCoreSkillFile(id, cache.get(id)?.skillFile)
        : join(communityFolder(id), 'skill.md'),
    );
    // Without a guide there is neither a file nor an index line, so the index never points to
    // nothing.
    if (!guide) continue;
    const path = `extensions/${id}.md`;
    files[path] = finished(guide);
    const { title, summary } = summarizeSkill(guide, name || id);
    indexLines.push(`- \`${path}\` — **${title}.** ${summary}`.trimEnd());
  }
  const index = indexLines.join('\n') || '_No extension guides are installed._';
  const base = await readTrimmed(join(shell.app.paths.resources, 'skills', 'base.skill.md'));
  // The replacement is a function because a string would have patterns such as `$&` in a summary
  // expanded. A base without the placeholder gets the index as a section at its end.
  const text = base.includes(INDEX)
    ? base.replaceAll(INDEX, () => index)
    : [base, '## Extension guides', index].filter(Boolean).join('\n\n');
  return { skillMd: finished(text), files };
}
