import { bridge } from '../bridge';
import { showProject } from '../panels/showProject';

const IP_ADDRESS = /^\d+(\.\d+){3}(:\d+)?$/;
const HOST = /^[a-z\d-]+(\.[a-z\d-]+)+$/i;
const EXPORT_SUFFIX = /[._-](postman_collection|postman_environment|insomnia|bruno|openapi|swagger)$/i;

/** A folder's name from a host or a file's name. */
export function projectNameFromSource(text: string): string {
  const isHost = HOST.test(text) && !/\.(json|ya?ml|har)$/i.test(text);
  const hostOrFile = isHost ? (text.split('.').at(-2) ?? '') : text.replace(/\.[^.]*$/, '');
  const stem = IP_ADDRESS.test(text) ? text : hostOrFile;
  const name = stem
    .replace(EXPORT_SUFFIX, '')
    .toLowerCase()
    .replace(/[^a-z\d._-]+/g, '-')
    .replace(/^-+|-+$/g, '');
  return /[a-z\d]/.test(name) ? name : 'imported-api';
}

/** Creates a project for an import, makes it the window's, and gives its folder. */
export async function ensureProject(name: string): Promise<string> {
  const folder = await bridge.files.createProjectDirectory(name);
  if (!folder) throw new Error("Couldn't create a project for the import.");
  await showProject(folder);
  return folder;
}
