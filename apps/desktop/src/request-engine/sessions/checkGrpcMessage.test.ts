/*
 * Checks which messages `checkGrpcMessage` lets through and which it refuses, against one small
 * schema. The second table pairs each message with a part of the expected error, so a refusal for
 * another reason fails too.
 */
import protobuf from 'protobufjs';
import { expect, test } from 'vitest';
import { checkGrpcMessage } from './checkGrpcMessage';

const { root } = protobuf.parse(
  `syntax = "proto3"; package shop;
  enum State { NEW = 0; PAID = 1; }
  message Item { uint32 count = 1; }
  message Order {
    int64 id = 1; bool is_gift = 2; State state = 3; repeated Item items = 4; map<string, State> states = 5;
    double price = 6; bytes photo = 7; oneof target { string shop = 8; Item item = 9; }
    map<int32, Item> counts = 10; map<bool, string> flags = 11;
  }`,
  { keepCase: true },
);
// Links fields to their types. Without it `resolvedType` would be empty, and an enum name such as
// PAID would be judged as a number.
root.resolveAll();

// The numbers sit on the limits: -2^63 for int64 and 2^32 - 1 for uint32. `target` names a oneof,
// not a field.
test.each<[object]>([
  [
    {
      id: '-9223372036854775808',
      is_gift: false,
      state: 'PAID',
      items: [{ count: 4294967295 }],
      price: 'NaN',
    },
  ],
  [{ id: 5, state: 1, states: { any: 'NEW' }, price: '2.5', photo: 'AAE=', shop: '', target: 'shop' }],
  [{ id: null, item: null, items: null }],
])('a message that arrives as written is let through: %j', (message) => {
  expect(() => checkGrpcMessage(root.lookupType('Order'), message)).not.toThrow();
});

// 9223372036854775808 is 2^63, one above the int64 limit, and would wrap to the negative end.
test.each<[object, string]>([
  [{ isGift: true }, 'shop.Order has no field "isGift". Its fields are id, is_gift, state'],
  [{ items: [{ count: 1 }, { constructor: 1 }] }, 'shop.Item has no field "constructor".'],
  [{ id: '9223372036854775808' }, 'The field "id" takes a value of type int64.'],
  [{ id: 'five' }, '"id"'],
  [{ id: '' }, '"id"'],
  [{ is_gift: 'false' }, '"is_gift"'],
  [{ items: [{ count: -1 }] }, '"count"'],
  [{ items: [{ count: 1.5 }] }, '"count"'],
  [{ states: { any: 'GONE' } }, 'The field "states" takes one of NEW, PAID.'],
  [{ shop: {} }, '"shop"'],
  [{ counts: { '-1': {}, abc: {} } }, 'The field "counts" takes keys of type int32, and "abc" is none.'],
  [{ flags: { true: '', 0: '' } }, '"0"'],
])('%j would arrive changed, and is refused', (message, reason) => {
  expect(() => checkGrpcMessage(root.lookupType('Order'), message)).toThrow(reason);
});
