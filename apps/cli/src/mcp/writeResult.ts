import { writeResultToFile } from '@pelmor/document';
import { isSecretName, mapTexts, maskerOf } from '@pelmor/engine';
import { queueForFile, readForChange, refuseLinkOut, writeFileAtomic } from '@pelmor/engine/node';
import { z } from 'zod';
import { knownSecrets } from '../document/knownSecrets';
import { maskCredentialHeaders, sentCredentials } from '../document/maskCredentialHeaders';
import type { SectionOutcome } from '../document/runPelmFile';
import type { McpSession } from './McpSession';

/** The agent writes the result out again by itself, and may get it wrong. */
export const recordedFields = z.object({
  success: z.boolean(),
  status: z.number().optional(),
  statusText: z.string().optional(),
  durationMs: z.number(),
  size: z.number().optional(),
  credentialNames: z.array(z.string()).optional(),
  requestHeaders: z.record(z.string()).optional(),
  requestBody: z.string().optional(),
  responseHeaders: z.record(z.string()).optional(),
  body: z.string().optional(),
  error: z.string().optional(),
});

export function noteSecrets(
  { secrets }: McpSession,
  runtimeVars: Record<string, unknown>,
  results: SectionOutcome[],
): void {
  const sent = results.flatMap(({ result }) => [...(result.secrets ?? []), ...sentCredentials(result)]);
  const captured = Object.entries(runtimeVars).flatMap(([name, value]) =>
    isSecretName(name) && typeof value === 'string' ? [value] : [],
  );
  for (const secret of [...sent, ...captured]) secrets.add(secret);
}

/** The agent got the response as it came. A document is shared, so its record loses the credentials in there too. */
export function writeResult(
  { root, secrets }: McpSession,
  path: string,
  requestUid: string,
  given: z.infer<typeof recordedFields>,
): Promise<void> {
  const result = { ...recordedFields.parse(given), protocol: 'unknown', url: '' };
  const { text: hide, message } = maskerOf([], [...secrets, ...knownSecrets()]);
  const read = async () => (await readForChange(path)) ?? '';
  return queueForFile(path, async () => {
    const before = await read();
    const beforeReplace = async () => {
      if ((await read()) !== before)
        throw new Error(`${path} was changed meanwhile, so nothing was recorded.`);
    };
    await refuseLinkOut(root, path);
    await writeResultToFile(path, requestUid, result, {
      readFile: async () => before,
      writeFile: (_, text) => writeFileAtomic(path, text, { beforeReplace }),
      maskCredentialHeaders: ({ body, ...rest }) => ({
        ...mapTexts(maskCredentialHeaders(rest), hide),
        body: body && message(body),
      }),
    });
  });
}
