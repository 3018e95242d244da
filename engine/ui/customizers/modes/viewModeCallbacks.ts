/*
 * Turns the change events of widgets and the pointer signals of the dispatcher into interactions,
 * panel positions and closed panels while a scene is viewed. An event first has to concern a known
 * popup, then its ids are resolved to a widget and perhaps to a switcher entry, and both go to the
 * dispatcher. Clicks and Escape share one closing routine, and pointer moves from either source
 * share one position held by the FUI controller. Subscriptions last from init to dispose.
 */
import { Listeners } from "../../../core/listeners";
import type { Vector2Like } from "../../../core/math";
import { STATE_USER_INTERFACE_FIELDS } from "../../../core/model/stateFields";
import type { InteractionEventDispatcher } from "../../../interactions/runtime/interactionEventDispatcher";
import type { Hit } from "../../../interactions/runtime/pointerReferences";
import type { SceneLibrary } from "../../../library/sceneLibrary";
import type { Viewport } from "../../../render/viewport";
import { concerns, QeltChangeEvent, type WebCompChange } from "../../elements/events";
import { CLASS_QELT_ACTIVE } from "../../elements/vocabulary";
import type { UserInterface } from "../../model/userInterface";
import { MaterialSwitcherData } from "../../model/widgets/materialSwitcherData";
import { ObjectSwitcherData } from "../../model/widgets/objectSwitcherData";
import { CUSTOMIZER_MODE } from "../customizerMode";
import type { CustomizersController } from "../customizersController";
import type { FuiController } from "../fuiController";
import { getUuidPart } from "../widgets/customizerItems";
import { ModeCallbacks } from "./modeCallbacks";

const { VISIBILITY } = STATE_USER_INTERFACE_FIELDS;

/** A running scene: widgets trigger interactions, and panels follow their targets and close at clicks elsewhere and at Escape. */
export class ViewModeCallbacks extends ModeCallbacks {
  readonly type = CUSTOMIZER_MODE.VIEW;
  private readonly fuiBuilder: FuiController;
  /**
   * Holds each subscription that init makes, so that dispose can drop them together.
   */
  private readonly connections = new Listeners();

  constructor(
    controller: CustomizersController,
    library: SceneLibrary,
    private readonly dispatcher: InteractionEventDispatcher,
  ) {
    super(controller, library);
    this.fuiBuilder = controller.getFuiController();
  }

  override init(): void {
    const { connections, dispatcher } = this;
    this.customizersController.renderAllCustomizers();
    connections.on(window, QeltChangeEvent, (event) => {
      const popup = this.fuiBuilder.getPopupById(event.detail.customizerId ?? "");
      if (concerns(event, popup?.getElement() ?? null)) this.onEventTriggered(event.detail);
    });
    connections.connect(dispatcher.sigClickAnywhere, (hit) => this.autohideCustomizersOnCanvasClick(hit));
    // Escape passes null as the clicked object, which matches no element, so each visible panel
    // that may close does. The key's default is prevented only when a panel has closed.
    connections.on(window, "keydown", (event) => {
      if (event.key !== "Escape" || event.defaultPrevented) return; // an open list has closed instead
      if (this.autohideCustomizersOnCanvasClick(null)) event.preventDefault();
    });
    connections.connect(dispatcher.sigMouseMove, (position) => this.updateMousePosition(position));
    this.customizersController.forEachFloatingUi((popup) => popup.setAttribute("selectedchild", ""));
    super.init();
  }

  /**
   * The listeners go first, so that no late event reaches the FUI controller once it is disposed.
   */
  dispose(): void {
    this.connections.removeAll();
    this.fuiBuilder.dispose();
  }

  override onPreRender(viewport?: Viewport): void {
    // The viewport has to be set before the popups are updated, since the update is meant for this
    // frame's view.
    this.fuiBuilder.setActiveViewport(viewport);
    this.fuiBuilder.updatePopupsOnPreRender();
  }

  /**
   * A CLICK passes the widget alone, while SELECT and the enter and leave events also pass the
   * entry, which may be undefined. Moves count only while some panel is placed relative to the
   * pointer, and their coordinates still need normalizing, unlike those of sigMouseMove.
   */
  onEventTriggered(event: WebCompChange): void {
    const { type, mouseCoordinates } = event;
    const target = this.findEventTargetUi(event);
    if (!target) return;
    if (type === "CLICK") this.dispatcher.applyInteractionsOnClick(target);
    if (type === "SELECT") this.dispatcher.applyInteractionsOnClick(target, this.findEntry(target, event));
    if (type === "MOUSE_ENTER")
      this.dispatcher.applyInteractionsOnMouseEnterScene(target, this.findEntry(target, event));
    if (type === "MOUSE_LEAVE")
      this.dispatcher.applyInteractionsOnMouseExitScene(target, this.findEntry(target, event));
    if (type === "MOUSE_MOVE" && mouseCoordinates && this.fuiBuilder.getFuisRelativeToPointer().length > 0)
      this.updateMousePosition(mouseCoordinates, true);
  }

  /** Brings the clicked panel to the front, and closes the others that were opened to close so. Returns whether there were any. */
  autohideCustomizersOnCanvasClick(clicked: Hit): boolean {
    let hasClosed = false;
    for (const element of this.library.uiLibrary.getAll()) {
      // True for the clicked element itself and for those that contain it, so a click on a nested
      // widget keeps its panel open.
      const isInside = element.findChildAndThis((each) => each === clicked) !== null;
      const popup = this.fuiBuilder.getPopupById(element.getDatabaseId());
      popup?.toggleClass(CLASS_QELT_ACTIVE, isInside);
      if (isInside || !element.isVisible() || !this.fuiBuilder.closeOnCanvasClick.has(element)) continue;
      // The request is emitted before the field changes, so its listeners run while the element is
      // still marked visible.
      this.library.interactions.sigUiActionRequest.emit({ object: element, key: VISIBILITY, value: false });
      element.setStateField(VISIBILITY, false);
      popup?.setEditing(false);
      hasClosed = true;
    }
    return hasClosed;
  }

  updateMousePosition(position: Vector2Like, normalize = false): void {
    this.fuiBuilder.setLastMousePosition(position, normalize);
    this.fuiBuilder.updatePositionByMouseMove();
  }

  private findEventTargetUi({ customizerId, self = "", type }: WebCompChange): UserInterface | null {
    const { uiLibrary } = this.library;
    // An id that is given but unknown drops the event, even if the widget itself could be found. A
    // missing id doesn't.
    if (customizerId && !uiLibrary.getById(customizerId)) return null;
    // A CLICK names the widget by its whole id. Other types may name an entry, so the first part
    // of the id is tried, and the whole id serves when there is no such part.
    return uiLibrary.getById(type === "CLICK" ? self : (getUuidPart(self, 0) ?? self));
  }

  /** The material or variant of the switcher entry that the event is about. */
  private findEntry(target: UserInterface, { self, data }: WebCompChange): Hit {
    // Variants are looked up in the whole library, but materials only among the materials and only
    // when the id has an underscore. Anything else gives undefined, and the interaction then runs
    // without an entry.
    if (typeof data !== "string") return undefined;
    if (target instanceof ObjectSwitcherData) return this.library.getById(data);
    const isMaterial = target instanceof MaterialSwitcherData && self?.includes("_");
    return isMaterial ? this.library.materials.getById(data) : undefined;
  }
}
