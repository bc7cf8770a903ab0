import protobuf, { type Field, type Type } from 'protobufjs';

const signed = (bits: number) => (value: bigint) => BigInt.asIntN(bits, value);
const unsigned = (bits: number) => (value: bigint) => BigInt.asUintN(bits, value);
/** What is left of a whole number in a field of its type. */
const WHOLE_NUMBERS: Record<string, (value: bigint) => bigint> = {
  int32: signed(32),
  sint32: signed(32),
  sfixed32: signed(32),
  uint32: unsigned(32),
  fixed32: unsigned(32),
  int64: signed(64),
  sint64: signed(64),
  sfixed64: signed(64),
  uint64: unsigned(64),
  fixed64: unsigned(64),
};

/** Throws where the serializer would quietly leave a field out, or write another value than the message has. */
export function checkGrpcMessage(type: Type, message: object): void {
  // It holds the fields of the type that it names.
  if (type.fullName === '.google.protobuf.Any') return;
  for (const [name, value] of Object.entries(message)) {
    const field = Object.hasOwn(type.fields, name) ? type.fields[name] : undefined;
    if (field) {
      checkKeys(field, value);
      for (const item of itemsOf(field, value)) checkValue(field, item);
    }
    // An answer names the member that is set, and may be sent back as it came.
    else if (!Object.hasOwn(type.oneofs ?? {}, name)) {
      const names = Object.keys(type.fields).join(', ');
      throw new Error(
        `${type.fullName.slice(1)} has no field "${name}". ${names ? `Its fields are ${names}.` : 'It takes {}.'}`,
      );
    }
  }
}

function checkKeys(field: Field, value: unknown): void {
  if (!(field instanceof protobuf.MapField) || field.keyType === 'string') return;
  const { name, keyType } = field;
  const fits = (key: string) =>
    keyType === 'bool' ? /^(true|false)$/.test(key) : /^-?\d+$/.test(key) && isScalar(keyType, key);
  const wrong = Object.keys(value ?? {}).find((key) => !fits(key));
  if (wrong !== undefined)
    throw new Error(`The field "${name}" takes keys of type ${keyType}, and "${wrong}" is none.`);
}

function itemsOf({ map, repeated }: Field, value: unknown): unknown[] {
  if (repeated && Array.isArray(value)) return value;
  return map && typeof value === 'object' ? Object.values(value ?? {}) : [value];
}

function checkValue({ name, type, resolvedType }: Field, value: unknown): void {
  if (value === null) return;
  if (resolvedType instanceof protobuf.Type) {
    // The serializer itself refuses all that isn't an object.
    if (typeof value === 'object') checkGrpcMessage(resolvedType, value);
  } else if (resolvedType instanceof protobuf.Enum) {
    if (typeof value !== 'number' && !Object.hasOwn(resolvedType.values, String(value)))
      throw new Error(`The field "${name}" takes one of ${Object.keys(resolvedType.values).join(', ')}.`);
  } else if (!isScalar(type, value)) throw new Error(`The field "${name}" takes a value of type ${type}.`);
}

function isScalar(type: string, value: unknown): boolean {
  if (type === 'bytes') return true;
  if (type === 'bool') return typeof value === 'boolean';
  if (type === 'string') return typeof value !== 'object';
  if (typeof value !== 'number' && (typeof value !== 'string' || value.trim() === '')) return false;
  const kept = WHOLE_NUMBERS[type];
  if (!kept) return value === 'NaN' || !Number.isNaN(Number(value));
  try {
    return kept(BigInt(value)) === BigInt(value);
  } catch {
    return false;
  }
}
