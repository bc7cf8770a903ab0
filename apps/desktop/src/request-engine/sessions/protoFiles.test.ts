/*
 * Runs a codec, loaded from a proto file in a temporary project, over maps with bool and 64-bit
 * keys, including maps nested in a map's values.
 */
import { join } from 'node:path';
import { temporaryProject } from '@pelmor/engine/node/testing/temporaryProject';
import { expect, test } from 'vitest';
import { loadGrpcMethodCodec } from './protoFiles';

test('the keys of maps are written as they read, at any depth', async () => {
  const { root } = await temporaryProject({
    'maps.proto': `syntax = "proto3";
message Maps { map<int64, Maps> long = 1; map<uint64, bool> whole = 2; map<bool, int32> flags = 3; }
service Service { rpc Call (Maps) returns (Maps); }`,
  });
  const codec = loadGrpcMethodCodec(join(root, 'maps.proto'), {
    package: '',
    service: 'Service',
    method: 'Call',
  });
  const flags = codec.serialize({ flags: { false: 5 } });
  // Field 3 holds four bytes: key 0 (08 00) and value 5 (10 05). A key sent as true would give 08
  // 01.
  expect(flags.toString('hex')).toBe('1a0408001005');
  // Both long keys lie beyond what a double holds exactly, and the unsigned one would read as -1
  // if taken as signed.
  const inner = { long: {}, whole: { '18446744073709551615': true }, flags: { false: 1, true: 2 } };
  const message = { long: { '-9007199254740993': inner }, whole: {}, flags: {} };
  expect(codec.deserialize(codec.serialize(message))).toEqual(message);
});
