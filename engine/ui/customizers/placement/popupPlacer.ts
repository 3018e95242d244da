import type { Vector2Like } from "../../../core/math";
import { Hotspot } from "../../../objects/hotspot/hotspot";
import type { Viewport } from "../../../render/viewport";
import type { Plugin } from "../../../scene/plugin/plugin";
import type { Customizer } from "../../model/widgets/customizer";
import type { CustomizerSettings } from "../../model/widgets/customizerSettings";
import type { WebCompPopup } from "../../panels/webCompPopup";
import { CUSTOMIZER_MODE } from "../customizerMode";
import { isDocked } from "../styling/cssValues";
import { applyCustomizerShadowAndBlur } from "../styling/stylePasses";
import {
  applyCounterScale,
  applyMargin,
  applyScrolling,
  type Box,
  getClearPosition,
  getContentHeight,
  getPaintScale,
  getPositionVectorByAnchor,
} from "./anchorRules";
import { type CanvasPoint, projectToCanvas, type XRView } from "./canvasProjection";

/** What an interaction has opened a panel at. */
export type PlacementTarget = Plugin | "POINTER";

export interface Panel {
  readonly customizer: Customizer;
  readonly popup: WebCompPopup;
}

type Anchor = Vector2Like & Partial<CanvasPoint>;

export interface PlacementOptions {
  /** Measured when it is missing. */
  readonly paintScale?: number;
  /** Leaves the transition, shadow and blur as they are. */
  readonly skipEffects?: boolean;
}

/** Whether a panel shows between its widgets. */
function isSeen(settings: CustomizerSettings): boolean {
  const { backgroundEnabled, backgroundOpacity, borderColorEnabled, blurEnabled } = settings;
  return (backgroundEnabled && backgroundOpacity > 0) || borderColorEnabled || blurEnabled;
}

