import { transformSync } from 'esbuild';

export interface CommunityPlugin {
  /** The page part, with JSX. It is minified into one line, as published bundles are. */
  page: string;
  core?: string;
  manifest?: Record<string, unknown>;
}

/** The `userFiles` of an application that has these plugins installed, by id. */
export function communityPlugins(plugins: Record<string, CommunityPlugin | string>): Record<string, string> {
  const files: Record<string, string> = {};
  const records = Object.entries(plugins).map(([id, plugin]) => {
    const { page, core, manifest }: CommunityPlugin = typeof plugin === 'string' ? { page: plugin } : plugin;
    const folder = `plugins/community/${id}`;
    const record = { id, name: id, version: '1.0.0' };
    files[`${folder}/manifest.json`] = JSON.stringify({ ...record, ...manifest });
    files[`${folder}/main.js`] = transformSync(page, { loader: 'jsx', jsx: 'automatic', minify: true }).code;
    if (core) files[`${folder}/main-process.js`] = core;
    return { ...record, type: 'community', enabled: true, installedPath: folder };
  });
  return { ...files, 'plugins/community/installed.json': JSON.stringify(records) };
}
