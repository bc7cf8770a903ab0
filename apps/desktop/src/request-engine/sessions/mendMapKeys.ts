/*
 * Walks a loaded protobufjs tree and wraps the converters of message types whose maps have 64-bit
 * or bool keys. Keys are renamed after the library's own conversion: 64-bit ones on the way out,
 * bool ones on the way in. Other types stay untouched.
 */
import protobuf, { type NamespaceBase, type Type } from 'protobufjs';

type Rename = (key: string) => string;

/** The library reads a 64-bit key as eight raw characters, and sends every key but the empty text as true. */
export function mendMapKeys(namespace: NamespaceBase): void {
  for (const child of namespace.nestedArray) {
    if (child instanceof protobuf.Type) mendType(child);
    if (child instanceof protobuf.Namespace) mendMapKeys(child);
  }
}

function mendType(type: Type): void {
  const maps = type.fieldsArray.filter((field) => field instanceof protobuf.MapField);
  const longs = maps.filter(({ keyType }) => keyType.endsWith('64'));
  const bools = maps.filter(({ keyType }) => keyType === 'bool');
  if (longs.length + bools.length === 0) return;
  // The library generates a type's converters in setup, on first use if not before. Wrapping
  // earlier would let that late setup overwrite the wrappers.
  type.setup();
  const { toObject, fromObject } = type;
  type.toObject = (message, options) => {
    const object = toObject.call(type, message, options);
    // The pattern picks the unsigned kinds, uint64 and fixed64; sfixed64 starts with "s" and is
    // read as signed.
    for (const { name, keyType } of longs)
      renameKeys(object, name, (key) => String(protobuf.util.longFromHash(key, /^(u|fixed)/.test(keyType))));
    return object;
  };
  type.fromObject = (object) => {
    const message = fromObject.call(type, object);
    for (const { name } of bools) renameKeys(message, name, (key) => (key === 'false' ? '' : key));
    return message;
  };
}

function renameKeys(message: object, field: string, rename: Rename): void {
  // An unset map is merely inherited from the prototype; writing it here would make it look set.
  if (!Object.hasOwn(message, field)) return;
  const fields = message as Record<string, unknown>;
  const entries = Object.entries(fields[field] ?? {});
  fields[field] = Object.fromEntries(entries.map(([key, value]) => [rename(key), value]));
}
