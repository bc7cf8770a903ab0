import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startAgentSession } from './agentSession';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';
import { request } from './requestDocuments';

test('one click registers the project, and the window shows what an agent records, or asks', async () => {
  const application = await Application.start({
    files: { 'a.pelm': `Notes\n\n${request('GET', 'http://127.0.0.1:9/')}` },
  });
  onTestFinished(() => application.close());
  const { page, home } = application;
  const project = application.project ?? '';
  await page.getByText('Initialize MCP').click();
  await page.getByText('MCP ready').waitFor();
  expect(await readFile(join(home, '.codex/config.toml'), 'utf8')).toContain(project);
  expect(existsSync(join(home, '.claude/skills/pelmor/extensions/pelmor-rest-api.md'))).toBe(true);

  const document = await DocumentDriver.open(application, 'a.pelm');
  const { ask } = await startAgentSession(project, { HOME: home });
  const [{ requestUid }] = await ask('list_requests', { filePath: 'a.pelm' });
  const record = (status: number) =>
    ask('write_result', { filePath: 'a.pelm', requestUid, result: { success: true, durationMs: 1, status } });
  await record(201);
  await document.text.getByText('Response recorded').waitFor();
  await document.text.getByText('Notes').click();
  await document.type('draft');
  await record(202);
  await page.getByRole('button', { name: 'Keep My Changes' }).click();
  await document.text.getByText('draft').waitFor();

  await page.getByText('MCP ready').click();
  await application.answer('Disable');
  await page.getByText('Initialize MCP').waitFor();
  expect(JSON.parse(await readFile(join(project, '.mcp.json'), 'utf8'))).toEqual({ mcpServers: {} });
});
