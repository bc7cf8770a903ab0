import type { Node } from '@tiptap/pm/model';

interface AuthKind {
  label: string;
  /** The keys of its rows, with the values that they start with. */
  rows: Record<string, string>;
}

const login = { username: '', password: '' };

export const authKinds: Record<string, AuthKind> = {
  inherit: { label: 'Inherit', rows: {} },
  none: { label: 'None', rows: {} },
  bearer: { label: 'Bearer Token', rows: { token: '' } },
  basic: { label: 'Basic', rows: login },
  apiKey: { label: 'API Key', rows: { key: '', value: '', add_to: 'header' } },
  digest: { label: 'Digest', rows: { ...login, realm: '', algorithm: 'MD5' } },
  oauth1: {
    label: 'OAuth 1',
    rows: {
      consumer_key: '',
      consumer_secret: '',
      access_token: '',
      token_secret: '',
      signature_method: 'HMAC-SHA1',
    },
  },
  oauth2: { label: 'OAuth 2', rows: { token_url: '', client_id: '', client_secret: '', scope: '' } },
  awsSignature: {
    label: 'AWS Signature',
    rows: { access_key: '', secret_key: '', region: 'us-east-1', service: 'execute-api' },
  },
};

export const grantLabels = {
  authorization_code: 'Authorization Code',
  client_credentials: 'Client Credentials',
  password: 'Password',
};

const grantRows: Record<string, AuthKind['rows']> = {
  password: login,
  authorization_code: { auth_url: '', callback_url: 'http://127.0.0.1:8765/callback', state: '' },
};

/** The rows of a kind; those of OAuth 2 depend on its grant. */
export const rowsOf = (kind: string, grantType = ''): AuthKind['rows'] => ({
  ...authKinds[kind]?.rows,
  ...(kind === 'oauth2' && grantRows[grantType]),
});

/** Whether a kind has a row of this name; OAuth 2 has those of all its grants. */
export const hasRow = (kind: string, name: string): boolean =>
  Object.keys(grantLabels).some((grant) => Object.hasOwn(rowsOf(kind, grant), name));

/** A document keeps these, but no request is sent with them. */
export const unsentKinds = new Map([
  ['ntlm', 'NTLM'],
  ['hawk', 'Hawk'],
  ['atlassianAsap', 'Atlassian ASAP'],
  ['netrc', '.netrc'],
]);

export const kindOf = ({ attrs }: Node): string => String(attrs.authType || 'inherit');
export const letsInheritedIn = (block: Node): boolean => ['inherit', 'none'].includes(kindOf(block));
