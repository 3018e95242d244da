/*
 * Chains the writers through the offsets they return, then reads everything back with one shared
 * cursor.
 */
import { expect, it } from "vitest";
import { readFloat32, readUint8, readUint32, writeFloat32, writeUint8, writeUint32 } from "./byteBuffer";

it("writes little-endian numbers one after another and reads them back", () => {
  const buffer = new DataView(new ArrayBuffer(9));
  // The innermost call writes first. 2 ** 32 + 258 wraps to 258, stored as 2, 1, 0, 0, and -1
  // wraps to 255.
  const end = writeFloat32(1.5, buffer, writeUint8(-1, buffer, writeUint32(2 ** 32 + 258, buffer, 0)));
  expect([end, ...new Uint8Array(buffer.buffer)]).toEqual([9, 2, 1, 0, 0, 255, 0, 0, 0xc0, 0x3f]);
  const cursor = { offset: 0 };
  expect([readUint32(buffer, cursor), readUint8(buffer, cursor), readFloat32(buffer, cursor)]).toEqual([
    258, 255, 1.5,
  ]);
  expect(() => readUint8(buffer, cursor)).toThrow(RangeError);
  expect(() => writeUint32(1, buffer, 6)).toThrow(RangeError);
  // A partial write at offset 6 would have left a 1 there.
  expect([cursor.offset, buffer.getUint8(6)]).toEqual([9, 0]);
});
