/*
 * Asks the server of an MCP block for its tools, resources or prompts, and turns each into a
 * label, a hint and example arguments. `listSubjects` sends a listing in place of the block's own
 * operation, and `toListed` shapes the entries of the answer, with `exampleOf` for those that have
 * a schema.
 */
import { findNodes, isRecord, shorten, stringifyExactJson } from '@pelmor/sdk';
import type { BlockViewProps, PluginContext } from '@pelmor/sdk/ui';
import type { Subject } from '../shared/operations';
import { readMcpAnswer } from '../shared/readMcpAnswer';

export interface Listed {
  /** A name, or a resource's address. */
  label: string;
  hint?: string;
  /** JSON of its arguments. */
  example: string;
}

/**
 * The outermost schema has depth 0, so an object at depth 4 becomes `{}`.
 */
const DEEPEST_EXAMPLE = 4;

/** A value that has the shape of a JSON schema. */
function exampleOf(schema: unknown, depth = 0): unknown {
  if (!isRecord(schema)) return '';
  // A default wins over the first choice of an enum, and both win over the type.
  if ('default' in schema) return schema.default;
  if (Array.isArray(schema.enum)) return schema.enum[0];
  // The type may be a list, of which the first counts: `["integer", "null"]` gives 0.
  const [type] = [schema.type].flat();
  if (type === 'number' || type === 'integer') return 0;
  if (type === 'boolean') return false;
  if (type === 'array') return [];
  if (type !== 'object') return '';
  const fields =
    isRecord(schema.properties) && depth < DEEPEST_EXAMPLE ? Object.entries(schema.properties) : [];
  return Object.fromEntries(fields.map(([name, field]) => [name, exampleOf(field, depth + 1)]));
}

function toListed({
  name,
  uri,
  description,
  inputSchema,
  arguments: named,
}: Record<string, unknown>): Listed {
  // Without an `inputSchema`, `exampleOf` gives an empty string and these take over: `[{ "name":
  // "city" }]` becomes `{ "city": "" }`.
  const ofPrompt = (Array.isArray(named) ? named : [])
    .filter(isRecord)
    .map((argument) => [argument.name, '']);
  return {
    label: String(uri ?? name),
    hint: typeof description === 'string' ? shorten(description) : undefined,
    example: stringifyExactJson(exampleOf(inputSchema) || Object.fromEntries(ofPrompt), 2),
  };
}

/** Asks the server, with the headers and credentials of the block's section. */
export async function listSubjects(
  context: PluginContext,
  { editor, getPos }: BlockViewProps,
  { listedBy, listField }: Subject,
): Promise<Listed[]> {
  const listing = { type: 'mcp-operation', attrs: { operation: listedBy, allPages: true } };
  // Keeps the address of the block but drops its own operation, so a half-typed name or body
  // doesn't matter for the listing.
  const response = await context.sendQuietly(editor, getPos() ?? 0, (blocks) =>
    blocks.map((block) =>
      block.type === 'mcp-request' ? { ...block, content: [...findNodes(block, 'mcpurl'), listing] } : block,
    ),
  );
  if (response.statusCode === 0) throw new Error(response.error);
  const listed = readMcpAnswer(response).result?.[listField];
  return (Array.isArray(listed) ? listed : []).filter(isRecord).map(toListed);
}
