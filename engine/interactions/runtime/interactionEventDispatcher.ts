/*
 * Receives clicks, pointer moves, drags, session changes and frames, and reports each as a trigger
 * with the list of things it concerns. All reports go through `apply`, which drops them outside
 * preview mode and hands the rest to the interaction library together with the condition checker.
 * Hovering keeps state per cursor: the object last hovered and a helper that turns movement into
 * drag transforms. Crossing from one object to another is reported as exit, enter and then the
 * hover phases, and that order must be kept. The constructor also connects the library's requests
 * that need the scene or the viewer, such as screenshots, variables and shareable state.
 */
import { type Quaternion, Vector2, type Vector2Like, type Vector3 } from "../../core/math";
import type { QeltEvent } from "../../core/model/qeltEvent";
import { Signal } from "../../core/signal";
import type { SceneLibrary } from "../../library/sceneLibrary";
import type { Camera } from "../../scene/cameras/camera";
import { Plugin } from "../../scene/plugin/plugin";
import { UserInterface } from "../../ui/model/userInterface";
import { DragTransforms } from "../drag/dragTransforms";
import { GrabDragHelper } from "../drag/grabDragHelper";
import { PointerDragHelper, type XRMatrices } from "../drag/pointerDragHelper";
import type { Interaction } from "../model/interaction";
import { type InteractionTriggerType, WhileTriggerPhase, XRSessionChange } from "../model/interactionTypes";
import type { ObjectReference } from "../model/objectReference";
import { InteractionConditionChecker } from "./interactionConditionChecker";
import {
  createMouseEventHitCanvasAnywhere,
  createMouseEventHitCanvasObject,
  createMouseEventHitSubObject,
  describeClick,
  getCrossing,
  getObjectParents,
  getParents,
  type Hit,
  referTo,
} from "./pointerReferences";
import type { ScreenshotRequest, ShareableStateData } from "./requests";
import type { TriggerReport } from "./selectInteractions";
import { takeScreenshot } from "./takeScreenshot";
import type { ViewerServices } from "./viewerServices";

/** `CURSOR` is the mouse, touch and the AR overlay; the others are XR inputs. */
export const InteractionCursorType = {
  CURSOR: 0,
  LEFT_POINTER: 1,
  RIGHT_POINTER: 2,
  LEFT_PROXIMITY: 3,
  RIGHT_PROXIMITY: 4,
  HEAD_POINTER: 5,
} as const;
/**
 * The values double as indexes into the `cursors` array, which is built from them in declaration
 * order. They must therefore start at 0 and have no gaps.
 */
export type InteractionCursorType = (typeof InteractionCursorType)[keyof typeof InteractionCursorType];

export interface PointerInput {
  /**
   * The camera through which the pointer's position is turned into a drag.
   */
  readonly camera: Camera;
  /** From 0 to 1 across the canvas, with y upward. */
  readonly normalizedCoordinates?: Vector2Like | null;
  readonly xrMatrices?: XRMatrices | null;
}

/**
 * Position and orientation of a grab in world space. Every cursor except `CURSOR` takes its hover
 * movement from this instead of from a pointer.
 */
export interface GrabInput {
  readonly grabPointWorld: Vector3;
  readonly grabOrientationWorld: Quaternion;
}

/** One step of hovering: what the pointer is on, and what it has just left and entered. */
interface HoverStep {
  readonly object: Hit;
  /**
   * Present when something was left in this step; it leads to the End phase and ends the helper's
   * drag.
   */
  readonly exited?: readonly ObjectReference[];
  /**
   * Present when something was entered in this step; it leads to the Start phase.
   */
  readonly entered?: readonly ObjectReference[];
  /**
   * The widget entry under the pointer, if any. It goes along with Start and End but not with
   * While.
   */
  readonly subObject?: ObjectReference;
  readonly pointer?: PointerInput | null;
  readonly grab?: GrabInput | null;
  readonly cursorType?: InteractionCursorType;
}

type FloatingPositions = Parameters<SceneLibrary["getShareableProjectConfiguration"]>[0];

const { CURSOR } = InteractionCursorType;

