/*
 * Fetches the built-in image files and puts the resulting textures into shared slots that the rest
 * of the engine reads. A table pairs slots with paths and names, and one loader turns a row into a
 * texture; the hotspot and the user-interface image have loaders of their own. Fetching starts as
 * soon as a function is called, and the promises come back in a fixed order, whichever file
 * arrives first.
 */
import { fetchAssetBlob } from "../core/page/assets";
import * as builtIn from "../materials/builtInTextures";
import { GIFTexture } from "../textures/animated/gifTexture";
import { ORIGINAL_SIZE, type QeltTexture } from "../textures/qeltTexture";
import { ImageTexture } from "../textures/still/imageTexture";
import { SVGTexture } from "../textures/svg/svgTexture";
import { loadDefaultUiImage } from "../ui/model/defaultUiImage";

type DefaultTexture = readonly [slot: builtIn.BuiltInTexture, path: string, name: string];

const DEFAULT_IMAGE: DefaultTexture = [
  builtIn.DEFAULT_IMAGE_TEXTURE,
  "textures/default_image.png",
  "Image Texture",
];
/**
 * The row order is the order of the returned promises, and callers may pick a texture by its
 * index.
 */
const DEFAULT_TEXTURES: readonly DefaultTexture[] = [
  [builtIn.IMAGE_PLANE_TEXTURE, "images/addons/2d_image_plane.png", "Image Plane"],
  [builtIn.MATCAP_VIOLET_TEXTURE, "textures/matcap_shade.jpg", "Matcap violet"],
  [builtIn.MATCAP_WHITE_TEXTURE, "textures/matcap_shade_white.jpg", "Matcap white"],
  [builtIn.DEFAULT_NORMAL_MAP_TEXTURE, "textures/default_normal_map.png", "Normal Map"],
  DEFAULT_IMAGE,
  [builtIn.DEFAULT_ANIMATED_TEXTURE, "textures/default_animated_image.gif", "Animated Texture"],
  [
    builtIn.DEFAULT_ANIMATED_NORMAL_MAP_TEXTURE,
    "textures/default_animated_normal_map.gif",
    "Animated Texture",
  ],
  [builtIn.SHADOW_OPACITY_MAP_TEXTURE, "textures/shadow_plane_opacity.jpg", "Shadow plane opacity"],
];

/** Each texture becomes the process-wide default of its kind as soon as its file has arrived. */
async function loadTexture(assetsPath: string, [slot, path, name]: DefaultTexture): Promise<QeltTexture> {
  const file = await fetchAssetBlob(`${assetsPath}/${path}`);
  // The test is case-sensitive: a path ending in ".GIF" would become a still image.
  slot.texture = path.endsWith(".gif") ? new GIFTexture(file, name) : new ImageTexture(file, name);
  return slot.texture;
}

export function loadDefaultTextures(assetsPath: string): Promise<QeltTexture>[] {
  return DEFAULT_TEXTURES.map((row) => loadTexture(assetsPath, row));
}

/**
 * Called after loadDefaultTextures, this fetches the file again and puts a new texture object into
 * the same slot.
 */
export function loadDefaultImageTexture(assetsPath: string): Promise<QeltTexture> {
  return loadTexture(assetsPath, DEFAULT_IMAGE);
}

export async function loadDefaultHotspotImage(assetsPath: string): Promise<QeltTexture> {
  const file = await fetchAssetBlob(`${assetsPath}/images/svg/Hotspot.svg`);
  builtIn.DEFAULT_HOTSPOT_IMAGE.texture = new SVGTexture(file, "Defaut Hotspot.svg", null, ORIGINAL_SIZE);
  return builtIn.DEFAULT_HOTSPOT_IMAGE.texture;
}

/** A scene library takes the built-in textures as they are when it is made, so hosts wait for these first. */
export function getDefaultDataPromises(assetsPath: string): Promise<QeltTexture>[] {
  // Eight table rows come first, so the hotspot is at index 8 and the user-interface image at
  // index 9.
  return [
    ...loadDefaultTextures(assetsPath),
    loadDefaultHotspotImage(assetsPath),
    loadDefaultUiImage(assetsPath),
  ];
}
