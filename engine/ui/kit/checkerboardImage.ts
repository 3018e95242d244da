/** A JPEG of two by two squares, which stands in for a missing texture. */
export const CheckerboardImage = "data:image/jpeg;base64,";
