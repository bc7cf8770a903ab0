/*
 * Runs the selection of variables from YAML environment trees and `.env` files against files in
 * temporary projects. Two ways in are covered: a single file, as `--env` names it, and a whole
 * profile with its halves under `.pelmor`. Both merge the public and private halves before they
 * look for contradictions, but only the single file lets a nested environment be found by its bare
 * name. Expected values are texts, since scalars are stringified on the way while lists and nulls
 * drop out.
 */
import { expect, test } from 'vitest';
import { temporaryProject } from '../testing/temporaryProject';
import {
  listEnvironmentPaths,
  listEnvProfiles,
  loadEnvFile,
  parseDotEnvStrict,
  resolveProfileEnvironment,
} from './runnerEnvironment';

/**
 * `staging` stands both below `dev` and at the top, and the value of `host` tells which one was
 * picked.
 */
const yaml = `
dev:
  variables: { host: dev, port: 80, list: [1], none: null }
  children:
    staging: { variables: { host: nested } }
staging: { variables: { host: top } }
`;

const load = async (path: string, environment?: string) => (await loadEnvFile(path, environment)).variables;
const loadYamlEnvironment = async (text: string, environment?: string) =>
  load((await temporaryProject({ 'a.yaml': text })).path('a.yaml'), environment);

test('an environment of a file is found by its own name, with what it inherits', async () => {
  // The search goes depth first and enters `dev` before it reaches the top `staging`. The nested
  // one therefore wins, with `port` inherited from `dev` and `host` overridden.
  expect(await loadYamlEnvironment(yaml, 'staging')).toEqual({ host: 'nested', port: '80' });
  // No environment is named `/staging`, so the search by name fails. The slash is then cut off and
  // the path starts at the root.
  expect(await loadYamlEnvironment(yaml, '/staging')).toEqual({ host: 'top' });
  await expect(loadYamlEnvironment(yaml, 'dev.live')).rejects.toThrow(
    'Environment "dev.live" not found in this file. Available: dev, dev.staging, staging',
  );
  expect(await listEnvironmentPaths(yaml)).toEqual(['dev', 'dev.staging', 'staging']);
  // With no mapping at the top, the file is one flat set of variables and the name asked for is
  // ignored. `1.10` must not shrink to `1.1`.
  expect(await loadYamlEnvironment('host: a\nversion: 1.10\nnone:', 'dev')).toEqual({
    host: 'a',
    version: '1.10',
  });
  // A list at the top is no mapping, so it counts as an empty tree instead of an error.
  expect(await loadYamlEnvironment('- a', 'dev')).toEqual({});
  await expect(loadYamlEnvironment('a: "')).rejects.toThrow('at line 1');
});

test("without a name, environments serve together unless one's secrets could reach another's server", async () => {
  const { root, path, write } = await temporaryProject({
    '.pelmor/env-public.yaml': 'dev: { variables: { host: a, n: 1 } }\nprod: { variables: { n: 1 } }',
    '.pelmor/env-private.yaml': 'dev: { variables: { key: secret } }',
    '.env.dev': 'HOST=a\nKEY=secret',
    '.env.dev.eu': 'HOST=eu',
  });
  const [both, secrets] = ['public', 'private'].map((half) => path(`.pelmor/env-${half}.yaml`)) as [
    string,
    string,
  ];
  const all = { host: 'a', n: '1', key: 'secret' };
  // Both environments give `n` the same value, so merging them contradicts nothing.
  expect(await load(both)).toEqual(all);
  expect(await load(secrets)).toEqual({ key: 'secret' });
  expect((await resolveProfileEnvironment(root, 'default')).variables).toEqual(all);

  // `host` is now `a` in the public `dev` and `b` in the private `prod`. Neither half shows the
  // contradiction alone, so whichever file is named, the check has to run on the merged tree.
  await write(
    '.pelmor/env-private.yaml',
    'dev: { variables: { key: secret } }\nprod: { variables: { host: b } }',
  );
  const reason = 'Several environments give "host" different values: dev, prod. Choose one';
  for (const file of [both, secrets])
    await expect(load(file)).rejects.toThrow(`${reason} with --environment`);
  await expect(resolveProfileEnvironment(root, 'default')).rejects.toThrow(reason);
  expect(await load(both, 'prod')).toEqual({ host: 'b', n: '1' });

  // Empty halves leave no YAML environment, so the `.env` files take over. `.env.dev.eu` extends
  // `.env.dev`: `HOST` goes from `a` to `eu` and `KEY` is inherited. An extended file isn't
  // compared as an environment of its own, so its `HOST=a` is no contradiction.
  for (const half of ['public', 'private']) await write(`.pelmor/env-${half}.yaml`, '');
  expect((await resolveProfileEnvironment(root, 'default')).variables).toEqual({ HOST: 'eu', KEY: 'secret' });
  await write('.env.prod', 'HOST=b');
  await expect(resolveProfileEnvironment(root, 'default')).rejects.toThrow(
    '"HOST" different values: .env.dev.eu, .env.prod',
  );
});

