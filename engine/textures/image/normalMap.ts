import { Vector3 } from "../../core/math";
import { filterImageDataSaturate } from "./filters";
import { createEmptyImageData, type PixelBuffer } from "./pixelBuffers";

const SAMPLE_SIZE = 200;
/** The share of a normal map's pixels that may be no normals. */
const TOLERATED_SHARE = 0.15;

/** Returns the image itself when it is a normal map already, else a normal map made from it. */
export function convertImageDataToNormalMap(image: PixelBuffer, verify = true): PixelBuffer {
  return verify && verifyCorrectnessOfNormalMap(image).isNormalMap ? image : generateNormalMap(image);
}

/**
 * Judges by a random sample whether the colours are normals: of length 1 and facing the viewer. The distance is that
 * of their average length from 1.
 */
export function verifyCorrectnessOfNormalMap(
  image: PixelBuffer,
  threshold = 0.16,
): { isNormalMap: boolean; distance: number } {
  const sample = randomPixelsFromTexture(image);
  const tolerated = TOLERATED_SHARE * sample.length;
  if (sample.filter(({ z }) => z < 128).length > tolerated) return { isNormalMap: false, distance: 1 };
  const lengths = sample.map((color) => colorToXYZ(color).length());
  const ofWrongLength = lengths.filter((length) => Math.abs(length - 1) > 0.5).length;
  const distance = Math.abs(1 - lengths.reduce((sum, length) => sum + length, 0) / lengths.length);
  return { isNormalMap: distance <= threshold || (ofWrongLength <= tolerated && distance <= 0.35), distance };
}

function randomPixelsFromTexture({ width, height, data }: PixelBuffer): Vector3[] {
  const pixelCount = width * height;
  return Array.from({ length: Math.min(SAMPLE_SIZE, pixelCount) }, () =>
    new Vector3().fromArray(data, 4 * Math.floor(Math.random() * pixelCount)),
  );
}

/** From bytes to components between -1 and 1, in place. */
function colorToXYZ(color: Vector3): Vector3 {
  return color.multiplyScalar(2 / 255).subScalar(1);
}

/** The inverse of `colorToXYZ`, in place. */
function XYZToColor(normal: Vector3): Vector3 {
  return normal.addScalar(1).multiplyScalar(255 / 2);
}

/** Uses the brightness as heights, which the bias scales. Turns the image grey in place. */
export function generateNormalMap(image: PixelBuffer, bias = 1): PixelBuffer {
  filterImageDataSaturate(image, 0);
  const { width, height, data } = image;
  const heightAt = (x: number, y: number) => {
    const column = Math.min(Math.max(x, 0), width - 1);
    const row = Math.min(Math.max(y, 0), height - 1);
    return data[4 * (row * width + column)];
  };
  const map = createEmptyImageData(width, height);
  const normal = new Vector3();
  let i = 0;
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++, i += 4) {
      const topLeft = heightAt(x - 1, y - 1);
      const topRight = heightAt(x + 1, y - 1);
      const bottomLeft = heightAt(x - 1, y + 1);
      const bottomRight = heightAt(x + 1, y + 1);
      const right = topRight + 2 * heightAt(x + 1, y) + bottomRight;
      const left = topLeft + 2 * heightAt(x - 1, y) + bottomLeft;
      const top = topLeft + 2 * heightAt(x, y - 1) + topRight;
      const bottom = bottomLeft + 2 * heightAt(x, y + 1) + bottomRight;
      normal.set((left - right) / 255, (bottom - top) / 255, 1 / bias).normalize();
      XYZToColor(normal).toArray(map.data, i);
      map.data[i + 3] = 255;
    }
  }
  return map;
}
