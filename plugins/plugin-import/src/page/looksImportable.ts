const HEAD = 512 * 1024;
const TAIL = 64 * 1024;

/** A key and the start of its value, in JSON or at the top of YAML. */
const key = (name: string, value = '') => new RegExp(`(?:"|^'?)${name}["']?\\s*:\\s*["']?${value}`, 'm');

/** A format's word, which is quick to search for, and the marks that must stand with it. */
const formats: [word: string, ...marks: RegExp[]][] = [
  ['openapi', key('openapi', '\\d')],
  ['swagger', key('swagger(?:Version)?', '\\d')],
  ['_postman_', key('_postman_(?:id|variable_scope)')],
  ['postman.com/json/', key('schema')],
  ['__export_format', key('__export_format', '\\d')],
  ['.insomnia.rest/', key('type', '\\w+\\.insomnia\\.rest/')],
  ['opencollection', key('opencollection', '\\d')],
  ['"startedDateTime"', key('log', '\\{')],
  // Formats without a word of their own, and large files whose word stands beyond what is searched.
  ['"#/components/schemas/', key('components', '\\{')],
  ['"#/definitions/', key('(?:basePath|consumes|paths)')],
  ['"request"', key('item', '\\['), key('method')],
  ['"request"', key('items', '\\['), key('type', '(?:http|graphql|grpc|ws)(?:-request)?"')],
  ['"brunoConfig"', key('items', '\\[')],
  ['"enabled"', key('values', '\\[\\s*\\{'), key('key'), key('name')],
  ['"collectionId"', key('requests', '\\['), key('order', '\\[')],
  ['"parentId"', key('resources', '\\['), key('_type')],
];

const components = key('components');

/** Runs at every key, so it only looks for marks, and only at both ends of a long text. */
export function looksImportable(title: string, text: string): boolean {
  if (!/\.(json|ya?ml|har)$/i.test(title)) return false;
  const start = text.startsWith('\uFEFF') ? 1 : 0;
  const ends = text.length > HEAD + TAIL ? text.slice(start, HEAD) + text.slice(-TAIL) : text.slice(start);
  // It can't be imported, but the button tells what can.
  if (/^bruno\.json$/i.test(title)) return true;
  if (/\.har$/i.test(title)) return ends.includes('"log"');
  // Of a large file only the beginning may be given. A small one without its word has schemas alone.
  if (text.length >= HEAD && ends.includes('#/components/schemas/') && components.test(ends)) return true;
  return formats.some(([word, ...marks]) => ends.includes(word) && marks.every((mark) => mark.test(ends)));
}
