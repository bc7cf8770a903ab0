/** SHA-256 in hexadecimal. `node:crypto` is loaded late, since it slows the start of the command line. */
export async function digestOf(content: Uint8Array | string): Promise<string> {
  const { createHash } = await import('node:crypto');
  return createHash('sha256').update(content).digest('hex');
}
