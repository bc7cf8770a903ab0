import { withSlashes } from '../helpers/paths';

interface BreadcrumbPath {
  projectName: string;
  /** From the project's folder to the file; the file comes last. */
  segments: string[];
  root: string;
}

const normalize = (path: string): string => withSlashes(path).replace(/\/+$/, '');
const partsOf = (path: string): string[] => path.split('/').filter(Boolean);

/** Where a document lies in its project; null for one outside. */
export function breadcrumbPath(
  project: string | null | undefined,
  source: string | null | undefined,
): BreadcrumbPath | null {
  if (!project || !source) return null;
  const root = normalize(project);
  const file = normalize(source);
  if (!file.startsWith(`${root}/`)) return null;
  return { root, projectName: partsOf(root).at(-1) ?? root, segments: partsOf(file.slice(root.length)) };
}
