import { relative } from 'node:path';
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { describeBrokenBlock, readBlocks, splitSections } from '@pelmor/document';
import { maskerOf } from '@pelmor/engine';
import { parseDotenv, readFileBytes } from '@pelmor/engine/node';
import { z } from 'zod';
import { collectPelmFiles } from '../document/collectPelmFiles';
import { followLinks } from '../document/followLinks';
import { getRequestPreview, requestUidOfSection } from '../document/getRequestPreview';
import { knownSecrets } from '../document/knownSecrets';
import { maskCredentialHeaders } from '../document/maskCredentialHeaders';
import { runPelmFile } from '../document/runPelmFile';
import { jsonTextResult } from './jsonTextResult';
import { capturedIn, type McpSession, readVariables, resolveInsideProject } from './McpSession';
import { noteSecrets, recordedFields, writeResult } from './writeResult';

const filePath = z.string().describe('Path to the .pelm file, relative to the project root (or absolute).');

export function registerDocumentTools(server: McpServer, session: McpSession): void {
  const { root, plugins } = session;

  server.registerTool(
    'list_pelm_files',
    {
      title: 'List .pelm files',
      description:
        'List every .pelm file in the current Pelmor project, as paths relative to the project root.',
    },
    () => jsonTextResult(collectPelmFiles(root).map((file) => relative(root, file))),
  );

  server.registerTool(
    'list_requests',
    {
      title: 'List requests in a .pelm file',
      description:
        'Parse a .pelm file and list its requests (one per section) — label, request uid, method, and URL — without executing anything.',
      inputSchema: { filePath },
    },
    // Only the plugins know which blocks are requests.
    (input) => plugins.use(async () => jsonTextResult(await listRequests(session, input.filePath))),
  );

  server.registerTool(
    'run_request',
    {
      title: 'Run a request',
      description:
        "Execute a request from a .pelm file — makes a real HTTP/GraphQL/etc. call using the project's plugins, the selected environment and the .env files of the document's folders, as the Pelmor app's Run button would with that environment. Omit sectionLabel to run every section in the file. Returns structured results (pass/fail, status, timing, headers, body).",
      inputSchema: {
        filePath,
        sectionLabel: z
          .string()
          .optional()
          .describe('Run only the section with this request-separator label. Omit to run the whole file.'),
        envFile: z
          .string()
          .optional()
          .describe(
            'Path to a KEY=VALUE .env file to merge on top of the selected environment, relative to the project root.',
          ),
        envVars: z
          .record(z.string())
          .optional()
          .describe('Individual env var overrides, applied on top of envFile.'),
      },
    },
    ({ sectionLabel, envFile, envVars, ...input }, { signal }) => {
      // Another one may be chosen before this request ends.
      const chosen = session.selected;
      return plugins.use(async (activePlugins) => {
        const selected = await chosen;
        const path = await resolveInsideProject(session, input.filePath);
        const envPath = envFile && (await resolveInsideProject(session, envFile));
        const envText = envPath ? String(await readFileBytes(envPath)) : '';
        const runtimeVars = capturedIn(session, selected, envPath);
        const { variables, privateNames } = await readVariables(session, selected, path);
        const env = { ...variables, ...parseDotenv(envText), ...envVars };
        const { results } = await runPelmFile(path, {
          env,
          privateNames,
          runtimeVars,
          sectionLabel,
          projectRoot: root,
          signal,
          closesOnAbort: true,
        });
        if (results.length === 0) throw new Error(`No requests found at: ${input.filePath}`);
        noteSecrets(session, runtimeVars, results);
        const masked = results.map((outcome) => ({
          ...outcome,
          result: maskCredentialHeaders(outcome.result),
        }));
        const { message } = maskerOf([], [...knownSecrets(), ...session.secrets]);
        const failures = session.failuresOfPlugins.splice(0).map(message);
        return jsonTextResult(
          { results: masked, activePlugins, ...(failures.length > 0 && { failuresOfPlugins: failures }) },
          failures.length > 0 || results.some(({ result }) => !result.success),
        );
      });
    },
  );

  server.registerTool(
    'write_result',
    {
      title: 'Write a result back into the .pelm file',
      description:
        "Record a request's execution result (as returned by run_request) into the .pelm file it came from, as a `response` block placed right after the matching request block. Replaces any previous response block for the same request. No file locking: if this file is open with unsaved edits in Pelmor, the next manual save there can overwrite this, or this can overwrite those edits — don't call it on a file that someone else may be editing.",
      inputSchema: {
        filePath,
        requestUid: z
          .string()
          .describe(
            'The uid of the request block this result belongs to (from list_requests or run_request).',
          ),
        result: recordedFields
          .passthrough()
          .describe(
            "The `result` object for this request from run_request's response (i.e. one entry of its `results[].result` array, not the whole run_request response).",
          ),
      },
    },
    async ({ requestUid, result, ...input }) => {
      await writeResult(session, await resolveInsideProject(session, input.filePath), requestUid, result);
      return jsonTextResult({ written: true, filePath: input.filePath, requestUid });
    },
  );
}

async function listRequests(session: McpSession, path: string) {
  const text = String(await readFileBytes(await resolveInsideProject(session, path)));
  return splitSections(await followLinks(readBlocks(text), session.root)).map(({ label, blocks }) => {
    const { url, method, headers, body } = getRequestPreview(blocks);
    const masked = maskCredentialHeaders({
      protocol: 'unknown',
      success: true,
      durationMs: 0,
      url,
      requestHeaders: headers,
      requestBody: body,
      error: describeBrokenBlock(blocks),
      secrets: [...session.secrets],
    });
    return {
      sectionLabel: label,
      requestUid: requestUidOfSection(blocks),
      url: masked.url,
      method,
      headers: masked.requestHeaders,
      body: masked.requestBody,
      error: masked.error,
    };
  });
}
