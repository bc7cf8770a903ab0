/*
 * Tests the index line of a guide on its own, then the skill switches against a started core with
 * a temporary project. The second part goes through the bridge, as the page would, and looks at
 * the files left below `home`.
 */
import { join } from 'node:path';
import { temporaryProject } from '@pelmor/engine/node/testing/temporaryProject';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTestCore } from '../testing/startTestCore';
import { summarizeSkill } from './summarizeSkill';

// The first guide has a "Read this when" line, which wins over its first paragraph. The second has
// an empty title, so the fallback is used, and its table row and list item are skipped before the
// prose. The third is cut to 237 characters plus three dots, 240 in all.
test.each([
  [
    '## Extension: Auth \n\nText\n\n> **Read this when:** you  add OAuth',
    'Auth',
    'Read this when: you add OAuth',
  ],
  ['Before\n## Extension:\n\n| a |\n- b\n one\ntwo\n# End\nthree', 'Plugin', 'one two'],
  ['a'.repeat(300), 'Plugin', `${'a'.repeat(237)}...`],
])('the index line of %j', (guide, title, summary) => {
  expect(summarizeSkill(guide, 'Plugin')).toEqual({ title, summary });
});

/**
 * `switches` and `skills` read the current state at each call, so a test can compare before and
 * after a change.
 */
async function start(files: Record<string, string>) {
  const folder = await temporaryProject(files);
  const core = await startTestCore({ folder: folder.root, version: '3.1.0' });
  onTestFinished(() => core.close({ keep: true }));
  const { getUserSettings } = await import('../settings/userSettings');
  const skills = async () => (await folder.list()).filter((path) => /^home.*(SKILL\.md|\.skill)$/.test(path));
  return { folder, bridge: core.bridge, switches: () => getUserSettings().skills, skills };
}

test('the switches write and remove the skills, which follow the plugin list', async () => {
  // Its front matter names another skill, so this shared copy must survive untouched, while the
  // quoted "pelmor" next to it is recognised and refreshed.
  const foreign = '---\nname: other\n---\n';
  const { folder, bridge, switches, skills } = await start({
    'home/.claude/skills/pelmor.skill': '',
    'home/.agents/skills/pelmor/SKILL.md': '---\nname: "pelmor"\n---\n',
    'home/.agents/skills/pelmor-mcp/SKILL.md': foreign,
    'user-data/plugins/community/acme/skill.md': 'Costs $& in __PELMOR_APP_VERSION__.',
  });
  const { extensionManager } = await import('../extensions/extensionManager');
  const [shipped] = extensionManager.extensions;
  if (shipped)
    extensionManager.putCommunityRecord({
      ...shipped,
      id: 'acme',
      name: 'Acme',
      type: 'community',
      enabled: true,
    });

  // Both switches are flipped at once, to show that neither loses the other's setting.
  await Promise.all([bridge.skills.setClaude(true), bridge.skills.setCodex(true)]);
  expect(switches()).toEqual({ claude: true, codex: true });
  const skill = await folder.read('home/.codex/skills/pelmor/SKILL.md');
  expect(skill).toMatch(
    /^---\nname: pelmor\n.*- `extensions\/acme.md` — \*\*Acme.\*\* Costs \$& in 3.1.0.\n/s,
  );
  expect(skill).not.toContain('PELMOR_');
  expect(await folder.read('home/.agents/skills/pelmor/SKILL.md')).toBe(skill);
  expect(await folder.read('home/.agents/skills/pelmor-mcp/SKILL.md')).toBe(foreign);

  const { setEnabled } = await import('../extensions/pluginChanges');
  await setEnabled('acme', false);
  // The rewrite after a plugin change runs in the background and nothing returns its promise, so
  // the test polls.
  await vi.waitFor(
    async () => expect(await folder.read('home/.codex/skills/pelmor/SKILL.md')).not.toContain('acme'),
    10_000,
  );
  await bridge.skills.setClaude(false);
  expect(switches()).toEqual({ claude: false, codex: true });
  expect(await folder.list()).not.toContain('home/.codex/skills/pelmor/extensions/acme.md');
  const own = async () => (await skills()).filter((path) => !path.includes('.agents'));
  expect(await own()).toEqual(
    ['pelmor-mcp', 'pelmor'].map((name) => join('home/.codex/skills', name, 'SKILL.md')),
  );
  // A reset removes the skills as well as the settings. `own` leaves out `.agents`, whose copies
  // belong to the user and stay.
  await bridge.userSettings.reset();
  expect(switches()).toEqual({ claude: false, codex: false });
  expect(await own()).toEqual([]);
});

// With a file where the `.claude` folder should be, no folder can be made below it. The setting is
// written only after the files, so it stays off.
test('a skill that cannot be written leaves its switch off', async () => {
  const { bridge, switches } = await start({ 'home/.claude': 'a file' });
  expect(await bridge.skills.setClaude(true)).toEqual({
    success: false,
    message: expect.stringContaining('.claude'),
  });
  expect(switches()?.claude).not.toBe(true);
});
