/*
 * Ties an HTML marker to each hotspot that is added and keeps the two in step. Data flows one way
 * for display: a refresh reads the hotspot's state into a plain info object, then writes that
 * object to the marker. Refreshes come before each render and on relevant changes, while hovers
 * and clicks travel back from the marker to the interaction dispatcher. Both paths look the
 * hotspot up by id in one shared map, so an entry must exist before its marker can be updated.
 */
import { Listeners } from "../../../core/listeners";
import type { Matrix4, Vector2Like, Vector4 } from "../../../core/math";
import type { Signal } from "../../../core/signal";
import { type Recorder, runEdit } from "../../../core/undoRedo";
import type { InteractionEventDispatcher } from "../../../interactions/runtime/interactionEventDispatcher";
import { DEFAULT_HOTSPOT_IMAGE } from "../../../materials/builtInTextures";
import { type BehindReport, Hotspot } from "../../../objects/hotspot/hotspot";
import type { MarkerSize } from "../../../objects/hotspot/hotspotSettings";
import type { Viewport } from "../../../render/viewport";
import { ObjectSwitcher } from "../../../scene/groups/objectSwitcher";
import type { PluginChange } from "../../../scene/plugin/plugin";
import { PluginChangeType } from "../../../scene/plugin/pluginEnums";
import type { TextureConfig } from "../../../textures/settings/textureConfig";
import type { SystemUIsWrapper } from "../../panels/systemUisWrapper";
import { type CanvasPoint, projectToCanvas, type XRView } from "../placement/canvasProjection";
import type { LoggerGetter } from "../widgets/customizerEventBinder";
import { HotspotImageMarker } from "./hotspotImageMarker";

export interface HotspotControllerOptions {
  readonly canvas: HTMLElement;
  readonly wrapper: SystemUIsWrapper;
  readonly viewport: Viewport;
  readonly interactionDispatcher: InteractionEventDispatcher;
  readonly sigPreRender: Signal<unknown>;
  readonly sigLibraryObjectChange: Signal<PluginChange>;
  readonly undoRedo?: Recorder;
  /**
   * Asked again on each click, so the logger may come later or be absent.
   */
  readonly getLogger?: LoggerGetter;
  readonly fontPrefix: string;
}

/** What a marker shows. */
export interface HotspotInfo {
  readonly databaseId: string;
  readonly textureConfig: TextureConfig;
  readonly isVisible: boolean;
  readonly position: Vector2Like;
  readonly play: boolean;
  /** Missing until the marker has an image: asked earlier, the settings would settle on their fallback size. */
  readonly dimensions?: MarkerSize;
  readonly hoverDimension?: MarkerSize;
  readonly ignorePointer: boolean;
  /** The marker's opacity. */
  readonly fade: number;
}

/**
 * Lives from atomicAdd to atomicRemove. The connections hold the listeners on the marker as well
 * as those on the hotspot, so one removeAll cuts both.
 */
interface Entry {
  readonly hotspot: Hotspot;
  readonly marker: HotspotImageMarker;
  readonly connections: Listeners;
  /** The latest result of the visibility test. */
  report?: BehindReport;
  /**
   * Set only while an animation runs, and keeps a second one from starting meanwhile.
   */
  fading?: Animation;
}

const FADE_MS = 500;
/**
 * Doubles as state: whether the marker has this class tells getHotspotInfo which opacity to use
 * and fadeHotspot which end the marker is at.
 */
const CLASS_FADE = "fade";
const { TRANSFORM, SETTINGS_BINARY, SETTINGS, OBJECT_SWITCHER, VISIBILITY } = PluginChangeType;
/**
 * Typed as unknown so that includes accepts a change of another type as its argument.
 */
const SHOWN_CHANGES: readonly unknown[] = [TRANSFORM, SETTINGS_BINARY, SETTINGS, OBJECT_SWITCHER, VISIBILITY];

/** Keeps a marker over every hotspot of the scene, and turns hovers and clicks on it into interactions. */
export class HotspotController {
  /** The top left corner of the canvas in the page. Markers are placed relative to the canvas. */
  canvasOffset: Vector2Like = { x: 0, y: 0 };
  /** By hotspot id. */
  private readonly entries = new Map<string, Entry>();
  private readonly connections = new Listeners();
  /** As of the last frame. */
  private canvasWidth = 0;
  /**
   * One switch for all markers, combined with each hotspot's own visibility.
   */
  private xrVisible = true;
  private xrView: XRView | null = null;

