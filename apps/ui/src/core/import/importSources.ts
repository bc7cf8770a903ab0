const DATA_FILES = ['json', 'yaml', 'yml'];

export interface ImportSource {
  id: string;
  name: string;
  detail: string;
  /** What the file chooser offers. */
  extensions: string[];
}

export const CURL_SOURCE: ImportSource = {
  id: 'curl',
  name: 'curl',
  detail: 'Paste on the right',
  extensions: [...DATA_FILES, 'har'],
};

export const IMPORT_SOURCES: ImportSource[] = [
  { id: 'postman', name: 'Postman', detail: 'Collection v2 + envs', extensions: ['json'] },
  { id: 'openapi', name: 'OpenAPI', detail: '3.x, Swagger 2', extensions: DATA_FILES },
  { id: 'insomnia', name: 'Insomnia', detail: 'Export v4 / v5', extensions: DATA_FILES },
  { id: 'bruno', name: 'Bruno', detail: 'Collection export', extensions: DATA_FILES },
  { id: 'har', name: 'HAR', detail: 'From browser DevTools', extensions: ['har', 'json'] },
  CURL_SOURCE,
];

export const EXAMPLE_CURL = `curl -X POST https://api.example.com/v1/users \\
  -H 'Authorization: Bearer sk_live_4f9a2' \\
  -H 'Content-Type: application/json' \\
  -d '{"name":"Ada","role":"admin"}'`;
