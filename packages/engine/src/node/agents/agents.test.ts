/*
 * Exercises the registration code on real files in temporary folders: the Codex TOML section, a
 * project's `.mcp.json` and the command that an entry names. The first tests register twice, read
 * the file back and remove twice, so that a repeated call is shown to change nothing more. Others
 * give files that can't be changed without harm, and expect a refusal. One config object and a few
 * pieces of TOML at the top serve as both input and expected output.
 */
import { chmod, symlink } from 'node:fs/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { withPelmorRules } from '../files/gitignore';
import { temporaryProject } from '../testing/temporaryProject';
import {
  isMcpJsonRegistered,
  mcpStdioServerConfig,
  registerCodexMcpServer,
  registerMcpJson,
  removeCodexMcpServer,
  unregisterMcpJson,
} from '.';

// The last test replaces PATH, which belongs to the whole process, so it is put back after each
// test.
afterEach(() => vi.unstubAllEnvs());

/**
 * The second argument holds a backslash, quotes and `$&`. The first two need escapes in TOML, and
 * `$&` would turn into the matched text if the section were put in as a replacement string.
 */
const config = { command: 'pelmor', args: ['mcp-stdio', 'C:\\a "$&"'] };
const section = '[mcp_servers.pelmor-mcp]\ncommand = "pelmor"\nargs = ["mcp-stdio", "C:\\\\a \\"$&\\""]\n';
const TOML = '.codex/config.toml';

/**
 * The header in a comment must not be taken for our section. The id is above 2^53, so a plain
 * number can't hold it exactly, and comparing settings before and after works only with big
 * integers.
 */
const top = '# Mine\nmodel = "a" # why\n# [mcp_servers.pelmor-mcp]\nid = 12345678901234567\n';
const next = '\n# Next\n  [mcp_servers.other]\n  command = "b"\n';
/**
 * The sub-table of our own server belongs to the user, so it is expected to outlive removal.
 */
const others = `${next}\n[mcp_servers.pelmor-mcp.env]\nA = "1"\n`;
/**
 * A comment, an inline table and an array over four lines: each has to move as a whole behind the
 * rewritten `command` and `args`.
 */
const added = '# slow\nenv = { A = "1" }\ntools = [\n  "a",\n]\n';
/**
 * The same section as a person may write it, with a quoted key, a comment behind the header and
 * `args` over several lines. Dropping only the line that begins with `args` would leave `"a",` and
 * `]` behind as broken TOML.
 */
const old = '[mcp_servers."pelmor-mcp"] # old\ncommand = "old"\nargs = [\n  "a",\n]\n';
const crlf = (text: string) => text.replaceAll('\n', '\r\n');

// Each row holds a name, the text before, the text once registered and the text once removed. In
// the row with added settings `url` vanishes on registration, since it is one of our own keys, and
// removal takes the additions along with the section.
test.each([
  ['an empty file', '', section, ''],
  ['other sections', top + others, `${top}${others}\n${section}`, top + others],
  ['an earlier section', `${top}\n${old}${others}`, `${top}\n${section}${others}`, top + others],
  [
    'settings that the user added',
    `${top}\n${old}${added}url = "b"\n${next}`,
    `${top}\n${section}${added}${next}`,
    top + next,
  ],
  [
    'Windows line ends',
    crlf(`${top}\n${old}${others}`),
    crlf(`${top}\n${section}${others}`),
    crlf(top + others),
  ],
])(
  'the Codex section is written twice over %s and removed, and all else stays',
  async (_, before, registered, removed) => {
    const home = await temporaryProject({ [TOML]: before });
    await registerCodexMcpServer(home.root, config);
    await registerCodexMcpServer(home.root, config);
    expect(await home.read(TOML)).toBe(registered);
    // The array is evaluated from left to right, so the first call finds the section and the
    // second finds none.
    expect([await removeCodexMcpServer(home.root), await removeCodexMcpServer(home.root)]).toEqual([
      true,
      false,
    ]);
    expect(await home.read(TOML)).toBe(removed);
  },
);

// In turn: a string without an end, a header that is only text inside a string, and our server as
// an inline table without a header. The last has no line to replace, and a section added at the
// end would define the server twice.
test.each([
  'key = "secret',
  'note = """\n[mcp_servers.pelmor-mcp]\nsecret\n[a]\n"""\n',
  '[mcp_servers]\npelmor-mcp = { command = "secret" }\n',
])('a config.toml that would be harmed is left alone: %j', async (text) => {
  const home = await temporaryProject({ [TOML]: text });
  // The lookahead fails if "secret" occurs anywhere in the message, so this also proves that the
  // error quotes nothing from the file.
  await expect(registerCodexMcpServer(home.root, config)).rejects.toThrow(
    /^(?!.*secret).*config\.toml.*wasn't changed/s,
  );
  await expect(removeCodexMcpServer(home.root)).rejects.toThrow("wasn't changed");
  expect(await home.read(TOML)).toBe(text);
});

test('.mcp.json keeps other servers, and is ignored before our own rules', async () => {
  const own = { note: 1, mcpServers: { other: { command: 'b' } } };
  const project = await temporaryProject({
    '.git/': '',
    '.gitignore': withPelmorRules('*.log'),
    '.mcp.json': JSON.stringify(own),
  });
  await registerMcpJson(project.root, config);
  const registered = JSON.parse(await project.read('.mcp.json'));
  // An outdated command with variables: the next registration must replace the first and keep the
  // second.
  registered.mcpServers['pelmor-mcp'] = { command: 'old', env: { A: '1' } };
  await project.write('.mcp.json', JSON.stringify(registered));
  await registerMcpJson(project.root, config);
  expect(JSON.parse(await project.read('.mcp.json')).mcpServers['pelmor-mcp']).toEqual({
    ...config,
    env: { A: '1' },
  });
  expect(await isMcpJsonRegistered(project.root)).toBe(true);
  // The pattern leaves room for just one entry between `*.log` and our rules, although
  // registration ran twice.
  expect(await project.read('.gitignore')).toMatch(
    /^\*\.log\n+# Pelmor MCP registration .*\n\.mcp\.json\n\n# Pelmor\n/,
  );
  expect([await unregisterMcpJson(project.root), await unregisterMcpJson(project.root)]).toEqual([
    true,
    false,
  ]);
  expect(JSON.parse(await project.read('.mcp.json'))).toEqual(own);
});

test('.mcp.json is not written through a link, nor over something else', async () => {
  const project = await temporaryProject({
    'a/': '',
    'b/.mcp.json': '{"mcpServers": []}',
    'other.json': '{}',
  });
  // The link's target is inside the temporary folder but outside `a`, which is the project here.
  await symlink('../other.json', project.path('a/.mcp.json'));
  await expect(registerMcpJson(project.path('a'), config)).rejects.toThrow('leads out of the project');
  await expect(registerMcpJson(project.path('b'), config)).rejects.toThrow("wasn't changed");
});

test('an entry names pelmor only where the PATH finds it', async () => {
  // The file has no execute permission yet, so being found in a PATH folder isn't enough, and the
  // launcher's path is used until `chmod`.
  const folder = await temporaryProject({ pelmor: '' });
  vi.stubEnv('PATH', folder.root);
  expect(mcpStdioServerConfig('/shop', '/app/pelmor')).toEqual({
    command: '/app/pelmor',
    args: ['mcp-stdio', '/shop'],
  });
  await chmod(folder.path('pelmor'), 0o755);
  expect(mcpStdioServerConfig('/shop', '/app/pelmor').command).toBe('pelmor');
});
