import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** A certificate for one name or address that nobody trusts, with its key. */
export async function selfSignedCertificate(name = 'IP:127.0.0.1'): Promise<{ key: string; cert: string }> {
  const subject = ['-subj', '/CN=localhost', '-addext', `subjectAltName=${name}`];
  const { stdout } = await promisify(execFile)('openssl', [
    ...['req', '-x509', '-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1'],
    ...['-nodes', '-days', '2', '-keyout', '-', '-out', '-', ...subject],
  ]);
  const [key = '', cert = ''] = stdout.match(/-----BEGIN.*?-----END.*?-----\n/gs) ?? [];
  return { key, cert };
}
