// Core and page read each other's messages with the same settings: bytes stay bytes, and a key without a
// value stays a key.
import './keepByteOrderMarks';
import { Packr } from 'msgpackr/pack';

// Everybody else has the plain one again.
globalThis.TextDecoder = Object.getPrototypeOf(TextDecoder);

const packr = new Packr({ useRecords: false, moreTypes: true, variableMapSize: true, useToJSON: false });

export const encode = (message: unknown): Uint8Array<ArrayBuffer> => packr.pack(message) as never;
export const decode = (bytes: Uint8Array): unknown => packr.unpack(bytes);
/** For messages that were joined into one. */
export const decodeAll = (bytes: Uint8Array): unknown[] => packr.unpackMultiple(bytes);
