/*
 * Turns a customizer into a popup in the page and keeps that popup stacked, styled and placed.
 * `renderPopup` builds the widgets, creates or reuses the popup, puts it into the floating or the
 * docked wrapper and places it last. Most lookups go through one map of panels by customizer id.
 * Interaction requests show or hide popups and may bind them to the pointer or an object; these
 * targets live in the placer, and `updatePopupsOnPreRender` reads them to let the popups follow.
 * `dispose` only forgets the interaction state, while `release` takes everything out of the page.
 */
import { debounce } from "../../core/async/debounce";
import { Listeners } from "../../core/listeners";
import type { Matrix4, Vector2Like, Vector4 } from "../../core/math";
import { STATE_USER_INTERFACE_FIELDS } from "../../core/model/stateFields";
import { Signal } from "../../core/signal";
import type { UiRequest } from "../../interactions/runtime/requests";
import type { SceneLibrary } from "../../library/sceneLibrary";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { MaterialThumbnailer } from "../../render/thumbnails/materialThumbnailer";
import type { Viewport } from "../../render/viewport";
import { Plugin } from "../../scene/plugin/plugin";
import type { Container } from "../framework/container";
import { createElement } from "../framework/markup";
import type { UserInterface } from "../model/userInterface";
import { Customizer } from "../model/widgets/customizer";
import { DOCKING_REGION, type DockedUIsWrapper } from "../panels/dockedUisWrapper";
import type { WebCompPopup } from "../panels/webCompPopup";
import type { CUSTOMIZER_MODE } from "./customizerMode";
import { getPaintScale, hasPaintScaleChanged } from "./placement/anchorRules";
import { type Panel, type PlacementOptions, PopupPlacer } from "./placement/popupPlacer";
import { isDocked } from "./styling/cssValues";
import { postCustomCss } from "./styling/customCss";
import { PanelFonts } from "./styling/fontFaces";
import { createCustomizerPopup } from "./widgets/createCustomizerPopup";
import { CustomizerBuilder } from "./widgets/customizerBuilder";
import { CustomizerEventBinder, type LoggerGetter } from "./widgets/customizerEventBinder";
import { fitTexts, type WidgetText } from "./widgets/widgetTexts";

export interface FuiControllerOptions {
  readonly library: SceneLibrary;
  /** Holds the floating popups, over the canvas. */
  readonly popupWrapper: Container<WebCompPopup>;
  readonly dockedWrapper: DockedUIsWrapper<WebCompPopup>;
  readonly materialThumbnailer: Pick<MaterialThumbnailer, "sigInit" | "createRender">;
  readonly viewport: Viewport;
  readonly canvas: HTMLCanvasElement;
  readonly getOperationMode: () => CUSTOMIZER_MODE;
  readonly isInitialized: () => boolean;
  readonly getLogger?: LoggerGetter;
  /** Begins the names of font faces, which the whole page sees. Empty in a page of the viewer's own. */
  readonly fontPrefix: string;
}

const FLOATING_LEVEL = 40;
const DOCKED_LEVEL = 4;

export function getDockingRegionByPosition(position: string): DOCKING_REGION {
  return Object.values(DOCKING_REGION).find((region) => region === position) ?? DOCKING_REGION.LEFT;
}

/**
 * A selector doesn't look inside shadow roots, so each element's root is searched on its own, and
 * only its first label is taken. Two widgets labelled Oak and Pine give two lines, and elements
 * without a shadow root or label add nothing.
 */
const readTexts = (popup: WebCompPopup): string =>
  [...popup.element().querySelectorAll("*")]
    .flatMap(({ shadowRoot }) => shadowRoot?.querySelector(".qelt-text_label")?.textContent ?? [])
    .join("\n");

