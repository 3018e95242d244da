import { fetchAssetBlob } from "../../core/page/assets";
import { SVGTexture } from "../../textures/svg/svgTexture";

/** What image widgets without an image show; null until it was loaded. */
export let defaultUiImage: SVGTexture | null = null;

/** Doesn't wait for the image to be decoded. */
export async function loadDefaultUiImage(assetsPath: string): Promise<SVGTexture> {
  const file = await fetchAssetBlob(`${assetsPath}/images/svg/defaultUiImage.svg`);
  defaultUiImage = new SVGTexture(file, "Orbiden_default_image");
  return defaultUiImage;
}
