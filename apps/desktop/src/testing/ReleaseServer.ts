/*
 * Plays a plugin registry and its release host for tests, on a free local port with a self-signed
 * certificate. start() waits until the server listens, since the addresses handed out need its
 * port. A request is looked up by path in `answers`, which publish() fills with a version's files,
 * redirects and release record, and it is noted in `requests` whether or not an answer exists.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import type { IncomingHttpHeaders, ServerResponse } from 'node:http';
import { createServer, type Server } from 'node:https';
import type { AddressInfo } from 'node:net';
import type { RegistryEntry } from '@pelmor/contract';
import { selfSignedCertificate } from '@pelmor/engine/node/testing/selfSignedCertificate';

type Answer = string | ((response: ServerResponse) => void);

/** A plugin registry and the host of the plugins' repositories, over HTTPS on this machine. */
export class ReleaseServer {
  readonly registry = new Map<string, RegistryEntry>();
  /** By path; what isn't here is answered with 404. */
  readonly answers = new Map<string, Answer>([
    ['/registry', (response) => response.end(JSON.stringify([...this.registry.values()]))],
  ]);
  readonly requests: { path: string; headers: IncomingHttpHeaders }[] = [];

  private constructor(
    private readonly server: Server,
    readonly certificate: string,
  ) {
    server.on('request', ({ url: path = '', headers }, response) => {
      this.requests.push({ path, headers });
      // The path includes a query string, so /registry?x=1 finds nothing and gets 404.
      const answer = this.answers.get(path);
      // A function has to end the response itself; a text goes out with status 200.
      if (typeof answer === 'function') answer(response);
      else response.writeHead(answer === undefined ? 404 : 200).end(answer);
    });
  }

  static async start(): Promise<ReleaseServer> {
    const identity = await selfSignedCertificate();
    const server = createServer(identity).listen(0, '127.0.0.1');
    await once(server, 'listening');
    return new ReleaseServer(server, identity.cert);
  }

  get address(): string {
    return `https://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  /** Of an application that asks this server, and no other. */
  get environment(): Record<string, string> {
    // Node refuses a self-signed certificate unless told otherwise, hence the first setting, which
    // holds for the whole process that gets it.
    return {
      NODE_TLS_REJECT_UNAUTHORIZED: '0',
      PELMOR_REGISTRY_URL: `${this.address}/registry`,
      PELMOR_RELEASE_SERVER: this.address,
      PELMOR_DOWNLOADS_URL: this.address,
      PELMOR_RAW_FILES_URL: `${this.address}/raw`,
    };
  }

  /** Lists a version and releases it from the repository `acme/<id>`. Its files lie at `/files/<id>/<version>/`. */
  publish(
    listed: Partial<RegistryEntry> & { id: string; version: string },
    files: Record<string, string>,
  ): void {
    const { id, version } = listed;
    const entry = { type: 'community' as const, name: id, repo: `acme/${id}`, ...listed };
    this.registry.set(id, entry);
    const assets = Object.entries({ 'manifest.json': JSON.stringify(entry), ...files }).map(
      ([name, text]) => {
        const path = `/files/${id}/${version}/${name}`;
        this.answers.set(path, text);
        // After 1.0.0 and then 1.1.0 are published with the same file name, this path leads to the
        // 1.1.0 file, while the one under 1.0.0 still answers.
        this.answers.set(`/acme/${id}/releases/latest/download/${name}`, (response) =>
          response.writeHead(302, { Location: path }).end(),
        );
        // The text is both hashed and sent as UTF-8, so the digest fits the bytes that a client
        // receives.
        const digest = `sha256:${createHash('sha256').update(text).digest('hex')}`;
        return { name, digest, browser_download_url: this.address + path };
      },
    );
    this.answers.set(`/repos/acme/${id}/releases/tags/v${version}`, JSON.stringify({ assets }));
  }

  close(): void {
    // close() by itself waits for connections that are still in use.
    this.server.closeAllConnections();
    this.server.close();
  }
}