/** Owns the popups of the customizers: builds, docks, stacks, shows and places them. */
export class FuiController {
  /** The customizers that close at a click elsewhere. */
  readonly closeOnCanvasClick = new Set<UserInterface>();
  /** Emits before the popups are placed for a frame. */
  readonly sigPreRender = new Signal();
  readonly sigVisibilityChange = new Signal<{ readonly customizerId: string; readonly value: boolean }>();
  private readonly fonts: PanelFonts;
  private readonly builder: CustomizerBuilder;
  private readonly binder: CustomizerEventBinder;
  private readonly placer: PopupPlacer;
  /** By customizer id. */
  private readonly panels = new Map<string, Panel>();
  /** By customizer id. */
  private readonly longTexts = new Map<string, WidgetText[]>();
  private readonly queuedRequests = new Set<UiRequest>();
  private readonly connections = new Listeners();
  /** Fonts and images arrive after a build and change the size of their popup. */
  private readonly sizeObserver = new ResizeObserver(() => {
    // Placing can resize a popup, which isn't allowed inside the observer's callback.
    cancelAnimationFrame(this.resizeFrame);
    this.resizeFrame = requestAnimationFrame(() => this.placer.place([...this.panels.values()]));
  });
  private resizeFrame = 0;
  /** Has screen readers read a card that opens elsewhere than at the focus. */
  private readonly openedText = Object.assign(createElement("p"), { role: "status" });
  /** Whoever reads the page line by line would find the text here again. */
  private readonly clearOpenedText = debounce<void>(() => this.openedText.replaceChildren(), 3000);
  /**
   * The scale for which the popups without a target were last placed, null before that and after
   * `dispose`.
   */
  private lastPaintScale: number | null = null;

  constructor(private readonly options: FuiControllerOptions) {
    const { library, dockedWrapper, canvas, viewport, getOperationMode } = options;
    // The paragraph is hidden from sight but still laid out, because screen readers ignore an
    // element with `display: none`.
    this.openedText.style.cssText =
      "position: absolute; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%); white-space: nowrap";
    // Added while empty: screen readers announce changes to a status region that is already in the
    // page.
    options.popupWrapper.element().append(this.openedText);
    const createCanvas = (material: MaterialInterface) => this.createMaterialCanvas(material);
    this.fonts = new PanelFonts(options.fontPrefix);
    this.builder = new CustomizerBuilder(createCanvas, dockedWrapper.element(), getOperationMode, this.fonts);
    this.binder = new CustomizerEventBinder(library, getOperationMode, options.getLogger);
    // The placer gets a function, not a copy, so it sees popups that are added or removed later.
    this.placer = new PopupPlacer(canvas, viewport, getOperationMode, () => this.panels.values());
    this.binder.sigRequestPositionUpdate.connect(({ customizer, floatingUi }) =>
      this.updatePopupPosition(floatingUi, customizer),
    );
    const onInput = (event: Event) => {
      // Judged anew at each event: a finger sets it, while a mouse, a pen or a key clears it.
      this.binder.painter.isTouched = event instanceof PointerEvent && event.pointerType === "touch";
    };
    this.connections.on(window, ["pointerdown", "pointermove", "keydown"], onInput, { capture: true }); // the widgets stop it
    this.connections.connect(library.interactions.sigUiActionRequest, (request) => {
      if (options.isInitialized()) this.applyActionRequest(request);
      else this.queuedRequests.add(request);
    });
  }

  // Popups

