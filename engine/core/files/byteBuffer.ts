// Little-endian numbers in binary files. Writers return the offset after what they wrote, readers move a cursor;
// both throw a RangeError, and change nothing, where the buffer is too short.

export interface ReadCursor {
  offset: number;
}

export function writeUint32(value: number, buffer: DataView, offset: number): number {
  buffer.setUint32(offset, value, true);
  return offset + 4;
}

export function writeUint8(value: number, buffer: DataView, offset: number): number {
  buffer.setUint8(offset, value);
  return offset + 1;
}

export function writeFloat32(value: number, buffer: DataView, offset: number): number {
  buffer.setFloat32(offset, value, true);
  return offset + 4;
}

export function readUint32(buffer: DataView, cursor: ReadCursor): number {
  const value = buffer.getUint32(cursor.offset, true);
  cursor.offset += 4;
  return value;
}

export function readUint8(buffer: DataView, cursor: ReadCursor): number {
  const value = buffer.getUint8(cursor.offset);
  cursor.offset += 1;
  return value;
}

export function readFloat32(buffer: DataView, cursor: ReadCursor): number {
  const value = buffer.getFloat32(cursor.offset, true);
  cursor.offset += 4;
  return value;
}
