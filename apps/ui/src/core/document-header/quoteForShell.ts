import { fileName } from '../helpers/paths';

/** A path as one word of a shell's command line, whatever stands in it. */
export function quoteForShell(path: string, shellPath: string): string {
  const shell = fileName(shellPath)
    .toLowerCase()
    .replace(/\.exe$/, '');
  if (shell === 'cmd') return `"${path}"`;
  if (shell === 'pwsh' || shell === 'powershell') return `'${path.replaceAll("'", "''")}'`;
  return `'${path.replaceAll("'", "'\\''")}'`;
}