  /** Builds or refreshes a popup. `order` comes from `getCustomizerOrder`. */
  renderPopup(customizer: Customizer, order: readonly string[], visible = false): void {
    const id = customizer.getDatabaseId();
    // The same project was opened again: the id is old, the customizer new.
    const former = this.panels.get(id)?.customizer;
    // Must come before the lookup below. Otherwise the new customizer would take over a popup
    // whose events are bound to the former one.
    if (former && former !== customizer) this.removePopup(former);

    const existing = this.getPopupById(id);
    const longTexts: WidgetText[] = [];
    const widgets = this.builder.build(customizer, existing, longTexts);
    this.longTexts.set(id, longTexts);
    // The settings may have changed from floating to docked or to another region. A new popup gets
    // there through `addPopup`.
    if (existing) this.changeCustomizerType(customizer, existing);
    const popup = createCustomizerPopup({
      popup: existing,
      customizer,
      widgets,
      visible,
      // Has to register the popup, since `fitTexts` and `setOrder` below find popups only through
      // the map of panels.
      onCreate: (created) => this.addPopup(customizer, created),
      mode: this.options.getOperationMode(),
    });
    this.fitTexts();
    this.binder.painter.repaint();
    this.setOrder(order);
    popup.setAttribute("selectedchild", "update");
    this.fonts.declare();
    postCustomCss(customizer.settings, popup, this.options.fontPrefix);
    // Placed after the steps that can change the popup's size, such as fitted texts, fonts and
    // custom CSS.
    this.updatePopupPosition(popup, customizer);
  }

  getPopupById(id: string): WebCompPopup | undefined {
    return this.panels.get(id)?.popup;
  }

  getAllPopups(): WebCompPopup[] {
    return [...this.options.popupWrapper.getItems(), ...this.options.dockedWrapper.getAllItems()];
  }

  /** The customizers that have a popup. */
  getCustomizers(): Customizer[] {
    // A new array, so callers may remove popups while they loop over it.
    return [...this.panels.values()].map(({ customizer }) => customizer);
  }

  removePopup(customizer: Customizer): void {
    // Done even without a popup, because a request may have been recorded before the first build.
    this.forgetRequest(customizer);
    const id = customizer.getDatabaseId();
    const popup = this.getPopupById(id);
    if (!popup) return;
    this.panels.delete(id);
    this.longTexts.delete(id);
    this.sizeObserver.unobserve(popup.element());
    this.options.popupWrapper.remove(popup, false);
    this.options.dockedWrapper.remove(popup);
    popup.dispose();
  }

  /** Moves the popup into the wrapper and region that its settings ask for. */
  changeCustomizerType({ settings }: Customizer, popup: WebCompPopup): void {
    const { popupWrapper, dockedWrapper } = this.options;
    if (isDocked(settings)) {
      const region = getDockingRegionByPosition(settings.position);
      if (dockedWrapper.contains(popup, region)) return;
      popupWrapper.remove(popup, false);
      dockedWrapper.add(popup, region);
    } else if (!popupWrapper.contains(popup)) {
      dockedWrapper.remove(popup);
      popupWrapper.add(popup);
    }
  }

  /** The first customizer is the topmost floating one, and the first of its docking region. */
  setOrder(order: readonly string[]): void {
    // With the order a, b, c, where a and c float and b is docked, a gets the z-index 40 + 3 - 0 =
    // 43, c gets 42, and b gets the CSS order 0 at level 4. The lowest possible floating level is
    // 41, above that of docked popups. Ids without a popup are skipped but still count in the
    // length.
    let [floating, docked] = [0, 0];
    for (const popup of order.flatMap((id) => this.getPopupById(id) ?? [])) {
      if (this.options.popupWrapper.contains(popup))
        popup.style.zIndex = String(FLOATING_LEVEL + order.length - floating++);
      else Object.assign(popup.style, { order: String(docked++), zIndex: String(DOCKED_LEVEL) });
    }
  }

  async createMaterialCanvas(material: MaterialInterface): Promise<HTMLCanvasElement> {
    return (await this.options.materialThumbnailer.createRender(material)).canvas;
  }

  // Requests of interactions

