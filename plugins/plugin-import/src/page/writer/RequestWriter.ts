import {
  type BlockNode,
  cookieFields,
  formFields,
  isSecretName,
  queryFields,
  splitAtFirst,
  textBodyBlock,
  withoutJsonComments,
} from '@pelmor/sdk';
import type { Auth, Body, Row, SourceRequest } from '../Collection';
import { decoded } from '../readers/values';
import { block, line, tableBlock } from './nodes';
import { seemsSecret } from './seemsSecret';
import type { Scope, Variables } from './Variables';

const FORM = 'application/x-www-form-urlencoded';
const secretFields = /^(password|token|value|\w+_secret|access_token|\w+_key)$/;

/** A header against forged requests repeats the value of a cookie. */
const isSecretHeader = (name: string) => isSecretName(name) || /[cx]srf/i.test(name);

/** The server that an address names itself, also as `{{region}}.shop.test:{{port}}`. */
function namedServer(address: string): string {
  const [authority = ''] = address.replace(/^([^/?#]*:)?\/\//, '').split(/[/?#]/);
  const server = authority
    .slice(authority.lastIndexOf('@') + 1)
    // The path may be a variable, with its slash.
    .replace(/(?<=\w)\{\{[^{}]*\}\}$/, '');
  const host = server.replace(/:[^:]*$/, '');
  return !host.includes('{{') || /[\w-]\.[\w-]+$/.test(host) ? server.toLowerCase() : '';
}

const isNamed = (name: string) => (row: Row) => !row.isOff && row.key.toLowerCase() === name;
const toRows = (fields: [string, string][]): Row[] => fields.map(([key, value]) => ({ key, value }));

/** Of two headers with one name only the last would be sent. */
function joinRepeated(headers: Row[]): Row[] {
  const joined: Row[] = [];
  for (const header of headers) {
    const row = { ...header, key: header.key.trim(), value: header.value.trim() };
    const name = row.key.toLowerCase();
    const first = !row.isOff && joined.find(isNamed(name));
    if (first) first.value += (name === 'cookie' ? '; ' : ', ') + row.value;
    else joined.push(row);
  }
  return joined;
}

/** Makes the blocks of one request, which has been given what it inherits. */
export class RequestWriter {
  /** The paths of attached files. */
  readonly files: string[] = [];
  private headers: Row[];
  private readonly scope: Scope;

  constructor(
    private readonly request: SourceRequest,
    private readonly variables: Variables,
    scope: Scope,
  ) {
    this.scope = { ...scope, server: namedServer(request.url) };
    this.headers = joinRepeated(this.translateRows(request.headers));
  }

  private translate(text: string): string {
    return this.variables.translate(text, this.scope);
  }

  private translateRows(rows: Row[] = []): Row[] {
    if (rows.some(({ key, value }) => !key && value)) this.scope.note('A row without a name was left out.');
    return rows
      .filter(({ key }) => key)
      .map((row) => ({ ...row, key: this.translate(row.key), value: this.translate(row.value) }));
  }

  private table(
    type: string,
    rows: Row[],
    isSecret: (key: string) => boolean = isSecretName,
    attrs = {},
  ): BlockNode[] {
    const { variables } = this;
    const cells = rows.map((row) => {
      if (row.isFile) return { ...row, value: this.attach(row.value) };
      const scope = { ...this.scope, origin: row.origin ?? this.scope.origin };
      const value = row.isSecret || isSecret(row.key) ? variables.hide(row.key, row.value, scope) : row.value;
      return {
        ...row,
        key: variables.fitCell('name', row.key, scope),
        value: variables.fitCell(row.key, value, scope),
      };
    });
    return cells.length > 0 ? [tableBlock(type, cells, attrs)] : [];
  }

  private attach(path: string): string {
    if (path) this.files.push(path);
    else this.scope.note('No file is chosen for its body.');
    return path;
  }

  write(): BlockNode[] {
    const { request } = this;
    const { url, query } = this.address();
    const body = this.body(request.body);
    const cookies = [...this.takeCookieHeader(), ...this.translateRows(request.cookies)];
    for (const { key, value } of request.pathValues ?? [])
      if (!value) this.scope.note(`The path parameter ${key} has no value.`);
    const options = request.followsRedirects === false ? toRows([['follow_redirects', 'false']]) : [];
    return [
      ...this.requestBlock(url),
      ...this.table('path-table', this.translateRows(request.pathValues), () => false),
      ...this.table('query-table', [...query, ...this.translateRows(request.query)]),
      ...this.table('headers-table', this.headers, isSecretHeader),
      ...this.table('cookies-table', cookies, () => true),
      ...this.auth(request.auth),
      ...body,
      ...this.table('options-table', options),
      ...this.table('assertions-table', this.translateRows(request.assertions), () => false),
    ];
  }

  /** The query gets a table where that sends the same bytes. */
  private address(): { url: string; query: Row[] } {
    const whole = this.translate(this.request.url)
      .replace(/[\r\n]/g, '')
      .trim()
      .replace(
        /^(\w+:\/\/[^/?#:@]*:)([^/?#]+)(?=@)/,
        (_, user, password) => user + this.variables.hide('password', password, this.scope),
      );
    const [path, query] = splitAtFirst(whole, '?');
    const fields = query && !query.includes('#') ? queryFields(query) : undefined;
    if (fields || !query) return { url: fields ? path : whole, query: toRows(fields ?? []) };
    return { url: `${path}?${this.hideInQuery(query, (value) => value, this.scope)}`, query: [] };
  }

  private hideInQuery(query: string, read: (value: string) => string, scope: Scope): string {
    return query.replace(/(?<=^|[&#])([^&#=]+)=([^&#]+)/g, (pair, key: string, value: string) =>
      isSecretName(decoded(key)) ? `${key}=${this.variables.hide(key, read(value), scope)}` : pair,
    );
  }

  private takeCookieHeader(): Row[] {
    const header = this.headers.find(isNamed('cookie'));
    const fields = header && cookieFields(header.value);
    if (fields) this.headers = this.headers.filter((other) => other !== header);
    return toRows(fields ?? []);
  }

  private requestBlock(url: string): BlockNode[] {
    const { protocol, body } = this.request;
    const method = this.request.method.replace(/\s/g, '').toUpperCase() || 'GET';
    if (protocol) {
      const scheme = (protocol === 'grpc' ? 'GRPC' : 'WS') + (/^(wss|grpcs|https):/i.test(url) ? 'S' : '');
      return [
        block('socket-request', {}, [
          line('smethod', scheme),
          line('surl', url.replace(/^https?:\/\//i, '')),
        ]),
      ];
    }
    if (body?.kind !== 'graphql') return [block('request', {}, [line('method', method), line('url', url)])];
    if (method !== 'POST') this.scope.note(`GraphQL is sent with POST here, not with ${method}.`);
    const query = { type: 'gqlbody', attrs: { body: this.code(body.query) } };
    const variables = body.variables.trim()
      ? [block('gqlvariables', { body: this.code(body.variables) })]
      : [];
    return [block('gqlquery', {}, [line('gqlurl', url), query]), ...variables];
  }

  private auth(auth?: Auth): BlockNode[] {
    if (!auth || auth.kind === 'none') return [];
    const { kind, fields, oauth2, origin = this.scope.origin } = auth;
    const { token_url = '', auth_url = '' } = fields;
    const servers = [this.scope.server, namedServer(token_url), namedServer(auth_url)];
    const scope = { ...this.scope, origin, server: [...new Set(servers)].filter(Boolean).join(' ') };
    const { variables } = this;
    const settings = Object.entries(oauth2 ?? {}).map(([key, value]) => {
      const text = variables.translate(value, scope);
      return [key, key === 'customParams' ? this.hideInQuery(text, decoded, scope) : text];
    });
    const rows = toRows(Object.entries(fields)).map(({ key, value }) => {
      const text = variables.translate(value, scope);
      // A login without a password is an API key.
      const isSecret =
        secretFields.test(key) ||
        (kind === 'hawk' && key === 'key') ||
        (kind === 'basic' && !fields.password);
      const name = kind === 'apiKey' ? fields.key || 'api_key' : key;
      return {
        key,
        value: variables.fitCell(key, isSecret ? variables.hide(name, text, scope) : text, scope),
      };
    });
    if (!oauth2) return [tableBlock('auth', rows, { authType: kind })];
    // With the usual prefix, a token that was fetched for one login would be sent with every other. Operations of one API
    // that ask for different scopes share their token.
    const login = rows.filter(({ key }) => key !== 'scope');
    const variablePrefix = variables.nameFor('oauth2', JSON.stringify([login, settings]), scope);
    const oauth2Config = JSON.stringify({ ...Object.fromEntries(settings), variablePrefix });
    return [tableBlock('auth', rows, { authType: kind, oauth2Config })];
  }

  private code(text: string): string {
    const translated = this.translate(text);
    if (seemsSecret(translated)) this.scope.noteSecret('Its body');
    return translated;
  }

  private sendAs(type: string, ownType: string): void {
    if (type && type !== ownType && !this.headers.some(isNamed('content-type')))
      this.headers.push({ key: 'Content-Type', value: type });
  }

  private get isGet(): boolean {
    return /^(get)?$/i.test(this.request.method) && !this.request.protocol;
  }

  private body(body?: Body): BlockNode[] {
    const blocks = this.bodyBlocks(body);
    if (this.isGet && blocks.length > 0) this.scope.note("Its body isn't sent with GET.");
    return blocks;
  }

  private bodyBlocks(body?: Body): BlockNode[] {
    switch (body?.kind) {
      case 'form':
      case 'multipart':
        return this.table(
          body.kind === 'form' ? 'url-table' : 'multipart-table',
          this.translateRows(body.rows),
        );
      case 'file':
        this.sendAs(body.contentType, '');
        return [block('rest-file', { filePath: this.attach(this.translate(body.path)) })];
      case 'text':
        return body.text.trim() ? this.textBody(body.text, body.contentType) : [];
      case 'grpc': {
        const [, packageName = '', service = '', method = ''] =
          /^\/?(?:(.*)\.)?([^./]+)\/(.+)$/.exec(body.method) ?? [];
        if (body.protoPath) this.files.push(body.protoPath);
        else this.scope.note('The source lacks its proto file. Import that in the block.');
        const { protoPath: protoFilePath, callType } = body;
        const call = { protoFilePath, package: packageName, service, method, callType: callType || 'unary' };
        return [block('grpc-call', { ...call, body: this.code(body.text) })];
      }
      default:
        return [];
    }
  }

  private textBody(text: string, givenType: string): BlockNode[] {
    const header = this.headers.find(isNamed('content-type'));
    const type = header?.value ?? givenType;
    const fields = type.toLowerCase().startsWith(FORM) ? formFields(this.translate(text)) : undefined;
    if (fields && !this.isGet) {
      this.sendAs(type, FORM);
      return this.table('url-table', toRows(fields));
    }
    const { node, sentType } = textBodyBlock(this.code(text), type);
    if (/[/+]json\b/i.test(type) && withoutJsonComments(text) !== text)
      this.scope.note("The comments in its body aren't sent.");
    // The sender drops such a header, whose boundary it takes to be its own business.
    if (/^multipart\/form-data/i.test(type)) this.headers = this.headers.filter((other) => other !== header);
    this.sendAs(type, sentType);
    return [block(node.type, { ...node.attrs })];
  }
}
