export async function mimeTypeForPath(path: string): Promise<string> {
  const { lookup } = await import('mime-types');
  return lookup(path) || 'application/octet-stream';
}
