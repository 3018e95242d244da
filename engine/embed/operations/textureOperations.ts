import type { Vector3Like } from "../../core/math";
import { getOrAdd } from "../../core/values/getOrAdd";
import {
  createCanvas,
  getImageDataFromCanvasElement,
  getReadableContext,
  type PixelBuffer,
} from "../../textures/image/pixelBuffers";
import type { QeltTexture } from "../../textures/qeltTexture";
import { ImageTexture } from "../../textures/still/imageTexture";
import type { ApiContext } from "../apiContext";

/** RGBA with 8 bits a channel. */
export interface ApiPixels {
  readonly image: ArrayBuffer;
  readonly width: number;
  readonly height: number;
}

export type ApiImage = Blob | ApiPixels;

/** In pixels of the base. The top keeps its proportions, so the height counts only without a width. */
interface Placement {
  readonly width?: number;
  readonly height?: number;
  readonly left?: number;
  readonly top?: number;
}

interface MapRequest {
  readonly baseTextureId: string;
  readonly topTextureId: string;
  readonly options?: Placement;
}

interface MapToColorRequest {
  /** From 0 to 255. */
  readonly color: Vector3Like;
  readonly baseTextureId?: string;
  readonly topTextureId: string;
  readonly options?: Placement & { readonly resolution?: number };
}

const DEFAULT_RESOLUTION = 1024;

function requireTexture({ app }: ApiContext, id: string, role = "Texture"): QeltTexture {
  const texture = app.library.textures.getById(id);
  if (!texture) throw new Error(`${role} with id "${id}" not found`);
  return texture;
}

function toPixelBuffer({ image, width, height }: ApiPixels): PixelBuffer {
  const data = new Uint8ClampedArray(image);
  if (data.length !== 4 * width * height)
    throw new Error(
      `An image of ${width} x ${height} pixels needs ${4 * width * height} bytes, not ${data.length}`,
    );
  return { data, width, height };
}

/** The texture stays while no material uses it, since the host holds its id. */
async function addImageTexture({ app }: ApiContext, source: Blob | PixelBuffer): Promise<string> {
  const texture = new ImageTexture(source, `texture_${Date.now()}`);
  texture.noCleanup = true;
  await app.whileAlive(texture.load());
  app.library.textures.add(texture);
  return texture.getDatabaseId();
}

/** Takes the top's pixels now, since it may be the base, and returns a function that draws them. */
function prepareTop(texture: QeltTexture, placement?: Placement): (target: CanvasRenderingContext2D) => void {
  const { width, height, left, top } = placement ?? {};
  const source = texture.getElement();
  const scale = (width && width / source.width) || (height && height / source.height) || 1;
  const scaled = createCanvas(Math.max(source.width * scale, 0), Math.max(source.height * scale, 0));
  if (scaled.width === 0 || scaled.height === 0) return () => {};
  getReadableContext(scaled).drawImage(source, 0, 0, scaled.width, scaled.height);
  return (target) => target.drawImage(scaled, left ?? 0, top ?? 0);
}

function markChanged({ app }: ApiContext, texture: QeltTexture): void {
  texture.resetDataURI();
  texture.textureChanged();
  app.renderer.requestRender();
}

export const textureOperations = {
  async getTextureData(
    context: ApiContext,
    { textureId }: { readonly textureId: string },
  ): Promise<ApiPixels> {
    const texture = requireTexture(context, textureId);
    await texture.load();
    const { data, width, height } = texture.getTextureImageData();
    if (!(data instanceof Uint8ClampedArray))
      throw new Error("Getting floating point image data is not supported");
    return { image: data.slice().buffer, width, height }; // a reply gives its buffers away
  },

  async setTextureData(
    context: ApiContext,
    { textureId, image }: { readonly textureId: string; readonly image: ApiImage },
  ): Promise<void> {
    const texture = requireTexture(context, textureId);
    if (!(texture instanceof ImageTexture))
      throw new Error("Texture data can only be set for image textures");
    if (image instanceof Blob) {
      await new ImageTexture(image).load(); // a file that can't be decoded must not replace a good one
      await texture.refreshBlob(image).load();
    } else {
      await texture.refreshImageData(toPixelBuffer(image), true);
    }
    context.app.renderer.requestRender();
  },

  /** Resolves with the new texture's id. */
  addTexture: (context: ApiContext, { image }: { readonly image: ApiImage }) =>
    addImageTexture(context, image instanceof Blob ? image : toPixelBuffer(image)),

  /** Always draws on the base as it was before the first call. */
  async mapTextures(
    context: ApiContext,
    { baseTextureId, topTextureId, options }: MapRequest,
  ): Promise<void> {
    const base = requireTexture(context, baseTextureId, "Base texture");
    const top = requireTexture(context, topTextureId, "Top texture");
    await Promise.all([base.load(), top.load()]);
    const canvas = base.getElement();
    const surface = getReadableContext(canvas);
    const snapshot = getOrAdd(context.baseTextures, baseTextureId, () =>
      surface.getImageData(0, 0, canvas.width, canvas.height),
    );
    const drawTop = prepareTop(top, options);
    surface.putImageData(snapshot, 0, 0);
    drawTop(surface);
    markChanged(context, base);
  },

  /** Draws the top on a coloured square. Resolves with the id of the base that it overwrote, or of a new texture. */
  async mapTextureToColor(context: ApiContext, request: MapToColorRequest): Promise<string> {
    const { color, baseTextureId, topTextureId, options } = request;
    const top = requireTexture(context, topTextureId, "Top texture");
    const base = context.app.library.textures.getById(baseTextureId ?? "");
    await Promise.all([base?.load(), top.load()]);
    const side = options?.resolution ?? DEFAULT_RESOLUTION;
    const square = getReadableContext(createCanvas(side, side));
    square.fillStyle = `rgb(${color.x} ${color.y} ${color.z})`;
    square.fillRect(0, 0, side, side);
    prepareTop(top, options)(square);
    if (!base) return addImageTexture(context, getImageDataFromCanvasElement(square.canvas));
    getReadableContext(base.getElement()).putImageData(square.getImageData(0, 0, side, side), 0, 0);
    markChanged(context, base);
    return base.getDatabaseId();
  },
};
