/*
 * Holds the table that says, for each kind of texture, which settings go into its node, what size
 * is counted for it and how it is made again from stored data. Kinds with a source file have
 * `fromFile`, while the two gradients have `fromSettings` and need no binary. The serializer looks
 * an entry up by the texture's type, saves through `writeSettings` and `getSize`, and loads by
 * passing one `StoredTexture` to the entry's factory. Before that it drops a resolution that
 * `isStoredResolution` refuses, so factories must cope with an undefined one.
 */
import { Vector2, Vector3 } from "../../core/math";
import { GIFTexture } from "../../textures/animated/gifTexture";
import { LottieTexture } from "../../textures/animated/lottieTexture";
import { MP4Texture } from "../../textures/animated/mp4Texture";
import type { ColorItem, GradientTexture } from "../../textures/gradients/gradientTexture";
import { LinearGradientTexture } from "../../textures/gradients/linearGradientTexture";
import { RadialGradientTexture } from "../../textures/gradients/radialGradientTexture";
import { HDRImageTexture } from "../../textures/hdr/hdrImageTexture";
import { MAX_DRAWN_SIDE } from "../../textures/image/pixelBuffers";
import { ORIGINAL_SIZE, type QeltTexture, type TextureType } from "../../textures/qeltTexture";
import { FigmaFrameTexture } from "../../textures/still/figmaFrameTexture";
import { ImageTexture } from "../../textures/still/imageTexture";
import { SVGTexture } from "../../textures/svg/svgTexture";
import type { NodeRecord } from "../nodeRecord";
import { deserializeVector2, serializeVector2, serializeVector3 } from "../records/valueEncodings";

interface ColorItemRecord {
  /**
   * Missing components are read as 0.5 one by one, so `[1, 0]` gives (1, 0, 0.5).
   */
  readonly color?: readonly number[];
  readonly position: readonly number[];
}

interface TextureSettingsRecord {
  /** -1 for the size of the source. */
  readonly resolution?: number;
  readonly figmaFrameUrl?: string;
  /** -1 for a muted video. */
  readonly volume?: number;
  readonly colorItems?: readonly ColorItemRecord[];
}

export interface TextureNode extends Omit<NodeRecord, "referenceDependencies"> {
  readonly type: TextureType;
  readonly name: string;
  readonly settings?: TextureSettingsRecord;
  /**
   * Present for kinds whose format says so in `has`; for the others the key is left out of the
   * node, not written as an empty list.
   */
  referenceDependencies?: string[];
  readonly isNormalMap?: boolean;
}

/** What the constructors of textures take. */
interface StoredTexture extends TextureSettingsRecord {
  readonly id: string;
  readonly name: string;
  readonly instanceId?: string | null;
  readonly isNormalMap?: boolean;
}

interface CommonFormat<Texture> {
  /**
   * Without it the node gets no `settings` key, as for GIF.
   */
  writeSettings?(texture: Texture): TextureSettingsRecord;
  /** Keys that only the nodes of some kinds have. */
  readonly has?: "isNormalMap" | "referenceDependencies";
  /** For the statistics of a save. */
  getSize(texture: Texture): { readonly width: number; readonly height: number };
}

/** A kind whose source is a file, the one binary of its node. */
interface FileFormat<Texture> extends CommonFormat<Texture> {
  /** Without one, it is detected from the file's first bytes. */
  readonly mimeType?: string;
  fromFile(file: Blob, stored: StoredTexture): Texture;
}

/** A kind that is drawn from its settings. */
interface DrawnFormat<Texture> extends CommonFormat<Texture> {
  /**
   * The serializer tells the two sorts of format apart by the presence of this key, so a file
   * format must not define it.
   */
  fromSettings(stored: StoredTexture): Texture;
}

export type TextureFormat<Texture = QeltTexture> = FileFormat<Texture> | DrawnFormat<Texture>;

/** Anything else is damage, and gives way to the default of the image's kind. -1 stands for the original size. */
export function isStoredResolution(stored: unknown): boolean {
  // The type check refuses a string such as "256", and NaN fails the comparisons. Both bounds are
  // included, and 0 passes too, which is why the SVG entry deals with 0 itself.
  return typeof stored === "number" && stored >= ORIGINAL_SIZE && stored <= MAX_DRAWN_SIDE;
}

const writeResolution = ({ resolution }: QeltTexture) => ({ resolution });
const getSquare = (side: number) => ({ width: side, height: side });
const getResolutionSquare = ({ resolution }: QeltTexture) => getSquare(resolution);
const getRescaledSize = (texture: QeltTexture) => texture.getRescaledResolution();
const getOriginalSize = (texture: QeltTexture) => texture.getOriginalSize();