  constructor(private readonly options: HotspotControllerOptions) {
    this.connections.connect(options.sigPreRender, () => this.updatePositions());
    this.connections.connect(options.sigLibraryObjectChange, ({ self, type }) => {
      if (!(self instanceof Hotspot)) return;
      if (type === PluginChangeType.ADD) this.addHotspot(self);
      if (type === PluginChangeType.REMOVE) this.removeHotspot(self);
    });
  }

  /**
   * Hands over the edit together with its inverse. Taking back a removal builds a new marker,
   * since atomicRemove drops the old one with its entry.
   */
  addHotspot(hotspot: Hotspot): void {
    runEdit(
      this.options.undoRedo,
      () => this.atomicAdd(hotspot),
      () => this.atomicRemove(hotspot),
    );
  }

  removeHotspot(hotspot: Hotspot): void {
    runEdit(
      this.options.undoRedo,
      () => this.atomicRemove(hotspot),
      () => this.atomicAdd(hotspot),
    );
  }

  /** The marker stays hidden until the next frame. */
  atomicAdd(hotspot: Hotspot): void {
    const { databaseId } = hotspot;
    // A second add must not replace the entry, or the first marker would stay in the wrapper with
    // nothing left that could remove it.
    if (this.entries.has(databaseId)) return;
    const marker = new HotspotImageMarker({ databaseId, fontPrefix: this.options.fontPrefix });
    const connections = new Listeners();
    // Stored before the listeners are connected, because their handlers find the marker through
    // this map.
    this.entries.set(databaseId, { hotspot, marker, connections });
    marker.setAttribute("aria-label", hotspot.getName());
    this.options.wrapper.add(marker);

    connections.connect(marker.sigMouseOver, (entered) => this.interactionOnHover(databaseId, entered));
    connections.connect(marker.sigClick, () => {
      this.interactionOnClick(databaseId);
      const parameters = { element_name: hotspot.getName(), type: hotspot.getType() };
      this.options.getLogger?.()?.logEvent(["ui_element_click", parameters]);
    });
    connections.connect(marker.sigState, () => this.refresh(hotspot));
    connections.connect(hotspot.sigChange, ({ type }) => {
      if (SHOWN_CHANGES.includes(type)) this.refresh(hotspot);
    });
    connections.connect(hotspot.sigBehindObject, (report) => this.fadeHotspot(report));
  }

  atomicRemove({ databaseId }: Hotspot): void {
    const entry = this.entries.get(databaseId);
    if (!entry) return;
    entry.connections.removeAll();
    // A cancelled animation does not call onfinish, so no further fade starts for the removed
    // marker.
    entry.fading?.cancel();
    this.options.wrapper.remove(entry.marker);
    this.entries.delete(databaseId);
  }

  getHotspotInfo(hotspot: Hotspot): HotspotInfo {
    const { databaseId, settings } = hotspot;
    const marker = this.entries.get(databaseId)?.marker;
    const position = this.getPosition(hotspot);
    // The hotspot's own visibility, its switchers, the XR switch and the camera side must all
    // agree; one failing is enough to hide the marker.
    const isShown = hotspot.isEffectivelyVisible() && this.isVisibleByObjectSwitcher(hotspot);
    return {
      databaseId,
      textureConfig: settings.textureConfig,
      isVisible: isShown && this.xrVisible && !position.isBehindCamera,
      position,
      play: true,
      ...(marker?.getSrc() && {
        dimensions: settings.getDimensions(),
        hoverDimension: settings.getHoverDimensions(),
      }),
      ignorePointer: false,
      fade: marker?.containsClass(CLASS_FADE) ? settings.fade : 1,
    };
  }

  updateHotspot(info: HotspotInfo): void {
    const marker = this.entries.get(info.databaseId)?.marker;
    if (!marker) return;
    marker.setImage(info.textureConfig, info.play, DEFAULT_HOTSPOT_IMAGE.texture);
    marker.setDimensions(info.dimensions, info.hoverDimension);
    marker.updatePosition(info.position);
    // A marker faded to 0 can still count as visible, so it gets the class that marks it as
    // ignoring the pointer too.
    marker.setVisible(info.isVisible).toggleClass("ignorePointer", info.fade === 0 || info.ignorePointer);
    marker.style.opacity = String(info.fade);
  }

