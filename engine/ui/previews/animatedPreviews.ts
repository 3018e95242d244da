// Page elements that show an animated texture, and stay in step with the texture's own clock.
import { TextureLibrary } from "../../library/collections/textureLibrary";
import type { AnimatedTexture } from "../../textures/animated/animatedTexture";
import { GIFTexture } from "../../textures/animated/gifTexture";
import { Lottie, type LottieAnimation } from "../../textures/animated/lottie";
import { LottieTexture } from "../../textures/animated/lottieTexture";
import { type TextureChange, TextureChangeType } from "../../textures/qeltTexture";
import {
  type TextureConfig,
  type TextureConfigChange,
  TextureConfigChangeType,
} from "../../textures/settings/textureConfig";
import { createElement } from "../framework/markup";

type AnimatedPreview = HTMLCanvasElement | LottieAnimation;

/**
 * Maps a texture to the slots that show it, and each slot to its preview. The map belongs to the
 * library and is shared, not copied. A texture has an entry exactly as long as this module listens
 * to its frames.
 */
const registry = TextureLibrary.cashedAnimatedTextures as Map<
  AnimatedTexture,
  Map<TextureConfig, AnimatedPreview>
>;

/** A slot has one preview at most. */
export function registerAnimatedPreview(
  texture: AnimatedTexture,
  slot: TextureConfig,
  preview: AnimatedPreview,
): void {
  // Has to come first: the slot may still be filed under another texture, and its listener would
  // otherwise be connected a second time.
  unregisterAnimatedPreview(slot);
  // Connects once for a texture, however many slots show it. The check must precede the `set`
  // below, after which the texture is always present.
  if (!registry.has(texture)) texture.sigChange.connect(onAnimatedTextureFrame);
  registry.set(texture, (registry.get(texture) ?? new Map()).set(slot, preview));
  slot.sigChange.connect(onPreviewConfigChange);
}

export function unregisterAnimatedPreview(slot: TextureConfig): void {
  // The slot doesn't tell which texture it was filed under, and its own texture may have changed
  // by now, so the search goes through the entries.
  for (const [texture, previews] of registry) {
    if (!previews.delete(slot)) continue;
    slot.sigChange.disconnect(onPreviewConfigChange);
    // Other slots still show this texture, so its frame listener has to stay.
    if (previews.size > 0) return;
    registry.delete(texture);
    texture.sigChange.disconnect(onAnimatedTextureFrame);
    return;
  }
}

function onPreviewConfigChange({ tc, type }: TextureConfigChange): void {
  // The preview shows the former texture and would go on following its clock.
  if (type === TextureConfigChangeType.TEXTURE) unregisterAnimatedPreview(tc);
}

function onAnimatedTextureFrame({ self, type }: TextureChange): void {
  if (type !== TextureChangeType.FRAME) return;
  const texture = self as AnimatedTexture;
  // The signal may still arrive for a texture without an entry, for which the loop has nothing to
  // do.
  for (const preview of registry.get(texture)?.values() ?? []) showCurrentFrame(texture, preview);
}

function showCurrentFrame(texture: AnimatedTexture, preview: AnimatedPreview): void {
  if (preview instanceof HTMLCanvasElement) {
    const context = preview.getContext("2d");
    // Drawing blends with what is there, so the transparent parts of a GIF frame would let the
    // previous frame show through.
    if (texture instanceof GIFTexture) context?.clearRect(0, 0, preview.width, preview.height);
    context?.drawImage(texture.getElement(), 0, 0);
  } else if (texture instanceof LottieTexture) {
    // The player has no clock of its own here: it is set to the frame that the texture has
    // reached, or to 0 while there is no data.
    preview.setCurrentRawFrameValue(texture.getLottieData()?.currentRawFrame ?? 0);
  }
}

export async function createLottiePreviewElement(
  texture: LottieTexture,
  slot: TextureConfig,
  animate: boolean,
): Promise<HTMLElement> {
  // The animation data is read right after this, so the file has to be loaded by then.
  await texture.load();
  const animationData = texture.getLottieJsonData();
  if (animationData === null) throw new Error(`The file of "${texture.getName()}" holds no animation`);
  const container = document.createElement("lottie-player");
  // The container takes the size that the animation itself declares.
  Object.assign(container.style, { width: `${animationData.w}px`, height: `${animationData.h}px` });
  // `autoplay` is off because the frames come from the texture, through `showCurrentFrame`.
  const player = await Lottie.Instance.loadAnimation({
    container,
    animationData,
    renderer: "svg",
    loop: true,
    autoplay: false,
  });
  // Takes it off the player's global clock, which would keep it alive for ever.
  player.triggerEvent("destroy", { target: player } as never);
  // Without `animate` nothing is registered, so frames of the texture don't reach this player.
  if (animate) registerAnimatedPreview(texture, slot, player);
  return container;
}

export async function createVideoPreviewElement(
  texture: AnimatedTexture,
  slot: TextureConfig,
): Promise<HTMLCanvasElement> {
  await texture.load();
  // The canvas gets the pixel size of the texture's element, as frames are drawn unscaled at 0, 0.
  // The style then stretches it to its parent, with the slot's fit.
  const { width, height } = texture.getElement();
  const canvas = Object.assign(createElement("canvas"), { width, height });
  Object.assign(canvas.style, { objectFit: slot.mapping.objectFit, width: "100%", height: "100%" });
  // Fills the canvas at once; otherwise it would stay blank until the texture's next frame, which
  // may not come while it is paused.
  showCurrentFrame(texture, canvas);
  registerAnimatedPreview(texture, slot, canvas);
  return canvas;
}

export async function createGifPreviewElement(
  texture: AnimatedTexture,
  slot: TextureConfig,
  animate: boolean,
): Promise<HTMLElement> {
  // A moving GIF needs the same canvas as a video. The still one is an image that is not
  // registered.
  if (animate) return createVideoPreviewElement(texture, slot);
  return Object.assign(createElement("img"), { src: await texture.getDataUri() });
}

/** The preview that suits the texture's kind. Videos always play. */
export function createAnimatedPreviewElement(
  texture: AnimatedTexture,
  slot: TextureConfig,
  animate: boolean,
): Promise<HTMLElement> {
  // What is neither Lottie nor GIF is taken for a video, for which `animate` is ignored.
  if (texture instanceof LottieTexture) return createLottiePreviewElement(texture, slot, animate);
  if (texture instanceof GIFTexture) return createGifPreviewElement(texture, slot, animate);
  return createVideoPreviewElement(texture, slot);
}
