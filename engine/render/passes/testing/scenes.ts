import { Matrix4, Quaternion, Vector3 } from "../../../core/math";
import { createBox } from "../../../geometry/builders/box";
import { createSphere } from "../../../geometry/builders/sphere";
import type { MaterialPBR } from "../../../materials/materialPbr";
import type { Light } from "../../../scene/lights/light";
import type { QeltTexture } from "../../../textures/qeltTexture";
import { ImageTexture } from "../../../textures/still/imageTexture";
import { pbr as createPBR } from "../../testing/testModels";
import type { Point, TestImage } from "../../testing/testRenderer";

export const ball = (radius = 50) =>
  createSphere({ radius, widthSegments: 48, heightSegments: 24, createUVs: true });
export const block = (width: number, depth = width, height = width) =>
  createBox({ width, depth, height, createUVs: true });

/** A slab whose top lies at z = 0 when it is placed at `FLOOR_POSITION`. */
export const floor = (size = 1000) => block(size, size, 10);
export const FLOOR_POSITION: Point = [0, 0, -5];

type Look = Parameters<typeof createPBR>[0] & { alpha?: number };

/** White and rough by default. */
export function pbr({ alpha = 1, ...look }: Look = {}): MaterialPBR {
  return createPBR({ roughness: 1, opacity: alpha, ...look });
}

/** Puts a light somewhere, aimed at the origin. */
export function aim<T extends Light>(
  light: T,
  from: Point,
  settings: Partial<T["settings"]> = {},
  casting = false,
): T {
  const position = new Vector3(...from);
  light.changePosition(position);
  light.changeQuaternion(
    new Quaternion().setFromRotationMatrix(
      new Matrix4().lookAt(position, new Vector3(), new Vector3(0, 1, 0)),
    ),
  );
  Object.assign(light.settings, settings);
  light.settings.shadow.casting = casting;
  return light;
}

/** A loaded square texture, from a function that gives each texel's RGBA bytes. */
export async function createTexture(
  size: number,
  texel: (x: number, y: number) => readonly number[],
): Promise<QeltTexture> {
  const image = new ImageData(size, size);
  for (let i = 0; i < size * size; i++) image.data.set(texel(i % size, Math.floor(i / size)), 4 * i);
  const canvas = new OffscreenCanvas(size, size);
  canvas.getContext("2d")!.putImageData(image, 0, 0);
  const texture = new ImageTexture(await canvas.convertToBlob());
  await texture.load();
  return texture;
}

/** The light behind a pixel's red, green and blue; in the middle row or the middle by default. */
export function linearAt(image: TestImage, x?: number, y?: number): number[] {
  return image
    .at(x, y)
    .slice(0, 3)
    .map((byte) => (byte / 255) ** 2.2);
}
