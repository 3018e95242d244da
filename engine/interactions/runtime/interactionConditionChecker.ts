/*
 * Evaluates interaction conditions by narrowing twice: first on the class of the object a
 * condition refers to, then on the condition type. What can be read directly from objects is
 * compared here, while questions about running animations, sounds, transformations, cameras or the
 * device are passed to the controller that knows the answer. Checks for paired types share one
 * pattern, in which the observed fact is compared with whether the type is the positive one of the
 * pair. Nothing is cached, so each call reflects the current state.
 */
import { Expression } from "../../expressions/expression";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { AnimatedTexture } from "../../textures/animated/animatedTexture";
import { Sound } from "../../textures/sound";
import { UserInterface } from "../../ui/model/userInterface";
import { Animation } from "../animation/animation";
import { type ConditionChecker, Interaction } from "../model/interaction";
import type { InteractionCondition } from "../model/interactionCondition";
import type { Replacements } from "../model/interactionTrigger";
import * as types from "../model/interactionTypes";
import { isOneOf } from "../model/interactionTypes";
import { getObjects, type ObjectOrSelection } from "../objectLists";
import type { ConditionServices } from "./viewerServices";

/** Returns whether a condition holds at this moment. A type that doesn't fit the condition's object never holds. */
export class InteractionConditionChecker implements ConditionChecker {
  constructor(
    private readonly scene: SceneLibrary,
    private readonly viewer: ConditionServices,
  ) {}

  /** `replacements` supplies the trigger object of conditions on `SELF`. */
  meetsCondition(
    condition: InteractionCondition | null | undefined,
    replacements?: Replacements<InteractionCondition>,
  ): boolean {
    // A condition that is missing or not valid doesn't block its interaction. This differs from a
    // type that doesn't suit the object, which gives false further down.
    if (!this.isValidCondition(condition)) return true;
    const { scene } = this;
    const { object } = condition;
    // `has` is tested separately from the value, so a replacement that is itself empty still wins
    // over the condition's own data. Without an entry for this condition, the stored data is used.
    const data =
      object.type === "SELF" && replacements?.has(condition) ? replacements.get(condition) : object.data;

    // Plugins go first through the checks that make sense for a single object, and then share the
    // rest with selections.
    if (data instanceof Plugin) return this.meetsPluginCondition(condition, data);
    if (data instanceof PluginSelection) return this.meetsPluginOrPluginSelectionCondition(condition, data);
    if (data instanceof Animation) return scene.animations.meetsAnimationCondition(condition);
    if (data instanceof AnimatedTexture) return scene.getTextures().meetsTextureAnimationCondition(condition);
    // Wrapped in an array so that an interface goes through the same visibility check as scene
    // objects.
    if (data instanceof UserInterface) return meetsVisibilityCondition(condition, [data]);
    if (data instanceof Interaction)
      return condition.type === (data.isDisabled() ? "INTERACTION_DISABLED" : "INTERACTION_ENABLED");
    if (data instanceof Sound) return scene.soundLibrary.meetsSoundCondition(condition);
    // Any truthy result counts as met, so an expression that gives 0 or an empty text is not met.
    if (data instanceof Expression) return Boolean(data.interpret());
    // What remains are conditions without concrete data, which are told apart by the reference
    // type instead of by class.
    return this.meetsAllAnyOrVoidPluginCondition(condition);
  }

  /** A condition on something outside the previewed part of the scene isn't valid, and counts as met. */
  private isValidCondition(
    condition: InteractionCondition | null | undefined,
  ): condition is InteractionCondition {
    if (!condition) return false;
    // Expressions skip the preview check. The condition's own reference is tested here, before any
    // replacement for `SELF` is looked up.
    return (
      condition.object.type === "EXPRESSION" ||
      condition.isValid((data) => this.scene.interactions.previewableDataContains(data))
    );
  }

  private meetsPluginCondition(condition: InteractionCondition, object: Plugin): boolean {
    // These types exist for single objects. On a selection they aren't tested, and they end as not
    // met in the visibility check.
    if (isOneOf(types.InteractionObjectSwitcherConditionType, condition.type))
      return meetsObjectSwitcherCondition(condition, object);
    if (isOneOf(types.InteractionCameraConditionType, condition.type))
      return this.viewer.meetsCameraCondition(condition, object);
    return this.meetsPluginOrPluginSelectionCondition(condition, object);
  }

