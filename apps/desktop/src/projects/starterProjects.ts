import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import type { CreatedProject } from '@pelmor/contract';
import { createUniqueFolder } from '../disk/uniqueNames';
import { shell } from '../shell';
import { ensureProjectMarker } from './projectMarker';

async function createFrom(
  shipped: string,
  parent: string,
  name: string,
  welcome: string,
): Promise<CreatedProject> {
  const { path: projectPath } = await createUniqueFolder(parent, name);
  await cp(join(shell.app.paths.resources, shipped), projectPath, { recursive: true, dereference: true });
  await ensureProjectMarker(projectPath);
  return { projectPath, welcomeFile: join(projectPath, welcome) };
}

export const createSampleProject = (parent: string, name = 'sample'): Promise<CreatedProject> =>
  createFrom('sample-project', parent, name, 'hello.pelm');

export const createPlaygroundProject = (parent: string): Promise<CreatedProject> =>
  createFrom('playground-project', parent, 'playground', '1-first-request.pelm');

export async function createEmptyProject(parent: string, name: string): Promise<CreatedProject> {
  const { path: projectPath } = await createUniqueFolder(parent, name);
  await ensureProjectMarker(projectPath);
  return { projectPath, welcomeFile: null };
}