/** Turns input, scene events and frames into trigger reports, and handles the requests that need the viewer. */
export class InteractionEventDispatcher {
  /** Trigger types switched off by an embedding page. Only clicks, enters, exits and hovers heed it. */
  readonly disabledInteractions = new Set<InteractionTriggerType>();
  readonly sigClickAnywhere = new Signal<Hit>();
  /** The pointer from 0 to 1 across the canvas, with y downward. */
  readonly sigMouseMove = new Signal<Vector2>();
  /** The customizers fill in where their floating interfaces are. */
  readonly sigRequestFUIPositions = new Signal<{ positions?: FloatingPositions }>();

  private readonly conditionChecker: InteractionConditionChecker;
  /** By cursor type. */
  private readonly cursors = Object.values(InteractionCursorType).map((type) => ({
    hovered: null as Hit,
    helper: type === CURSOR ? new PointerDragHelper() : new GrabDragHelper(),
  }));
  /**
   * Guards against a screenshot action that fires while a screenshot is being rendered.
   */
  private isTakingScreenshot = false;
  private projectId: string | null | undefined;

  constructor(
    private readonly scene: SceneLibrary,
    private readonly viewer: ViewerServices,
  ) {
    this.conditionChecker = new InteractionConditionChecker(scene, viewer);
    const { interactions } = scene;
    // Handed over because link actions belong to the scene's library, while storing a project
    // state is a service of the viewer.
    interactions.linkActions.createProjectStateId = viewer.createProjectStateId;
    interactions.sigActionTriggerInteractionRequest.connect((interaction) => {
      // An interaction triggered by another one skips `apply`, so the preview check has to be
      // repeated here.
      if (this.isActive()) interactions.applyInteraction(interaction, this.conditionChecker);
    });
    interactions.sigTakeScreenshotRequest.connect(this.takeScreenshotAction, this);
    interactions.sigSendEventRequest.connect(({ name }) => scene.qeltEventLibrary.caughtEvent(name));
    interactions.sigSetVariableRequest.connect(({ name, input, trigger, self }) => {
      const variable = scene.variableLibrary.getByName(name);
      // An unknown name is ignored. The context must be set before the assignment, because the
      // input may refer to the trigger object or to the action itself.
      variable?.setContext({ self, trigger }).assign(input);
    });
    interactions.sigGetShareableStateData.connect(this.fillShareableState, this);
    // Closes the loop for events: once the event library reports one as triggered, it becomes an
    // ON_EVENT trigger.
    scene.qeltEventLibrary.sigTriggeredEvent.connect(({ self }) => this.applyInteractionsOnQeltEvent(self));
  }

  /** The project that configuration links are stored for. */
  setProjectId(id: string | null | undefined): void {
    this.projectId = id;
  }

  /** Returns the interactions whose actions were queued, or nothing when none could fire. */
  apply(report: TriggerReport): Interaction[] | undefined {
    return this.isActive()
      ? this.scene.interactions.applyInteractionsByTrigger(report, this.conditionChecker)
      : undefined;
  }

  // Scene events

  applyInteractionsOnLoad(): void {
    // Must come before the report, since actions fired on load may already fill the undo stacks,
    // and a later reset would lose those entries.
    this.scene.interactions.resetSessionData();
    this.apply({ type: "ON_LOAD" });
  }

  applyInteractionsOnUpdate(): void {
    this.apply({ type: "ON_UPDATE" });
  }

  applyInteractionsOnQeltEvent(event: QeltEvent): void {
    this.apply({ type: "ON_EVENT", objects: [{ type: "EVENT", data: event }] });
  }

  applyInteractionsOnXRSessionChange(entered: boolean): void {
    const data = entered ? XRSessionChange.Enter : XRSessionChange.Exit;
    this.apply({ type: "ON_XR_SESSION_CHANGE", objects: [{ type: "XR_SESSION_DATA", data }] });
  }

  // Pointer events. `entry` is the object or material of the switcher widget's entry under the pointer.

