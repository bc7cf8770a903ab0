import { cp, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type CreatedProject, productLinks } from '@pelmor/contract';
import { writeFileAtomic } from '@pelmor/engine/node';
import { createUniqueFolder } from '../disk/uniqueNames';
import { reasonOf } from '../log/reasonOf';
import { shell } from '../shell';
import { ensureProjectMarker } from './projectMarker';

/** Stands in the shipped files for the echo server of the build. */
const ECHO_STAND_IN = 'https://echo.pelmor.example';

async function createProjectFolder(parent: string, name: string): Promise<string> {
  try {
    return (await createUniqueFolder(parent, name)).path;
  } catch (failure) {
    throw new Error(`No project could be created in ${parent}. ${reasonOf(failure)}`, { cause: failure });
  }
}

async function fillInEchoServer(project: string): Promise<void> {
  for (const name of await readdir(project, { recursive: true })) {
    if (!/\.(pelm|yaml)$/.test(name)) continue;
    const path = join(project, name);
    const text = await readFile(path, 'utf8');
    if (text.includes(ECHO_STAND_IN))
      await writeFileAtomic(path, text.split(ECHO_STAND_IN).join(productLinks.echo));
  }
}

async function createFrom(
  shipped: string,
  parent: string,
  name: string,
  welcome: string,
): Promise<CreatedProject> {
  const projectPath = await createProjectFolder(parent, name);
  await cp(join(shell.app.paths.resources, shipped), projectPath, { recursive: true, dereference: true });
  await fillInEchoServer(projectPath);
  await ensureProjectMarker(projectPath);
  return { projectPath, welcomeFile: join(projectPath, welcome) };
}

export const createSampleProject = (parent: string, name = 'sample'): Promise<CreatedProject> =>
  createFrom('sample-project', parent, name, 'hello.pelm');

export const createPlaygroundProject = (parent: string): Promise<CreatedProject> =>
  createFrom('playground-project', parent, 'playground', '1-first-request.pelm');

export async function createEmptyProject(parent: string, name: string): Promise<CreatedProject> {
  const projectPath = await createProjectFolder(parent, name);
  await ensureProjectMarker(projectPath);
  return { projectPath, welcomeFile: null };
}