const GREY = 0.5;

function readColorItem({ color, position }: ColorItemRecord): ColorItem {
  // `??` keeps a stored 0, which `||` would turn into grey.
  return {
    color: new Vector3(color?.[0] ?? GREY, color?.[1] ?? GREY, color?.[2] ?? GREY),
    position: deserializeVector2(new Vector2(), position),
  };
}

/**
 * Builds the entry for both gradient classes, which take the same arguments in the same order and
 * differ just in the class that is constructed.
 */
function gradientFormat(
  Gradient: typeof LinearGradientTexture | typeof RadialGradientTexture,
): DrawnFormat<GradientTexture> {
  return {
    writeSettings: (texture) => ({
      resolution: texture.resolution,
      colorItems: texture.getColorItems().map(({ color, position }) => ({
        color: serializeVector3(color),
        position: serializeVector2(position),
      })),
    }),
    getSize: (texture) => getSquare(texture.getUsedResolution()),
    // A node without `colorItems` passes undefined on instead of an empty list, so the constructor
    // can tell that no stops were stored.
    fromSettings: ({ colorItems, name, id, resolution, instanceId }) =>
      new Gradient(colorItems?.map(readColorItem), name, id, resolution, instanceId),
  };
}

/** How each kind of texture is stored. */
export const TEXTURE_FORMATS: Readonly<Record<TextureType, TextureFormat>> = {
  IMAGE: {
    writeSettings: writeResolution,
    has: "isNormalMap",
    getSize: getRescaledSize,
    // No MIME type is fixed here, since an image can come in several encodings; the type found in
    // the file's bytes is kept.
    fromFile: (file, { name, id, resolution, isNormalMap, instanceId }) =>
      new ImageTexture(file, name, id, resolution, isNormalMap, instanceId),
  },
  FIGMA_FRAME: {
    // The URL comes before the resolution because the round trip test compares nodes as JSON text,
    // where the order of keys counts.
    writeSettings: (texture: FigmaFrameTexture) => ({
      figmaFrameUrl: texture.getFigmaFrameUrl(),
      resolution: texture.resolution,
    }),
    has: "referenceDependencies",
    getSize: getRescaledSize,
    // The constructor takes the URL and not the file, so the stored file is put in afterwards, and
    // the result of `refreshBlob` is what the loader gets.
    fromFile: (file, { figmaFrameUrl = "", name, id, resolution, instanceId }) =>
      new FigmaFrameTexture(figmaFrameUrl, name, id, resolution, instanceId).refreshBlob(file),
  },
  SVG: {
    writeSettings: writeResolution,
    getSize: getResolutionSquare,
    mimeType: "image/svg+xml",
    // `||` is meant here: a stored 0 passes the range check but is no usable size, so 0 and
    // undefined both become the original size, while 256 stays 256.
    fromFile: (file, { name, id, resolution, instanceId }) =>
      new SVGTexture(file, name, id, resolution || ORIGINAL_SIZE, instanceId),
  },
  LOTTIE: {
    writeSettings: writeResolution,
    getSize: getResolutionSquare,
    mimeType: "application/json",
    fromFile: (file, { name, id, resolution, instanceId }) =>
      new LottieTexture(file, name, id, resolution, instanceId),
  },
  GIF: {
    has: "isNormalMap",
    getSize: getOriginalSize,
    mimeType: "image/gif",
    // GIF nodes store no settings, so no resolution is passed; the statistics use the original
    // size.
    fromFile: (file, { name, id, instanceId, isNormalMap }) =>
      new GIFTexture(file, name, id, instanceId, isNormalMap),
  },
  MP4: {
    writeSettings: (texture: MP4Texture) => ({ volume: texture.getVolume() }),
    getSize: getOriginalSize,
    mimeType: "video/mp4",
    // `??` keeps a stored volume of 0, and a node without a volume loads as muted, -1.
    fromFile: (file, { name, id, instanceId, volume }) =>
      new MP4Texture(file, name, id, instanceId, volume ?? -1),
  },
  LINEAR_GRADIENT: gradientFormat(LinearGradientTexture),
  RADIAL_GRADIENT: gradientFormat(RadialGradientTexture),
  HDR: {
    writeSettings: writeResolution,
    getSize: getResolutionSquare,
    // With no `mimeType` in this entry, the file arrives with a detected type. Wrapping it in a
    // new blob sets the type to `application/zip` whatever was detected, and leaves the bytes as
    // they are.
    fromFile: (file, { name, id, resolution, instanceId }) =>
      new HDRImageTexture(new Blob([file], { type: "application/zip" }), name, id, resolution, instanceId),
  },
};
