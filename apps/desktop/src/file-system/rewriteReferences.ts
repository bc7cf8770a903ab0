import { isMap, isScalar, parseDocument, type Scalar, visit } from 'yaml';

/** Project-relative paths with "/", before and after a move. */
export type ReferenceMap = Map<string, string>;

/** The YAML of every `pelm` block, between its two rules. */
const BLOCK = /(?<=^```pelm[ \t]*\r?\n---[ \t]*\r?\n)[\s\S]*?(?=^---[ \t]*\r?$)/gm;
/** The path of a file link that stands in the markdown itself, such as in a list, and not in a block. */
const FILE_LINK = /(?<=\{\{fileLink\|)[^|\n]*(?=\|[^|\n]*\|(?:true|false)\}\})/g;
const PATH_FIELDS: Record<string, string> = {
  linkedBlock: 'originalFile',
  linkedFile: 'originalFile',
  fileLink: 'filePath',
};
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

/** Leads the links of a document to the new places of what was moved; every other byte stays as it is. */
export function rewriteDocumentReferences(
  text: string,
  moved: ReferenceMap,
): { updatedSource: string; count: number } {
  let count = 0;
  const withLinks = text.replace(FILE_LINK, (path) => {
    const next = movedValue(path, moved);
    // A bar within the path would end it.
    if (next === null || next.includes('|')) return path;
    count += 1;
    return next;
  });
  const updatedSource = withLinks.replace(BLOCK, (block) => {
    if (!/linkedBlock|linkedFile|fileLink/.test(block)) return block;
    // From the end, so that the places before it stay true.
    const changes = findPaths(block).flatMap((path) => {
      const next = movedValue(path.value, moved);
      return next === null ? [] : { start: path.range?.[0] ?? 0, end: path.range?.[1] ?? 0, next, path };
    });
    count += changes.length;
    return changes.reduceRight(
      (result, { start, end, next, path }) =>
        result.slice(0, start) + spell(next, path, result.slice(start, end)) + result.slice(end),
      block,
    );
  });
  return { updatedSource, count };
}

function findPaths(block: string): Scalar<string>[] {
  const found: Scalar<string>[] = [];
  const document = parseDocument(block);
  if (document.errors.length > 0) return found;
  visit(document, {
    Map: (_key, node) => {
      const field = PATH_FIELDS[String(node.get('type'))];
      if (!field) return;
      for (const holder of [node, node.get('attrs')]) {
        if (!isMap(holder)) continue;
        // Without the id of a block there is no link that could be followed.
        if (
          field === 'originalFile' &&
          node.get('type') === 'linkedBlock' &&
          !UUID.test(String(holder.get('blockUid')))
        )
          continue;
        const path = holder.get(field, true);
        if (isScalar(path) && typeof path.value === 'string') found.push(path as Scalar<string>);
      }
    },
  });
  return found;
}

/** Keeps how the path was written: from the root or here, and with which slashes. */
function movedValue(value: string, moved: ReferenceMap): string | null {
  const normal = value.trim().replaceAll('\\', '/');
  const start = /^(\.\/|\/+)?/.exec(normal)?.[0] ?? '';
  const target = moved.get(normal.slice(start.length));
  if (target === undefined) return null;
  return value.includes('\\') ? (start + target).replaceAll('/', '\\') : start + target;
}

/** On one line, however long: a folded path would be missed by tools that search for it. */
function spell(path: string, { type }: Scalar, written: string): string {
  if (type === 'PLAIN' && !written.includes('\n') && /^[\w./][\w./ -]*$/.test(path)) return path;
  if (type === 'QUOTE_SINGLE') return `'${path.replaceAll("'", "''")}'`;
  return JSON.stringify(path) + (type?.startsWith('BLOCK') ? '\n' : '');
}
