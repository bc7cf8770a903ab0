import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { type IncomingMessage, request as passOn, type ServerResponse } from 'node:http';
import { extname, join, sep } from 'node:path';
import { text } from 'node:stream/consumers';
import { WORKBENCH_ORIGIN } from '../wire';
import type { PageSource } from './PageServer';

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.mjs': 'text/javascript; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};

/**
 * Script in the page holds the bridge, so markup that slips in from a document or a response must run nothing. Plugins
 * are imported from `blob:`. The policy goes with pages only: a worker has none, and the OpenAPI lint needs `eval` in its.
 */
const contentSecurityPolicy = (scriptHashes: string[] = []): string =>
  [
    ["script-src 'self' blob:", ...scriptHashes].join(' '),
    "worker-src 'self' blob:",
    "img-src 'self' data: blob: https:",
    'frame-src blob:',
    'object-src blob:',
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ');

/** Live reload starts with a script in the page's own text. */
const inlineScriptHashes = (page: string): string[] =>
  [...page.matchAll(/<script[^>]*>([^<]+)<\/script>/g)].map(
    ([, script = '']) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`,
  );

async function fileFor(folder: string, url: string): Promise<string | null> {
  const { pathname } = new URL(url, WORKBENCH_ORIGIN);
  const path = join(folder, decodeURIComponent(pathname).replaceAll('\0', ''));
  // An encoded separator hides a ".." from the parsing of addresses.
  if (!path.startsWith(join(folder, sep))) return null;
  const found = await stat(path).catch(() => null);
  if (found?.isFile()) return path;
  // The page's own routes have no file: its address may be any.
  return extname(pathname) ? null : join(folder, 'index.html');
}

/** `head` gives what every page of the folder begins with. */
export function builtFolder(folder: string, head: () => string): PageSource {
  const serve = async (request: IncomingMessage, response: ServerResponse) => {
    const path = await fileFor(folder, request.url ?? '/').catch(() => null);
    if (!path || request.method !== 'GET') {
      response.writeHead(404).end();
      return;
    }
    const isHashed = /\/assets\/[^/]+-[\w-]{8}\.\w+$/.test(path);
    response.setHeader('Content-Type', TYPES[extname(path)] ?? 'application/octet-stream');
    response.setHeader('Cache-Control', isHashed ? 'max-age=31536000, immutable' : 'no-cache');
    if (path.endsWith('.html')) {
      const page = await readFile(path, 'utf8');
      response.setHeader('Content-Security-Policy', contentSecurityPolicy());
      response.end(page.replace('<head>', () => `<head>${head()}`));
      return;
    }
    createReadStream(path)
      .on('error', () => response.writeHead(404).end())
      .pipe(response);
  };
  return { serve: (request, response) => void serve(request, response).catch(() => response.destroy()) };
}

/** Passes everything on, the sockets of live reload too, so that the page keeps its one origin. */
export function developmentServer(address: string): PageSource {
  const { hostname, port, host } = new URL(address);
  const target = (request: IncomingMessage) => ({
    hostname,
    port,
    method: request.method,
    path: request.url,
    headers: { ...request.headers, host, ...(request.headers.origin && { origin: address }) },
  });
  return {
    serve(request, response) {
      const passed = passOn(target(request), async (answer) => {
        const isPage = answer.headers['content-type']?.startsWith('text/html');
        const page = isPage ? await text(answer).catch(() => '') : null;
        if (page !== null)
          response.setHeader('Content-Security-Policy', contentSecurityPolicy(inlineScriptHashes(page)));
        response.writeHead(answer.statusCode ?? 502, answer.headers);
        if (page === null) answer.pipe(response);
        else response.end(page);
      });
      passed.on('error', () => response.writeHead(502).end('The development server does not answer.'));
      request.pipe(passed);
    },
    upgrade(request, socket, head) {
      const passed = passOn(target(request));
      passed.on('upgrade', (answer, upstream, first) => {
        const lines = answer.rawHeaders.flatMap((name, index, all) =>
          index % 2 ? [] : [`${name}: ${all[index + 1]}`],
        );
        socket.write(`HTTP/1.1 101 Switching Protocols\r\n${lines.join('\r\n')}\r\n\r\n`);
        socket.write(first);
        upstream.write(head);
        socket.on('error', () => upstream.destroy()).pipe(upstream);
        upstream.on('error', () => socket.destroy()).pipe(socket);
      });
      passed.on('error', () => socket.destroy());
      passed.end();
    },
  };
}

/** Adds the scripts of a folder below `prefix`. While a file stays the same, the browser uses its compiled code. */
export function withScriptFolder(source: PageSource, prefix: string, folder: string): PageSource {
  const serve = async (name: string, request: IncomingMessage, response: ServerResponse) => {
    const path = join(folder, name);
    const { ino, size, mtimeMs } = await stat(path);
    const tag = `"${ino}-${size}-${mtimeMs}"`;
    const headers = { 'Content-Type': TYPES['.js'], 'Cache-Control': 'no-cache', ETag: tag };
    if (request.headers['if-none-match'] === tag) response.writeHead(304, headers).end();
    else {
      const script = await readFile(path);
      response.writeHead(200, headers).end(script);
    }
  };
  return {
    ...source,
    serve(request, response) {
      const name = request.url?.startsWith(prefix) ? request.url.slice(prefix.length) : '';
      if (/^[\w-]+\.js$/.test(name))
        serve(name, request, response).catch(() => response.writeHead(404).end());
      else source.serve(request, response);
    },
  };
}

export const DIALOG_PATH = '/shell/dialog';
const DIALOG_PAGE = `<!doctype html>
<html lang="en">
  <meta charset="utf-8">
  <meta name="color-scheme" content="light dark">
  <title>Pelmor</title>
  <script type="module" src="${DIALOG_PATH}.js"></script>
</html>`;

/** Adds the page that holds nothing but a question of the shell. */
export function withDialogPage(source: PageSource, script: string): PageSource {
  return {
    ...source,
    serve(request, response) {
      const [path] = (request.url ?? '').split('?');
      if (path === DIALOG_PATH) {
        response.setHeader('Content-Type', 'text/html; charset=utf-8');
        response.setHeader('Content-Security-Policy', contentSecurityPolicy());
        response.end(DIALOG_PAGE);
      } else if (path === `${DIALOG_PATH}.js`) {
        response.setHeader('Content-Type', 'text/javascript; charset=utf-8');
        createReadStream(script)
          .on('error', () => response.writeHead(404).end())
          .pipe(response);
      } else source.serve(request, response);
    },
  };
}