/** Places popups on the canvas: at one of nine positions, at an object, or at the pointer. */
export class PopupPlacer {
  readonly positionRelativeToInteraction = new Map<Customizer, PlacementTarget>();
  /** From 0 to 1, from the top left corner of the canvas. */
  pointer: Vector2Like = { x: 0, y: 0 };
  xrView: XRView | null = null;
  /** The customizers whose marker has been before the camera since they were opened at it. */
  readonly metMarkers = new WeakSet<Customizer>();
  /** The customizers whose last placement had a target. */
  private readonly anchored = new WeakSet<Customizer>();
  private readonly pendingEffects = new Map<WebCompPopup, Customizer>();
  private effectsTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly canvas: HTMLElement,
    public viewport: Viewport,
    private readonly getOperationMode: () => CUSTOMIZER_MODE,
    private readonly getPanels: () => Iterable<Panel>,
  ) {}

  /** Measures all popups before it moves any, so that a frame costs one layout however many there are. */
  place(panels: readonly Panel[], { paintScale, skipEffects }: PlacementOptions = {}): void {
    const shown = panels.filter(({ popup }) => popup.isVisible());
    if (shown.length === 0) return;
    for (const panel of shown) this.prepare(panel, skipEffects);

    const canvasSize = this.getCanvasSize();
    const measured = this.xrView ? 1 : (paintScale ?? getPaintScale(this.canvas));
    const scale = measured > 0 && Number.isFinite(measured) ? measured : 1;
    const boxes = shown.map(({ popup }) => popup.element().getBoundingClientRect());
    const contentHeights = shown.map(({ popup }) => getContentHeight(popup.element()));

    const isAtObject = ({ customizer }: Panel) =>
      (this.positionRelativeToInteraction.get(customizer) ?? "POINTER") !== "POINTER";
    const others = shown.some(isAtObject) && !this.xrView ? this.measureScreenPlaced(scale) : [];

    shown.forEach((panel, index) => {
      const { customizer, popup } = panel;
      const { x, y, width, height } = boxes[index];
      if (!(x || y || width || height)) return; // not laid out
      const size = { x: width / scale, y: height / scale };
      const anchor = this.getAnchor(customizer, canvasSize);
      popup.style.visibility = this.hasLostMarker(customizer, anchor) ? "hidden" : "";
      const position = getPositionVectorByAnchor(canvasSize, customizer.settings, size, anchor);
      const isFree = !anchor || !isAtObject(panel);
      popup.updatePosition(
        canvasSize,
        isFree ? position : getClearPosition(canvasSize, position, size, others),
        size,
      );
      applyCounterScale(popup, customizer.settings, scale);
      // This may change the size, which has the popup placed again.
      applyScrolling(popup, customizer.settings, contentHeights[index], canvasSize.y * scale);
    });
  }

  dispose(): void {
    clearTimeout(this.effectsTimer);
    this.pendingEffects.clear();
    this.positionRelativeToInteraction.clear();
  }

  private prepare({ customizer, popup }: Panel, skipEffects = false): void {
    const wasAnchored = this.anchored.has(customizer);
    const isAnchored = this.positionRelativeToInteraction.has(customizer);
    // The jump between a place on the screen and one at a target isn't animated.
    if (wasAnchored !== isAnchored) popup.style.transition = "unset";
    if (isAnchored) this.anchored.add(customizer);
    else this.anchored.delete(customizer);
    applyMargin(popup, customizer.settings);
    if (wasAnchored || skipEffects) return;
    if (this.pendingEffects.size === 0) this.effectsTimer = setTimeout(() => this.restoreEffects());
    this.pendingEffects.set(popup, customizer);
  }

  private restoreEffects(): void {
    for (const [popup, { settings }] of this.pendingEffects) {
      if (popup.isDisposed()) continue;
      popup.element().getBoundingClientRect(); // commits the new position while the transition is still off
      applyCustomizerShadowAndBlur(popup, settings, this.getOperationMode());
    }
    this.pendingEffects.clear();
  }

  private getCanvasSize(): Vector2Like {
    if (!this.xrView) return { x: this.canvas.clientWidth, y: this.canvas.clientHeight };
    const { z: width, w: height } = this.xrView.viewport;
    return { x: width / devicePixelRatio, y: height / devicePixelRatio };
  }

  /** The boxes of the floating panels that one sees at a place of their own, relative to the canvas. */
  private measureScreenPlaced(scale: number): Box[] {
    const origin = this.canvas.getBoundingClientRect();
    return [...this.getPanels()].flatMap(({ customizer, popup }) => {
      const { settings } = customizer;
      if (this.positionRelativeToInteraction.has(customizer) || isDocked(settings) || !isSeen(settings))
        return [];
      const { left, top, right, bottom } = popup.element().getBoundingClientRect();
      if (!popup.isVisible() || left === right) return [];
      const toCanvas = (x: number, y: number) => ({
        x: (x - origin.left) / scale,
        y: (y - origin.top) / scale,
      });
      return { min: toCanvas(left, top), max: toCanvas(right, bottom) };
    });
  }

  /** A card hides while its marker is behind the camera. One opened at such a marker stays. */
  private hasLostMarker(customizer: Customizer, anchor: Anchor | null): boolean {
    const target = this.positionRelativeToInteraction.get(customizer);
    if (anchor === null || !(target instanceof Hotspot) || isDocked(customizer.settings)) return false;
    if (!anchor.isBehindCamera) this.metMarkers.add(customizer);
    return !!anchor.isBehindCamera && this.metMarkers.has(customizer);
  }

  private getAnchor(customizer: Customizer, canvasSize: Vector2Like): Anchor | null {
    const target = this.positionRelativeToInteraction.get(customizer);
    if (!target || this.getOperationMode() === CUSTOMIZER_MODE.EDIT) return null;
    if (target === "POINTER") return { x: this.pointer.x * canvasSize.x, y: this.pointer.y * canvasSize.y };
    return projectToCanvas(target, this.viewport, canvasSize.x, this.xrView);
  }
}
