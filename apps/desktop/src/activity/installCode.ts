/*
 * Derives a stable code for this machine from the id that its system keeps. The id is read by
 * platform, trimmed, lowercased, salted and hashed, and 32 characters of the digest remain. The
 * promise is kept at module level, so the id is read once per process.
 */
import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { digestOf } from '@pelmor/engine/node';

const SALT = 'pandor-brumolt-v1';

/**
 * Never rejects: a missing program, an error exit or the 5 second timeout gives an empty string.
 */
const outputOf = (program: string, values: string[]) =>
  new Promise<string>((resolve) => {
    execFile(program, values, { timeout: 5000, windowsHide: true }, (failure, output) =>
      resolve(failure ? '' : output),
    );
  });

/** Empty when the system doesn't tell. */
async function readMachineId(): Promise<string> {
  if (process.platform === 'darwin') {
    const output = await outputOf('/usr/sbin/ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice']);
    return /"IOPlatformUUID"\s*=\s*"([^"]+)"/.exec(output)?.[1] ?? '';
  }
  if (process.platform === 'win32') {
    const output = await outputOf('reg', [
      'query',
      'HKLM\\SOFTWARE\\Microsoft\\Cryptography',
      '/v',
      'MachineGuid',
    ]);
    return /MachineGuid\s+REG_SZ\s+(\S+)/.exec(output)?.[1] ?? '';
  }
  for (const path of ['/etc/machine-id', '/var/lib/dbus/machine-id']) {
    const id = (await readFile(path, 'utf8').catch(() => '')).trim();
    if (id) return id;
  }
  return '';
}

export async function installCodeOf(machineId: string): Promise<string> {
  const id = machineId.trim().toLowerCase();
  // An empty id stays empty, so machines without one don't share the hash of the bare salt.
  return id && (await digestOf(`${SALT}:${id}`)).slice(0, 32);
}

let installCode: Promise<string> | undefined;

/** A pseudonym of this machine, or empty. Don't ask for it while the setting `activity.install_code` is false. */
export function getInstallCode(): Promise<string> {
  installCode ??= readMachineId().then(installCodeOf, () => '');
  return installCode;
}