  updatePositions(): void {
    // Read once per frame, before any marker is written. Reading it between the style changes of
    // the markers could force a new layout for each of them.
    if (this.entries.size > 0) this.canvasWidth = this.options.canvas.clientWidth;
    for (const { hotspot } of this.entries.values()) this.refresh(hotspot);
  }

  /** A report that comes during a fade takes effect after it, also when no further frame is drawn. */
  fadeHotspot(report: BehindReport): void {
    const { self: hotspot, behind } = report;
    const entry = this.entries.get(hotspot.databaseId);
    if (!entry) return;
    // Kept before the early return, so that a report during a fade is not lost. For example,
    // behind at 0 ms starts a fade, and not behind at 200 ms is only stored; at 500 ms onfinish
    // passes it on and the marker fades back.
    entry.report = report;
    if (entry.fading || entry.marker.containsClass(CLASS_FADE) === behind) return;
    // The lasting opacity is set before the animation starts. The animation covers it while
    // running, and the marker keeps it once the effect ends.
    entry.marker.toggleClass(CLASS_FADE, behind);
    this.refresh(hotspot);
    const fade = report.fade || hotspot.settings.fade;
    entry.fading = entry.marker.element().animate({ opacity: behind ? [1, fade] : [fade, 1] }, FADE_MS);
    entry.fading.onfinish = () => {
      // Cleared first, or the call below would return at once. That call ends the chain when the
      // class already matches the latest report.
      entry.fading = undefined;
      if (entry.report) this.fadeHotspot(entry.report);
    };
  }

  /** A switcher without an active child hides nothing. */
  isVisibleByObjectSwitcher(hotspot: Hotspot): boolean {
    // Looks for an object directly under a switcher whose active child is another one. With "a"
    // active, a hotspot inside its sibling "b" is hidden.
    return !hotspot.findParentAndThis(({ parent, databaseId }) => {
      const activeId = parent instanceof ObjectSwitcher && parent.getActiveChildId();
      return Boolean(activeId) && activeId !== databaseId;
    });
  }

  getPosition(hotspot: Hotspot): CanvasPoint {
    // A hotspot can change before the first frame, when the width is still 0; it is then read
    // here.
    this.canvasWidth ||= this.options.canvas.clientWidth;
    return projectToCanvas(hotspot, this.options.viewport, this.canvasWidth, this.xrView);
  }

  interactionOnHover(id: string, entered: boolean): void {
    const { interactionDispatcher: dispatcher, viewport } = this.options;
    const hotspot = this.entries.get(id)?.hotspot;
    dispatcher.applyInteractionsOnMouseMoveObject(hotspot, { camera: viewport.camera });
    // An id without an entry counts as leaving, even if the marker reported an entry.
    if (entered && hotspot) dispatcher.applyInteractionsOnMouseEnterScene(hotspot);
    else dispatcher.applyInteractionsOnMouseExitScene();
  }

  interactionOnClick(id: string): void {
    const hotspot = this.entries.get(id)?.hotspot;
    if (hotspot) this.options.interactionDispatcher.applyInteractionsOnClick(hotspot);
  }

  setCanvasOffset(offset: Vector2Like): void {
    this.canvasOffset = offset;
  }

  setXRVisibility(visible: boolean): void {
    if (visible === this.xrVisible) return;
    this.xrVisible = visible;
    // Applied at once, without waiting for a frame.
    this.updatePositions();
  }

  /**
   * Only stores the view; the next refresh projects with it. The matrices are kept by reference,
   * not copied.
   */
  updateXRView(
    viewMatrix: Matrix4,
    projectionMatrix: Matrix4,
    sceneTransformMatrix: Matrix4,
    viewport: Vector4,
  ): void {
    this.xrView = { viewMatrix, projectionMatrix, sceneTransformMatrix, viewport };
  }

  clearXRView(): void {
    if (this.xrView === null) return;
    this.xrView = null;
    this.updatePositions();
  }

  dispose(): void {
    this.connections.removeAll();
    // Uses atomicRemove, so that disposal is not recorded as an edit. The list is a copy because
    // each call deletes from the map.
    for (const { hotspot } of [...this.entries.values()]) this.atomicRemove(hotspot);
  }

  private refresh(hotspot: Hotspot): void {
    this.updateHotspot(this.getHotspotInfo(hotspot));
  }
}
