/** A binary file is a header, the number of triangles and a record for each; all numbers are little-endian. */
export const STL_HEADER_SIZE = 80;
export const STL_DATA_OFFSET = STL_HEADER_SIZE + 4;
/** The normal and three corners as 32-bit floats, and two unused bytes. */
export const STL_TRIANGLE_SIZE = 50;