  private meetsPluginOrPluginSelectionCondition(
    condition: InteractionCondition,
    target: ObjectOrSelection,
  ): boolean {
    const { scene } = this;
    const { type } = condition;
    // `getObjects` turns a single object and a selection into the same list, so the material and
    // visibility checks need no separate cases.
    if (isOneOf(types.InteractionMaterialSwitcherConditionType, type))
      return meetsMaterialSwitcherCondition(condition, getObjects(target));
    if (isOneOf(types.InteractionTransformationStateConditionType, type))
      return scene.transformationStates.meetsTransformationStateCondition(condition, target);
    if (isOneOf(types.InteractionLookAtConditionType, type))
      return scene.lookAtController.meetsLookAtCondition(condition, target);
    if (isOneOf(types.InteractionHighlightConditionType, type))
      return this.meetsHighlightCondition(condition, target);
    // The last resort for every type not caught above; the function rejects types that aren't
    // about visibility.
    return meetsVisibilityCondition(condition, getObjects(target));
  }

  private meetsAllAnyOrVoidPluginCondition(condition: InteractionCondition): boolean {
    const { viewer } = this;
    const { type, object } = condition;
    if (object.type === "ALL" || object.type === "ANY") {
      // Highlighting is the one family that can be asked of `ALL` or `ANY`; other types on them
      // are not met. No target is passed, so the controller has to go by the condition itself.
      return (
        isOneOf(types.InteractionHighlightConditionType, type) && this.meetsHighlightCondition(condition)
      );
    }
    // From here on the conditions concern the viewer or the device and refer to no object at all.
    if (object.type !== "VOID") return false;
    if (isOneOf(types.InteractionBreakpointConditionType, type))
      return viewer.renderer.meetsBreakpointCondition(condition);
    // Comparing the two booleans serves both types of the pair: with XR unavailable, XR_AVAILABLE
    // gives false === true, which is not met, and its counterpart gives false === false, which is
    // met.
    if (isOneOf(types.InteractionXRAvailableConditionType, type))
      return viewer.isXRAvailable() === (type === "XR_AVAILABLE");
    if (isOneOf(types.InteractionARAvailableConditionType, type))
      return viewer.isARAvailable() === (type === "AR_AVAILABLE");
    return false;
  }

  private meetsHighlightCondition(condition: InteractionCondition, target?: ObjectOrSelection): boolean {
    // Only a condition on `ALL` needs the walk over the scene.
    const allObjects = condition.object.type === "ALL" ? this.scene.getAllRecursive() : [];
    return this.scene.highlightController.meetsHighlightCondition(allObjects, condition, target);
  }
}

function meetsVisibilityCondition(
  { type }: InteractionCondition,
  objects: readonly { isVisible(): boolean }[],
): boolean {
  // Needed because the comparison below would read any foreign type as "hidden" and could report
  // it as met.
  if (!isOneOf(types.InteractionObjectNodeConditionType, type)) return false;
  // Every object has to agree, so a selection with shown and hidden members meets neither
  // condition. An empty list meets both.
  return objects.every((object) => object.isVisible() === (type === "VISIBILITY_SHOWN"));
}

function meetsMaterialSwitcherCondition(
  { type, additionalData }: InteractionCondition,
  objects: readonly Plugin[],
): boolean {
  const material = additionalData.material?.data;
  // The materials are compared by identity, separately for each object. If one of two objects has
  // the material, the "active" condition fails on the second object and its opposite fails on the
  // first, so neither is met.
  return objects.every(
    (object) => (object.getActiveMaterial() === material) === (type === "MATERIAL_SWITCHER_ACTIVE"),
  );
}

function meetsObjectSwitcherCondition(
  { type, additionalData }: InteractionCondition,
  object: Plugin,
): boolean {
  // The type promises a switcher, so another object here points to inconsistent scene data. It is
  // logged and counts as not met, whichever type of the pair was asked.
  if (!(object instanceof ObjectSwitcher)) {
    console.error("condition check expected object switcher");
    return false;
  }
  // The child is compared by identity with the referenced one, and the result is flipped for the
  // "not active" type.
  return (object.getActiveChild() === additionalData.child?.data) === (type === "OBJECT_SWITCHER_ACTIVE");
}
