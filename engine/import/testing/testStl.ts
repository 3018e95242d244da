import { STL_DATA_OFFSET, STL_HEADER_SIZE, STL_TRIANGLE_SIZE } from "../../formats/stl/constants";

/** A binary file of twelve numbers per triangle: its normal and its corners. */
export function createStl(numbers: ArrayLike<number> = [0, 0, 1, 0, 0, 10, 1, 0, 10, 0, 1, 10]): File {
  const view = new DataView(new ArrayBuffer(STL_DATA_OFFSET + (STL_TRIANGLE_SIZE * numbers.length) / 12));
  view.setUint32(STL_HEADER_SIZE, numbers.length / 12, true);
  for (let i = 0; i < numbers.length; i++)
    view.setFloat32(
      STL_DATA_OFFSET + STL_TRIANGLE_SIZE * Math.floor(i / 12) + 4 * (i % 12),
      numbers[i],
      true,
    );
  return new File([view], "part.stl");
}
