import { expect, test } from 'vitest';
import { type Mapping, parseEnvYaml, stringifyEnvYaml } from './envYaml';

const FILE = `# Of the shop

# The first
dev:
  variables:
    # Ask Bob
    token: "a" # until May

    # Both
    host: "b" # beside
    # port: 1
# The second
qa:
  displayName: "QA"
`;
const order = (mapping: Mapping, ...names: [from: string, to: string][]) => {
  const entries = names.map(([from, to]): [string, unknown] => [to, mapping.get(from)]);
  mapping.clear();
  for (const [name, value] of entries) mapping.set(name, value);
};

test.each<[string, (variables: Mapping, tree: Mapping) => unknown, [string, string][]]>([
  ['a new value', (variables) => variables.set('token', 'c'), [['"a"', '"c"']]],
  ['a new variable', (variables) => variables.set('new', 'c'), [['    # port', '    new: "c"\n    # port']]],
  ['a new name', (variables) => order(variables, ['token', 'key'], ['host', 'host']), [['token', 'key']]],
  [
    'a removed variable',
    (variables) => variables.delete('host'),
    [['\n    # Both\n    host: "b" # beside\n', '    # Both\n']],
  ],
  [
    'another order',
    (variables) => order(variables, ['host', 'host'], ['token', 'token']),
    [
      ['    # Ask Bob\n    token: "a" # until May\n\n', ''],
      ['# beside\n', '# beside\n    # Ask Bob\n    token: "a" # until May\n'],
    ],
  ],
  [
    'environments in another order',
    (_variables, tree) => order(tree, ['qa', 'qa'], ['dev', 'dev']),
    [
      ['# The second\nqa:\n  displayName: "QA"\n', ''],
      ['# The first', '# The second\nqa:\n  displayName: "QA"\n# The first'],
    ],
  ],
])('a file keeps its comments with %s', async (_name, change, replacements) => {
  const tree = (await parseEnvYaml(FILE)) as Mapping;
  change((tree.get('dev') as Mapping).get('variables') as Mapping, tree);
  const expected = replacements.reduce((text, [from, to]) => text.replace(from, to), FILE);
  expect(await stringifyEnvYaml(tree, FILE)).toBe(expected);
});
