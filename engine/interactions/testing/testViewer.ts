/*
 * Plays the viewer's part in interaction tests: a dispatcher and a condition checker work on one
 * scene and share one set of services. The services answer from plain fields, so a test can change
 * `canvas` or `activeCamera` and read `analytics` directly. Clicks and hovers go to the dispatcher
 * and end in a frame of zero milliseconds, which runs every step without letting time pass. To let
 * transitions advance, a test calls `frame` with a longer time.
 */
import { Vector2, Vector3 } from "../../core/math";
import { SceneLibrary } from "../../library/sceneLibrary";
import { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";
import { TestObject } from "../../scene/testing/testObjects";
import type { ActionData } from "../model/additionalData";
import { Interaction } from "../model/interaction";
import { InteractionAction } from "../model/interactionAction";
import type { InteractionCondition } from "../model/interactionCondition";
import { InteractionConditionGroup } from "../model/interactionConditionGroup";
import { InteractionTrigger } from "../model/interactionTrigger";
import type { InteractionActionType, InteractionTriggerType } from "../model/interactionTypes";
import type { ObjectReference } from "../model/objectReference";
import { InteractionConditionChecker } from "../runtime/interactionConditionChecker";
import { InteractionEventDispatcher } from "../runtime/interactionEventDispatcher";
import { meetsBreakpoint } from "../runtime/meetsBreakpoint";
import type { ViewerServices } from "../runtime/viewerServices";

/** A scene with its dispatcher and the viewer's frame step, but nothing that draws. */
export class TestViewer {
  /** Looks along y and sees x and z from -10 to 10 at the origin. */
  readonly camera = new Camera();
  readonly canvas = { width: 1600, height: 900 };
  readonly analytics: unknown[] = [];
  activeCamera: Plugin | null = null;

  readonly services: ViewerServices = {
    renderer: {
      getCanvas: () => this.canvas,
      requestRender: () => {},
      meetsBreakpointCondition: (condition) => meetsBreakpoint(condition, this.canvas),
      // Steps a frame instead of drawing one. `onBlob` is not called, so no image arrives.
      renderToImage: () => this.frame(0),
    },
    getCurrentCamera: () => this.camera,
    // The second comparison flips the first for any type other than `CAMERA_ACTIVE`: for the
    // active camera the result is true with that type and false with another.
    meetsCameraCondition: ({ type }, object) => (object === this.activeCamera) === (type === "CAMERA_ACTIVE"),
    isXRAvailable: () => true,
    isARAvailable: () => false,
    getLogger: () => ({ logEvent: (event) => this.analytics.push(event) }),
    // `storeState` is looked up at the time of the call, so a test can replace it on the instance
    // after construction.
    createProjectStateId: (projectId, state) => this.storeState(projectId, state),
  };
  readonly dispatcher: InteractionEventDispatcher;
  private readonly checker: InteractionConditionChecker;

  constructor(readonly scene = new SceneLibrary()) {
    this.dispatcher = new InteractionEventDispatcher(scene, this.services);
    this.checker = new InteractionConditionChecker(scene, this.services);
    // With a field of view of 90 degrees, the half height at distance 10 is 10 * tan(45°) = 10,
    // and the aspect of 1 gives the same width. The aspect does not follow `canvas`.
    this.camera.setView(new Vector3(0, -10, 0), new Vector3(), new Vector3(0, 0, 1));
    this.camera.setAspect(1);
    this.camera.setPerspectiveFOV(90);
    // A camera request only changes what camera conditions see; `getCurrentCamera` goes on
    // returning `camera`.
    this.scene.interactions.sigCameraRequest.connect(({ plugin }) => {
      this.activeCamera = plugin;
    });
  }

  async storeState(_projectId: string, _state: object): Promise<string> {
    return "c1";
  }

  add<Kind extends Plugin>(object: Kind, parent: Plugin | null = null): Kind {
    this.scene.add(object, null, true, null, parent);
    return object;
  }

  addObject(name: string, parent: Plugin | null = null): TestObject {
    return this.add(new TestObject(name), parent);
  }

  /** Adds an interaction; each array of conditions is one group. */
  on(
    type: InteractionTriggerType,
    object: ObjectReference | null,
    actions: InteractionAction[],
    ...conditions: InteractionCondition[][]
  ): Interaction {
    // Without conditions this is an empty list, not a list with one empty group.
    const conditionGroups = conditions.map((group) => new InteractionConditionGroup(group));
    const interaction = new Interaction(undefined, {
      triggers: [new InteractionTrigger(type, object)],
      actions,
      conditionGroups,
    });
    this.scene.interactions.add(interaction);
    return interaction;
  }

  /** Fires one action through a click on the object, and renders a still frame. */
  run(
    type: InteractionActionType,
    object?: ObjectReference | null,
    data?: ActionData | null,
    clicked?: Plugin,
  ): void {
    // Without `clicked`, the trigger has no object and the click below reports none either.
    const interaction = this.on("ON_CLICK", clicked ? { type: "PLUGIN", data: clicked } : null, [
      new InteractionAction(type, object, data),
    ]);
    this.click(clicked);
    // Removed so that a later click in the same test does not fire this action again.
    this.scene.interactions.remove(interaction);
  }

  click(object?: object): void {
    this.dispatcher.applyInteractionsOnClick(object);
    this.frame(0);
  }

  hover(object: object | null, x = 0.5, y = 0.5): void {
    this.dispatcher.applyInteractionsOnMouseMoveObject(object, {
      camera: this.camera,
      normalizedCoordinates: { x, y },
    });
    this.frame(0);
  }

  holds(condition: InteractionCondition): boolean {
    return this.checker.meetsCondition(condition);
  }

  frame(deltaTime: number): void {
    // The order matters: pending actions come first, so that what they start is advanced in this
    // same frame, and look-ats come after the animations and transformations, so that they aim at
    // where objects are now.
    const { scene, camera } = this;
    scene.interactions.applyPendingActions(deltaTime);
    scene.animations.applyAnimations(deltaTime);
    scene.transformationStates.applyTransformations(deltaTime);
    // The eye must be set before the look-ats are applied, because this call marks the ones that
    // need a new rotation. The cursor is (0, 0), a corner of the screen, whatever coordinates
    // `hover` was given.
    scene.lookAtController.setCameraAndCursor(
      camera.getPosition(),
      camera.getViewMatrix(),
      camera.getProjectionMatrix(),
      new Vector2(),
    );
    scene.lookAtController.applyTransformations(deltaTime);
    scene.getTextures().textureAnimator.applyAnimations(deltaTime);
  }
}