  applyActionRequest({ object: customizer, key, value, relativeTo, autoHide }: UiRequest): void {
    if (key !== STATE_USER_INTERFACE_FIELDS.VISIBILITY || !(customizer instanceof Customizer)) return;
    const { positionRelativeToInteraction: targets, metMarkers } = this.placer;
    metMarkers.delete(customizer);
    if (value) {
      if (autoHide) this.closeOnCanvasClick.add(customizer);
      // The target is recorded even if no popup exists yet, so it is there when a later
      // `renderPopup` places the popup. A request without a usable target clears the former one,
      // and the popup counts as placed on the screen again.
      if (relativeTo?.type === "POINTER") targets.set(customizer, "POINTER");
      else if (relativeTo?.data instanceof Plugin) targets.set(customizer, relativeTo.data);
      else targets.delete(customizer);
    } else this.forgetRequest(customizer);
    const popup = this.getPopupById(customizer.getDatabaseId())?.setVisible(value);
    // Only popups that open at an object are read out, not those at the pointer or without a
    // target.
    if (value && popup && targets.get(customizer) instanceof Plugin) {
      this.openedText.textContent = readTexts(popup);
      // Restarts the delay, so the text of a second card opened within three seconds is not
      // cleared too early.
      this.clearOpenedText();
    }
    this.placeCustomizers([customizer]);
  }

  /** Applies the requests that came before the customizers were started. */
  applyAllQueuingRequests(): void {
    // Copied and emptied first, so requests that arrive meanwhile are kept. The set keeps the
    // order of arrival: a show followed by a hide ends hidden.
    const requests = [...this.queuedRequests];
    this.queuedRequests.clear();
    for (const request of requests) this.applyActionRequest(request);
  }

  getFuisRelativeToPointer(): Customizer[] {
    const targets = this.placer.positionRelativeToInteraction;
    return [...targets.keys()].filter((customizer) => targets.get(customizer) === "POINTER");
  }

  /** The customizers that are anchored to objects. */
  getFuiInteractionPlacmentMap(): Map<Customizer, Plugin> {
    const entries = [...this.placer.positionRelativeToInteraction];
    return new Map(entries.flatMap(([customizer, at]) => (at === "POINTER" ? [] : [[customizer, at]])));
  }

  // Placement

  updatePopupPosition(
    popup: WebCompPopup | undefined,
    customizer: Customizer,
    options?: PlacementOptions,
  ): void {
    if (popup) this.placer.place([{ popup, customizer }], options);
    else console.error("no popup available");
  }

  /** Popups at a target follow it in every frame; the others only a change of the canvas's scale. */
  updatePopupsOnPreRender(): void {
    // In XR, or without floating popups, the scale isn't measured, and only popups with a target
    // are placed.
    const hasScale = !this.placer.xrView && this.options.popupWrapper.size() > 0;
    const paintScale = hasScale ? getPaintScale(this.options.canvas) : undefined;
    this.updatePopupsPositionByInteractions(paintScale);
    if (paintScale === undefined || !hasPaintScaleChanged(this.lastPaintScale, paintScale)) return;
    this.updateScreenPlacedPopupsPosition(paintScale);
    // Stored only when the popups were placed for it. Each frame is thus compared with the last
    // placement and not with the previous frame, so slow drift adds up until it counts.
    this.lastPaintScale = paintScale;
  }

  updatePopupsPositionByInteractions(paintScale?: number): void {
    this.placeCustomizers([...this.placer.positionRelativeToInteraction.keys()], { paintScale });
  }

  updateScreenPlacedPopupsPosition(paintScale: number): void {
    const targets = this.placer.positionRelativeToInteraction;
    // Docked popups are left to their region, and those with a target are handled by
    // `updatePopupsPositionByInteractions`.
    const onScreen = this.getCustomizers().filter((each) => !isDocked(each.settings) && !targets.has(each));
    this.placeCustomizers(onScreen, { paintScale, skipEffects: true });
  }

  updatePositionByMouseMove(): void {
    this.placeCustomizers(this.getFuisRelativeToPointer());
  }

