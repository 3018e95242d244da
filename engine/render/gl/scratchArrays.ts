const arrays = new Map<number, Float32Array>();

/** The same array for every request of a length, with whatever its last user left in it. */
export function getScratchFloat32Array(length: number): Float32Array {
  let array = arrays.get(length);
  if (array === undefined) {
    array = new Float32Array(length);
    arrays.set(length, array);
  }
  return array;
}