  applyInteractionsOnClick(object?: Hit, entry?: Hit): void {
    // A disabled click ends here completely, without a log entry and without `sigClickAnywhere`.
    if (this.disabledInteractions.has("ON_CLICK")) return;
    // The canvas comes first, then the object, then its parents, so that a click on a child also
    // reaches interactions on the groups around it.
    const objects = [createMouseEventHitCanvasAnywhere(), ...referTo([object, ...getObjectParents(object)])];
    const fired = this.apply({ type: "ON_CLICK", objects, subObject: createMouseEventHitSubObject(entry) });
    // Outside preview mode nothing was fired and an empty list is described instead. No event is
    // logged if the description comes back empty.
    const parameters = describeClick(fired ?? [], objects);
    if (parameters) this.viewer.getLogger()?.logEvent(["interaction_click_triggered", parameters]);
    // Sent after the interactions were queued, and also for clicks that fired none or hit nothing.
    this.sigClickAnywhere.emit(object);
  }

  /** The pointer has entered the canvas or an interface element. The hovered object stays as it is. */
  applyInteractionsOnMouseEnterScene(object?: Hit, entry?: Hit): void {
    if (this.disabledInteractions.has("ON_MOUSE_ENTER")) return;
    const entered = [
      createMouseEventHitCanvasObject(object),
      createMouseEventHitCanvasAnywhere(),
      ...referTo(getObjectParents(object)),
    ];
    const subObject = createMouseEventHitSubObject(entry);
    this.apply({ type: "ON_MOUSE_ENTER", objects: entered, subObject });
    // Without pointer or grab input no transforms can arise, so this gives the Start phase and no
    // While.
    this.applyInteractionOnMouseHover({ object, entered, subObject });
  }

  /** The pointer has left the canvas or an interface element. The hovered object stays as it is. */
  applyInteractionsOnMouseExitScene(object?: Hit, entry?: Hit): void {
    if (this.disabledInteractions.has("ON_MOUSE_EXIT")) return;
    // On leaving the canvas the caller may not know an object, in which case the one last hovered
    // by the cursor is the one being left.
    const left = object ?? this.cursors[CURSOR].hovered;
    const exited = [createMouseEventHitCanvasAnywhere(), ...referTo([left, ...getParents(left)])];
    const subObject = createMouseEventHitSubObject(entry);
    this.apply({ type: "ON_MOUSE_EXIT", objects: exited, subObject });
    // Reports the End phase and ends the cursor's drag, with the same list that the exit trigger
    // got.
    this.applyInteractionOnMouseHover({ object, exited, subObject });
  }

  applyInteractionsOnMouseMoveObject(
    object: Hit,
    pointer?: PointerInput | null,
    grab?: GrabInput | null,
    cursorType: InteractionCursorType = CURSOR,
  ): void {
    this.emitMouseMove(pointer?.normalizedCoordinates);
    const cursor = this.cursors[cursorType];
    // Undefined is turned into null first, since `hovered` stores null for nothing and the strict
    // comparison would otherwise see a change on every move over empty space.
    const crossing = (object ?? null) === cursor.hovered ? null : getCrossing(cursor.hovered, object);
    if (crossing) {
      // Leaving is reported before entering. Each trigger type can be disabled by itself, and the
      // hover step below still receives both lists.
      if (!this.disabledInteractions.has("ON_MOUSE_EXIT"))
        this.apply({ type: "ON_MOUSE_EXIT", objects: crossing.exited });
      if (!this.disabledInteractions.has("ON_MOUSE_ENTER"))
        this.apply({ type: "ON_MOUSE_ENTER", objects: crossing.entered });
    }
    // Spreading a null crossing adds nothing, so a move within the same object continues hovering
    // without Start or End.
    this.applyInteractionOnMouseHover({ object, ...crossing, pointer, grab, cursorType });
    // Updated last, because the crossing is computed from the previous object. It is also updated
    // when the triggers are disabled, so that a later crossing starts from the right place.
    cursor.hovered = object ?? null;
    // A pointer move alone changes nothing in the scene, so objects that look at the pointer need
    // a frame to follow it.
    if (this.scene.lookAtController.hasPointerLookAt()) this.viewer.renderer.requestRender();
  }

