const KIB = 1024;
const MIB = KIB * KIB;

export function formatBytes(count: number): string {
  if (count < KIB) return `${count} B`;
  return count < MIB ? `${(count / KIB).toFixed(2)} KB` : `${(count / MIB).toFixed(2)} MB`;
}
