import { sample } from 'openapi-sampler';
import { isLargerThan } from '../parseSource';
import { at, entriesOf, type Fields, fieldsOf, isFields } from '../values';

const MOST_DEPTH = 8;
/** Where schemas refer to each other, each level multiplies a sample; beyond this size it stops growing. */
const READABLE_SIZE = 2000;
const bounds = { minItems: 3, minLength: 200 };

const tamed = new WeakSet<object>();

/** The sampler trusts a schema: it stumbles over references that weren't followed, and makes a billion items if asked. */
function tame(schema: Fields): void {
  const waiting: unknown[] = [schema];
  while (waiting.length > 0) {
    const next = waiting.pop();
    if (typeof next !== 'object' || next === null || tamed.has(next)) continue;
    tamed.add(next);
    const fields = next as Fields;
    for (const [key, most] of Object.entries(bounds)) if (Number(fields[key]) > most) fields[key] = most;
    if (typeof fields.$ref === 'string') delete fields.$ref;
    // The sampler makes these too before it leaves them out, so that no limit of size would hold.
    for (const [name, property] of entriesOf(fields.properties))
      if (at(property, 'readOnly') === true) fieldsOf(fields.properties)[name] = { readOnly: true };
    for (const [key, value] of Object.entries(fields)) {
      const isData = /^(examples?|default|enum|const)$/.test(key) && !at(value, 'type');
      if (isData) continue;
      if (value === null) fields[key] = {};
      waiting.push(value);
    }
  }
}

function refuseEndless<Value>(value: Value): Value {
  if (isLargerThan(value, 2_000_000)) throw new Error('Its example is endless or too large.');
  return value;
}

const known = { json: new WeakMap<object, unknown>(), xml: new WeakMap<object, unknown>() };

function sampleOf(schema: Fields, format: 'json' | 'xml'): unknown {
  if (known[format].has(schema)) return known[format].get(schema);
  tame(schema);
  const ofDepth = (maxSampleDepth: number, format?: 'json' | 'xml') =>
    refuseEndless(sample(schema, { skipReadOnly: true, quiet: true, maxSampleDepth, format }));
  let depth = 2;
  let value = ofDepth(depth);
  for (; depth < MOST_DEPTH && !isLargerThan(value, READABLE_SIZE); depth += 1) {
    const deeper = ofDepth(depth + 1);
    if (isLargerThan(deeper, READABLE_SIZE)) break;
    value = deeper;
  }
  if (format === 'xml' && isFields(value)) value = ofDepth(depth, format);
  known[format].set(schema, value);
  return value;
}

/** The example of a parameter or a media type, else a sample of its schema. */
export function exampleOf(owner: Fields, format: 'json' | 'xml' = 'json'): unknown {
  const examples = entriesOf(owner.examples).map(
    ([, example]) => at(example, 'value') ?? at(example, 'dataValue'),
  );
  const given = [owner.example, ...examples, owner['x-example']].find((example) => example !== undefined);
  if (given !== undefined) return refuseEndless(given);
  return isFields(owner.schema) ? sampleOf(owner.schema, format) : undefined;
}