  /** Takes a position from 0 to 1 across the canvas or, with `normalize`, client coordinates. */
  setLastMousePosition({ x, y }: Vector2Like, normalize = false): void {
    this.placer.pointer = normalize ? this.getNormalizedCanvasCoordinates(x, y) : { x, y };
  }

  getNormalizedCanvasCoordinates(x: number, y: number): Vector2Like {
    const { left, top, width, height } = this.options.canvas.getBoundingClientRect();
    // With a canvas that begins at 100 and is 800 wide, a client x of 500 gives 0.5. Points
    // outside the canvas give values below 0 or above 1.
    return { x: (x - left) / width, y: (y - top) / height };
  }

  setCanvasSize(): void {
    this.builder.onCanvasResize(this.getAllPopups());
    this.placer.place([...this.panels.values()]);
  }

  setActiveViewport(viewport?: Viewport): void {
    // Without a viewport the former one stays in use, and the signal is still emitted.
    if (viewport) this.placer.viewport = viewport;
    this.sigPreRender.emit();
  }

  updateXRView(
    viewMatrix: Matrix4,
    projectionMatrix: Matrix4,
    sceneTransformMatrix: Matrix4,
    viewport: Vector4,
  ): void {
    // As long as this is set, `updatePopupsOnPreRender` skips the paint scale, and with it the
    // popups without a target. `clearXRView` ends that.
    this.placer.xrView = { viewMatrix, projectionMatrix, sceneTransformMatrix, viewport };
  }

  clearXRView(): void {
    this.placer.xrView = null;
  }

  /** Drops the requests of interactions. The popups stay. */
  dispose(): void {
    this.closeOnCanvasClick.clear();
    this.placer.positionRelativeToInteraction.clear();
    this.placer.pointer = { x: 0, y: 0 };
    this.lastPaintScale = null;
  }

  /** Removes the popups and all that they have put into the page. */
  release(): void {
    // `removePopup` still uses the placer, so the popups go before it is disposed.
    for (const customizer of this.getCustomizers()) this.removePopup(customizer);
    this.openedText.remove();
    this.connections.removeAll();
    this.sizeObserver.disconnect();
    // Comes after the observer is disconnected, so no new frame can be requested.
    cancelAnimationFrame(this.resizeFrame);
    this.queuedRequests.clear();
    this.placer.dispose();
    this.builder.dispose();
    this.fonts.dispose();
  }

  private addPopup(customizer: Customizer, popup: WebCompPopup): void {
    const customizerId = customizer.getDatabaseId();
    this.panels.set(customizerId, { customizer, popup });
    this.changeCustomizerType(customizer, popup);
    this.binder.bind(customizer, popup);
    this.sizeObserver.observe(popup.element());
    popup.sigVisible.connect((value) => {
      this.fitTexts();
      // Reads the settings at the time of the event, so a popup that has been docked since is left
      // to its region.
      if (value && !isDocked(customizer.settings)) this.updatePopupPosition(popup, customizer);
      this.sigVisibilityChange.emit({ customizerId, value });
    });
  }

  private fitTexts(): void {
    // All panels are passed, not just the changed one, with an empty list for a panel without long
    // texts.
    const panels = [...this.panels].map(([id, { popup }]) => ({
      isVisible: popup.isVisible(),
      texts: this.longTexts.get(id) ?? [],
    }));
    fitTexts(panels);
  }

  private forgetRequest(customizer: Customizer): void {
    // Without its target the popup no longer follows anything from frame to frame, and it no
    // longer counts among those that close at a click elsewhere.
    this.placer.positionRelativeToInteraction.delete(customizer);
    this.closeOnCanvasClick.delete(customizer);
  }

  /** Skips those that have no popup yet. */
  private placeCustomizers(customizers: readonly Customizer[], options?: PlacementOptions): void {
    const panels = customizers.flatMap((customizer) => this.panels.get(customizer.getDatabaseId()) ?? []);
    this.placer.place(panels, options);
  }
}
