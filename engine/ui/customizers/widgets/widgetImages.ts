import type { MaterialInterface } from "../../../materials/materialInterface";
import { AnimatedTexture } from "../../../textures/animated/animatedTexture";
import { GIFTexture } from "../../../textures/animated/gifTexture";
import { type QeltTexture, TextureType } from "../../../textures/qeltTexture";
import type { TextureConfig } from "../../../textures/settings/textureConfig";
import { SVGTexture } from "../../../textures/svg/svgTexture";
import { WebCompData } from "../../elements/vocabulary";
import { createAnimatedPreviewElement, unregisterAnimatedPreview } from "../../previews/animatedPreviews";
import { getSlotFilter } from "../../previews/textureConfigUi";
import { CUSTOMIZER_MODE } from "../customizerMode";
import { markAsTarget } from "../styling/styleTargets";

/** The URL of a still image, or an element that plays an animated one. */
type ImageContent = string | HTMLElement;

const FILTERED_TYPES: readonly string[] = [TextureType.IMAGE, TextureType.SVG, TextureType.FIGMA_FRAME];
const { UNIQUE_SETTINGS, DIMENSIONS, BORDER, BORDER_RADIUS } = WebCompData;

export function getImageStyle(texture: QeltTexture | null, slot: TextureConfig) {
  const isFiltered = texture !== null && FILTERED_TYPES.includes(texture.type);
  return { objectFit: slot.mapping.objectFit, filter: isFiltered ? getSlotFilter(slot) : "" };
}

/**
 * Loads the contents of image widgets and swatches. Panels are rebuilt for every change of a variable, so it remembers
 * what each holder shows and loads nothing twice.
 */
export class WidgetImages {
  /** By holder, the inputs of its latest request. */
  private requests = new WeakMap<object, readonly unknown[]>();
  private readonly animatedSlots = new Set<TextureConfig>();

  constructor(
    private readonly createMaterialCanvas: (material: MaterialInterface) => Promise<HTMLCanvasElement>,
    private readonly getOperationMode: () => CUSTOMIZER_MODE,
  ) {}

  /** Calls `place` unless the holder shows the texture already, or has asked for something else in the meantime. */
  async show(
    holder: object,
    texture: QeltTexture,
    slot: TextureConfig,
    place: (content: ImageContent) => void,
  ): Promise<void> {
    const animate = this.getOperationMode() === CUSTOMIZER_MODE.VIEW;
    const isAnimated = texture instanceof AnimatedTexture;
    const inputs = [texture, slot, isAnimated ? animate : texture.getRevision()];
    if (!this.begin(holder, inputs)) return;
    try {
      const content = await this.load(texture, slot, animate);
      if (this.requests.get(holder) === inputs) place(content);
      else if (!this.animatedSlots.has(slot)) unregisterAnimatedPreview(slot);
    } catch (error) {
      console.warn(`Failed to show the image "${texture.getName()}":`, error);
    }
  }

  /** As `show`, with a rendered thumbnail of the material. */
  async showMaterial(
    holder: object,
    material: MaterialInterface,
    place: (url: string) => void,
  ): Promise<void> {
    const inputs = [material, material.revision];
    if (!this.begin(holder, inputs)) return;
    try {
      const canvas = await this.createMaterialCanvas(material);
      if (this.requests.get(holder) === inputs) place(canvas.toDataURL("image/png"));
    } catch (error) {
      if (this.requests.get(holder) !== inputs) return;
      this.requests.delete(holder);
      console.error("Error in Material Thumbnailer: ", error);
    }
  }

  /** Drops pending requests and stops the animated previews. */
  dispose(): void {
    this.requests = new WeakMap();
    for (const slot of this.animatedSlots) unregisterAnimatedPreview(slot);
    this.animatedSlots.clear();
  }

  private begin(holder: object, inputs: readonly unknown[]): boolean {
    if (this.requests.get(holder)?.every((input, index) => input === inputs[index])) return false;
    this.requests.set(holder, inputs);
    return true;
  }

  private async load(texture: QeltTexture, slot: TextureConfig, animate: boolean): Promise<ImageContent> {
    if (texture instanceof SVGTexture) {
      await texture.load();
      return texture.getObjectUrl();
    }
    if (!(texture instanceof AnimatedTexture)) return texture.getDataUri();
    if (texture instanceof GIFTexture && !animate) {
      texture.changeFrame(0);
      return texture.getDataUri();
    }
    this.animatedSlots.add(slot);
    const element = await createAnimatedPreviewElement(texture, slot, animate);
    Object.assign(element.style, { display: "block", width: "100%", height: "100%" });
    return markAsTarget(element, UNIQUE_SETTINGS, DIMENSIONS, BORDER, BORDER_RADIUS);
  }
}