test('the --env file is read by its extension, and a malformed line is named', async () => {
  const { path } = await temporaryProject({ 'a.YML': yaml, '.env.ci': 'A="x"\nB=say "y"' });
  expect(await load(path('a.YML'), 'dev')).toEqual({ host: 'dev', port: '80' });
  // Quotes go only where they enclose the whole value.
  expect(await load(path('.env.ci'), 'ignored')).toEqual({ A: 'x', B: 'say "y"' });
  await expect(loadEnvFile(path('missing'))).rejects.toThrow('ENOENT');
  expect(() => parseDotEnvStrict('# note\n\nword')).toThrow('Malformed line 3 in .env file: missing "="');
  expect(() => parseDotEnvStrict('=x')).toThrow('Malformed line 1 in .env file: empty key');
});

test("a profile's public file brings its private one, and a path tells children of one name apart", async () => {
  const halves = (variables: string) => `{ variables: { ${variables} }, children: { eu: {} } }`;
  const { path } = await temporaryProject({
    'env-public.yaml': `shop: ${halves('baseUrl: shop, token: default')}\nbank: ${halves('baseUrl: bank')}`,
    'env-private.yaml':
      'shop: { variables: { token: a } }\nbank: { children: { eu: { variables: { token: b } } } }',
    'env-ci-public.yaml': 'shop: { variables: { baseUrl: ci } }',
    'env-qa-public.yaml': 'shop: {}',
    'env-qa-private.yaml': 'shop: [',
  });
  const loadHalf = (name: string, environment: string) => loadEnvFile(path(name), environment);
  const privateNames = ['token'];
  // The first `eu` lies below `shop`. `token` counts as private because its merged value `a`
  // differs from the public `default`, although the name stands in both halves.
  expect(await loadHalf('env-public.yaml', 'eu')).toEqual({
    variables: { baseUrl: 'shop', token: 'a' },
    privateNames,
  });
  for (const path of ['bank/eu', 'bank.eu'])
    expect(await loadHalf('env-public.yaml', path)).toEqual({
      variables: { baseUrl: 'bank', token: 'b' },
      privateNames,
    });
  // This profile has no private file, which counts as an empty one.
  expect(await loadHalf('env-ci-public.yaml', 'shop')).toEqual({
    variables: { baseUrl: 'ci' },
    privateNames: [],
  });
  expect(await loadHalf('env-private.yaml', 'shop')).toEqual({ variables: { token: 'a' }, privateNames });
  await expect(loadHalf('env-public.yaml', 'bank/us')).rejects.toThrow('"bank/us" not found');
  // A private half that exists but can't be parsed must fail, even though the public one alone has
  // `shop`.
  await expect(loadHalf('env-qa-public.yaml', 'shop')).rejects.toThrow("env-qa-private.yaml can't be read");
});

test('profiles merge their halves or fall back to the .env files', async () => {
  const { root, path } = await temporaryProject({
    '.env': 'A=root',
    '.env.example': 'A=sample\nB=sample',
    '.pelmor/.env.local': 'A=local',
    '.pelmor/env-public.yaml': '',
    '.pelmor/env-ci-private.yaml': 'prod: { variables: { key: secret } }',
    '.pelmor/env-qa-public.yaml':
      'eu: { variables: { a: 1, b: 1 }, children: { west: { variables: { c: 3 } } } }',
    '.pelmor/env-qa-private.yaml': 'eu: { variables: { b: 2 } }',
  });
  // Only `default` lists the plain `.env`, as its YAML is empty. The sample file is listed
  // nowhere.
  expect(await listEnvProfiles(root)).toEqual([
    { name: 'default', source: 'legacy-dotenv', dotEnvFiles: [path('.env'), path('.pelmor/.env.local')] },
    {
      name: 'ci',
      source: 'yaml',
      privateFile: path('.pelmor/env-ci-private.yaml'),
      environments: ['prod'],
      dotEnvFiles: [path('.pelmor/.env.local')],
    },
    {
      name: 'qa',
      source: 'yaml',
      publicFile: path('.pelmor/env-qa-public.yaml'),
      privateFile: path('.pelmor/env-qa-private.yaml'),
      environments: ['eu', 'eu.west'],
      dotEnvFiles: [path('.pelmor/.env.local')],
    },
  ]);
  for (const file of ['.pelmor/.env.local', path('.pelmor/.env.local')])
    expect((await resolveProfileEnvironment(root, 'qa', file)).variables).toEqual({ A: 'local' });
  expect(await resolveProfileEnvironment(root, 'default')).toEqual({
    variables: { A: 'local' },
    privateNames: [],
  });
  // `b` is 1 in the public half and 2 in the private one, so it alone is masked; `c` adds to what
  // `eu` passes down.
  expect(await resolveProfileEnvironment(root, 'qa', 'eu.west')).toEqual({
    variables: { a: '1', b: '2', c: '3' },
    privateNames: ['b'],
  });
  // Unlike a single file, a profile wants the full dotted path.
  await expect(resolveProfileEnvironment(root, 'qa', 'west')).rejects.toThrow(
    'Environment "west" not found in profile "qa". Available: eu, eu.west, .pelmor/.env.local',
  );
  await expect(resolveProfileEnvironment(root, 'default', '.env.staging')).rejects.toThrow(
    'Environment ".env.staging" not found in profile "default". Available: .env, .pelmor/.env.local',
  );
  await expect(resolveProfileEnvironment(root, 'x')).rejects.toThrow(
    'Unknown profile "x". Available: default, ci, qa',
  );
});
