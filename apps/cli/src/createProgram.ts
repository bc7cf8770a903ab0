import { statSync } from 'node:fs';
import { resolve } from 'node:path';
import { packagedVersion } from '@pelmor/contract/buildSettings';
import { Command } from 'commander';
import manifest from '../../../package.json';
import type { AgentOptions } from './agent/agentCommand';
import { type RunOptions, runCommand } from './run/runCommand';

const runExamples = `
Examples:
    pelmor run auth.pelm
    pelmor run ./requests/
    pelmor run ./ --env .env.staging --bail
    pelmor run ./ --env .pelmor/env-public.yaml --environment staging
    pelmor run ./ --show-req --show-res`;

const agentExamples = `
Examples:
    pelmor agent                  # register this directory, both hosts
    pelmor agent ./api --claude   # Claude Code only
    pelmor agent --remove         # undo registration`;

export function createProgram(): Command {
  const program = new Command('pelmor')
    .description('Runs the requests of .pelm documents from the command line.')
    .version(packagedVersion ?? manifest.version)
    .exitOverride();

  program
    .command('run')
    .description('Run .pelm files headlessly — accepts files, directories (recursive), or a mix.')
    .argument('<paths...>')
    .option('-e, --env <path>', 'Path to a .env or .yaml file for variable substitution')
    .option(
      '--environment <name>',
      'Scope --env to one named environment in a multi-environment YAML file (e.g. "dev") instead of merging every environment in it together, which is refused when they give one variable different values',
    )
    .option('--show-req', 'Print sent request headers and body for each request')
    .option('--show-res', 'Print response headers and body for each request')
    .option('--bail', 'Stop immediately on the first failure and exit 1')
    .option('--json', 'Output results as JSON (suppresses normal output)')
    .option('--no-scripts', 'Leave out the scripts of the documents')
    .addHelpText('after', runExamples)
    .action(async (paths: string[], options: RunOptions) => {
      process.exitCode = await runCommand(paths, options);
    });

  const plugin = program.command('plugin').description('Install or enable the plugins that documents need.');
  plugin
    .command('install')
    .description('Get the part of a plugin that runs here, e.g. pelmor plugin install pelmor-rest-api@1.2.0')
    .argument('<plugin>')
    .action(async (name: string) => {
      const { installPlugin } = await import('./plugins/installPlugin');
      const [id = '', version] = name.split('@');
      await installPlugin(id, version);
      console.log(`  ✓  Installed ${name}`);
    });
  plugin
    .command('enable')
    .description('Switch a plugin on again')
    .argument('<plugin>')
    .action(async (id: string) => {
      const { enablePlugin } = await import('./plugins/installPlugin');
      await enablePlugin(id);
      console.log(`  ✓  Enabled ${id}`);
    });

  program
    .command('agent')
    .description(
      'Register this project with an agent editor (Claude Code / Codex) — writes .mcp.json (and the Codex config.toml equivalent) pointing at this same `pelmor` command, so the host sees its tools (list_pelm_files, list_requests, run_request, write_result, list_environments, select_environment, list_plugins, install_plugin, update_plugin).',
    )
    .argument('[path]')
    .option('--claude', 'Claude Code only')
    .option('--codex', 'Codex only')
    .option('--remove', 'Remove the registration instead of adding it')
    .addHelpText('after', agentExamples)
    .action(async (path: string | undefined, options: AgentOptions) => {
      const { agentCommand } = await import('./agent/agentCommand');
      await agentCommand(requireFolder(path), options);
    });

  program
    .command('mcp-stdio', { hidden: true })
    .argument('[path]')
    .action(async (path: string | undefined) => {
      const root = requireFolder(path ?? process.env.PELMOR_PROJECT_ROOT);
      const { serveProject } = await import('./mcp/serveProject');
      await serveProject(root);
    });

  return program;
}

function requireFolder(path = '.'): string {
  const folder = resolve(path);
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory())
    throw new Error(`There is no folder at: ${folder}`);
  return folder;
}
