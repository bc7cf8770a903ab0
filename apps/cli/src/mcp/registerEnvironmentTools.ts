import { join } from 'node:path';
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { listEnvProfiles, profileFilesOutside } from '@pelmor/engine/node';
import { z } from 'zod';
import { jsonTextResult } from './jsonTextResult';
import { type McpSession, readVariables } from './McpSession';

export function registerEnvironmentTools(server: McpServer, session: McpSession): void {
  server.registerTool(
    'list_environments',
    {
      title: 'List env profiles and environments',
      description:
        'List every env profile in this project (.pelmor/env-{profile}-public.yaml + -private.yaml, or the "default" profile\'s env-public.yaml/env-private.yaml), and for each one, the environments defined in its YAML (as dotted paths reflecting any nested child environments, e.g. "staging", "staging.eu") and .env.* files, which are environments too (.env itself applies to every request). Call this before select_environment to see what\'s available.',
    },
    async () => jsonTextResult(await listEnvProfiles(session.root)),
  );

  server.registerTool(
    'select_environment',
    {
      title: 'Select an env profile/environment',
      description:
        "Resolve a profile (and optional named environment within it, from list_environments' output) and make its variables the default for every run_request call for the rest of this session — an explicit envFile/envVars on a given run_request call still overrides it for that call only, and so does a .env file in the folder of a document below the project's. Values captured from responses (`{{process.name}}`) stay with the selection and envFile that they were captured with. Does not return the actual variable VALUES (env-*-private.yaml can hold real secrets) — only their keys, to confirm what got selected, and the files outside the project that they come from.",
      inputSchema: {
        profile: z
          .string()
          .describe('A profile name from list_environments\' output (e.g. "default", "staging").'),
        environment: z
          .string()
          .optional()
          .describe(
            'A dotted environment path from that profile\'s "environments" list (e.g. "staging.eu"), or one of its "dotEnvFiles" (e.g. ".env.staging"). Omit if the profile has none, or to use its whole flattened tree, which is refused when environments in it give one variable different values.',
          ),
      },
    },
    async ({ profile, environment }) => {
      const choice = { profile, environment };
      const before = session.selected;
      const reading = readVariables(session, choice, join(session.root, 'any.pelm'));
      const selected = reading.then(() => choice);
      session.selected = selected;
      selected.catch(() => {
        if (session.selected === selected) session.selected = before;
      });
      const { variables } = await reading;
      const variableKeys = Object.keys(variables);
      const outsideFiles = await profileFilesOutside(session.root, profile);
      return jsonTextResult({
        profile,
        environment,
        variableKeys,
        variableCount: variableKeys.length,
        ...(outsideFiles.length > 0 && { outsideFiles }),
      });
    },
  );
}
