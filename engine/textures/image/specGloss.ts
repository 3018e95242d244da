import { Vector3 } from "../../core/math";
import { clamp01 } from "../../core/math/scalars";
import {
  createBlobFromImageData,
  createEmptyImageData,
  getImageDataFromBlob,
  type PixelBuffer,
} from "./pixelBuffers";

/** What non-metals reflect of every colour. */
const DIELECTRIC_SPECULAR = 0.04;
const EPSILON = 1e-6;
const GAMMA = 2.2;

export interface MetalRough {
  readonly baseColor: Vector3;
  readonly metallic: number;
  readonly opacity: number;
  readonly roughness: number;
}

/** Describes a specular-glossiness material by metalness and roughness. All colours are display values. */
export function convertSpecGlossToMetalRough(
  diffuse: readonly number[] = [1, 1, 1, 1],
  specular: readonly number[] = [1, 1, 1],
  glossiness = 1,
): MetalRough {
  const toLinear = ([red, green, blue]: readonly number[]) =>
    new Vector3(red ** GAMMA, green ** GAMMA, blue ** GAMMA);
  const baseColor = new Vector3();
  const metallic = convertColors(toLinear(diffuse), toLinear(specular), baseColor);
  return { baseColor, metallic, opacity: diffuse[3], roughness: 1 - glossiness };
}

/** Sets the base colour that belongs to two linear colours, and returns how metallic it is. */
function convertColors(diffuse: Vector3, specular: Vector3, baseColor: Vector3): number {
  const diffusePart = (1 - Math.max(specular.x, specular.y, specular.z)) / (1 - DIELECTRIC_SPECULAR);
  const metallic = solveMetallic(
    getPerceivedBrightness(diffuse) * diffusePart,
    getPerceivedBrightness(specular),
  );
  const blend = (diffuseComponent: number, specularComponent: number) => {
    const fromDiffuse = diffuseComponent * (diffusePart / Math.max(1 - metallic, EPSILON));
    const fromSpecular =
      (specularComponent - DIELECTRIC_SPECULAR * (1 - metallic)) / Math.max(metallic, EPSILON);
    return clamp01(fromDiffuse + (fromSpecular - fromDiffuse) * metallic ** 2) ** (1 / GAMMA);
  };
  baseColor.set(blend(diffuse.x, specular.x), blend(diffuse.y, specular.y), blend(diffuse.z, specular.z));
  return metallic;
}

function getPerceivedBrightness({ x, y, z }: Vector3): number {
  return Math.sqrt(0.299 * x * x + 0.587 * y * y + 0.114 * z * z);
}

function solveMetallic(diffuseBrightness: number, specularBrightness: number): number {
  if (specularBrightness < DIELECTRIC_SPECULAR) return 0;
  const a = DIELECTRIC_SPECULAR;
  const b = diffuseBrightness + specularBrightness - 2 * DIELECTRIC_SPECULAR;
  const c = DIELECTRIC_SPECULAR - specularBrightness;
  const metallic = (Math.sqrt(Math.max(b * b - 4 * a * c, 0)) - b) / (2 * a);
  return Number.isNaN(metallic) ? 1 : clamp01(metallic);
}

/** The linear value of each byte. */
const LINEAR = Float64Array.from({ length: 256 }, (_, byte) => (byte / 255) ** GAMMA);

const readLinear = (color: Vector3, { data }: PixelBuffer, i: number) =>
  color.set(LINEAR[data[i]], LINEAR[data[i + 1]], LINEAR[data[i + 2]]);

/** Stands in for a missing image: black, opaque and all glossy. */
const BLACK: PixelBuffer = { width: 1, height: 1, data: Uint8ClampedArray.of(0, 0, 0, 255) };

/**
 * Converts the textures of a specular-glossiness material, one of which may be missing. Roughness is in the green
 * and metalness in the blue channel of one returned image, opacity in the alpha of the other.
 */
export async function convertSpecGlossTexturesToMetalRough(
  diffuseBlob: Blob | null,
  specularGlossinessBlob: Blob | null,
): Promise<{ metallicRoughnessBlob: Blob; baseColorBlob: Blob }> {
  const diffuseImage = diffuseBlob ? await getImageDataFromBlob(diffuseBlob) : BLACK;
  const specularImage = specularGlossinessBlob ? await getImageDataFromBlob(specularGlossinessBlob) : BLACK;
  const { width, height } = diffuseBlob ? diffuseImage : specularImage;
  const metallicRoughness = createEmptyImageData(width, height);
  const base = createEmptyImageData(width, height);
  const diffuse = new Vector3();
  const specular = new Vector3();
  const baseColor = new Vector3();
  let to = 0;
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++, to += 4) {
      const diffusePixel = findPixel(diffuseImage, (x + 0.5) / width, (y + 0.5) / height);
      const specularPixel = findPixel(specularImage, (x + 0.5) / width, (y + 0.5) / height);
      const metallic = convertColors(
        readLinear(diffuse, diffuseImage, diffusePixel),
        readLinear(specular, specularImage, specularPixel),
        baseColor,
      );
      metallicRoughness.data[to + 1] = 255 - specularImage.data[specularPixel + 3];
      metallicRoughness.data[to + 2] = metallic * 255;
      metallicRoughness.data[to + 3] = 255;
      baseColor.multiplyScalar(255).toArray(base.data, to);
      base.data[to + 3] = diffuseImage.data[diffusePixel + 3];
    }
  }
  return {
    metallicRoughnessBlob: await createBlobFromImageData(metallicRoughness),
    baseColorBlob: await createBlobFromImageData(base),
  };
}

/** Where the pixel at a relative position begins: the two images may differ in size. */
function findPixel({ width, height }: PixelBuffer, x: number, y: number): number {
  return 4 * (Math.floor(y * height) * width + Math.floor(x * width));
}
