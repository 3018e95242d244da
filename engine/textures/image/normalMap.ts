import { Vector3 } from "../../core/math";
import { filterImageDataSaturate } from "./filters";
import { createEmptyImageData, type PixelBuffer } from "./pixelBuffers";

/** Returns the image itself when it is a normal map already, else a normal map made from it. */
export function convertImageDataToNormalMap(image: PixelBuffer): PixelBuffer {
  return verifyCorrectnessOfNormalMap(image) ? image : generateNormalMap(image);
}

/** Judges by a random sample whether the colours are normals: of length 1 and facing the viewer. */
function verifyCorrectnessOfNormalMap({ width, height, data }: PixelBuffer): boolean {
  const pixelCount = width * height;
  const sampleSize = Math.min(200, pixelCount);
  const tolerated = 0.15 * sampleSize;
  const normal = new Vector3();
  let facingAway = 0;
  let ofWrongLength = 0;
  let lengths = 0;
  for (let sample = 0; sample < sampleSize; sample++) {
    const i = 4 * Math.floor(Math.random() * pixelCount);
    if (data[i + 2] < 128 && ++facingAway > tolerated) return false;
    const length = normal
      .fromArray(data, i)
      .multiplyScalar(2 / 255)
      .subScalar(1)
      .length();
    if (Math.abs(length - 1) > 0.5) ofWrongLength++;
    lengths += length;
  }
  const distance = Math.abs(1 - lengths / sampleSize);
  return distance <= 0.16 || (ofWrongLength <= tolerated && distance <= 0.35);
}

/** Uses the brightness as heights. Turns the image grey in place. */
export function generateNormalMap(image: PixelBuffer): PixelBuffer {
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
      normal.set((left - right) / 255, (bottom - top) / 255, 1).normalize();
      normal
        .addScalar(1)
        .multiplyScalar(255 / 2)
        .toArray(map.data, i);
      map.data[i + 3] = 255;
    }
  }
  return map;
}