  /** Returns whether an interaction took the drag; if not, the gesture belongs to the camera. */
  applyInteractionsOnMouseDrag(
    object: Plugin,
    transforms = new DragTransforms(),
    phase?: WhileTriggerPhase,
    coordinates?: Vector2Like | null,
  ): boolean {
    this.emitMouseMove(coordinates);
    const objects = referTo([object, ...getObjectParents(object)]);
    // An empty list counts as not taken, and so does the undefined that `apply` gives outside
    // preview mode.
    return Boolean(this.apply({ type: "WHILE_DRAGGING", objects, transforms, phase })?.length);
  }

  /** Ignored during another screenshot, whose frame runs pending actions too. */
  takeScreenshotAction(request: ScreenshotRequest): void {
    if (this.isTakingScreenshot) return;
    this.isTakingScreenshot = true;
    // The flag must be cleared even if rendering throws, or every later screenshot would be
    // ignored. The error still reaches the caller.
    try {
      takeScreenshot(this.scene, this.viewer, request);
    } finally {
      this.isTakingScreenshot = false;
    }
  }

  private applyInteractionOnMouseHover({
    object,
    exited,
    entered,
    subObject,
    pointer,
    grab,
    cursorType = CURSOR,
  }: HoverStep): void {
    const type = "WHILE_HOVERING";
    // Also skips the helper, so no drag is started, moved or ended while hovering is disabled.
    if (this.disabledInteractions.has(type)) return;
    const { helper } = this.cursors[cursorType];
    // Computed before the helper's drag is ended or restarted below, so the movement belongs to
    // the drag held until now and the End report can still carry it. Missing input of the helper's
    // kind gives no movement.
    const move =
      helper instanceof PointerDragHelper
        ? pointer && helper.drag(pointer.camera, pointer.normalizedCoordinates, pointer.xrMatrices)
        : grab && helper.drag(grab.grabPointWorld, grab.grabOrientationWorld);
    const transforms = move?.transforms;

    // Moving from A to B runs End for A, `dragEnd`, Start for B and `dragStart` with B. Starting
    // first would let `dragEnd` close the new drag.
    if (exited) {
      this.apply({ type, objects: exited, subObject, transforms, phase: WhileTriggerPhase.End });
      helper.dragEnd();
    }
    if (entered) {
      this.apply({ type, objects: entered, subObject, phase: WhileTriggerPhase.Start });
      // Interfaces and materials get the Start phase too, but only scene objects can be dragged by
      // the helper.
      if (object instanceof Plugin) helper.dragStart(object);
    }
    // While concerns the object itself and not its parents, and it needs actual movement.
    if (transforms && (object instanceof Plugin || object instanceof UserInterface)) {
      this.apply({ type, objects: referTo([object]), transforms, phase: WhileTriggerPhase.While });
    }
  }

  private emitMouseMove(coordinates: Vector2Like | null | undefined): void {
    // Flips y, since the input counts upward and the signal downward: 0.25 from the bottom becomes
    // 0.75 from the top. Moves without coordinates, as from XR inputs, send nothing.
    if (coordinates) this.sigMouseMove.emit(new Vector2(coordinates.x, 1 - coordinates.y));
  }

  private fillShareableState(data: ShareableStateData): void {
    // An empty object is passed through the signal for listeners to fill in. It is read right
    // after the emit, so they have to answer synchronously.
    const request: { positions?: FloatingPositions } = {};
    this.sigRequestFUIPositions.emit(request);
    // Without an answer an empty map stands for "no floating interfaces".
    data.state = this.scene.getShareableProjectConfiguration(
      request.positions ?? new Map(),
      this.viewer.getCurrentCamera(),
    );
    // The configured project takes precedence; the id saved with the model is used when none was
    // set.
    data.projectId = this.projectId ?? this.scene.projectInfo.getModelUuidAsSaved();
  }

  private isActive(): boolean {
    // A viewer that doesn't offer the check counts as being in preview mode, so its interactions
    // run.
    return this.viewer.isInPreviewMode?.() ?? true;
  }
}
