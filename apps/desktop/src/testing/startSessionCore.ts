import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { sessionEvents } from '@pelmor/contract';
import { expect, onTestFinished } from 'vitest';
import { startTestCore } from './startTestCore';

type Heard = { event: string } & Record<string, unknown>;

/** A core for one test, with a project that has the variable `token`, and the events of its sessions. */
export async function startSessionCore() {
  const core = await startTestCore();
  onTestFinished(() => core.close());
  const project = join(core.folder, 'project');
  await mkdir(project);
  await writeFile(join(project, '.env'), 'token=secret\n');
  await writeFile(join(project, 'a.pelm'), '');
  const { windowManager } = await import('../windows/windowManager');
  await windowManager.setActiveDirectory(windowManager.getActiveWindowId(), project);

  const { request } = core.bridge;
  const events: Heard[] = [];
  for (const event of Object.keys(sessionEvents) as (keyof typeof sessionEvents)[])
    request.listenSecure(event, (_event, payload) => events.push({ event, ...payload }));
  /** Waits for an event, and takes it out of `events` together with all before it. */
  const until = async (event: string): Promise<Heard[]> => {
    await expect.poll(() => events.map((heard) => heard.event), { timeout: 10_000 }).toContain(event);
    return events.splice(0, events.findIndex((heard) => heard.event === event) + 1);
  };
  const metadata = { requestFilePath: join(project, 'a.pelm') };
  return { core, project, request, events, until, metadata };
}
