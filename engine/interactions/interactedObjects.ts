/*
 * Gathers the scene items that a list of interactions refers to. The full listing flattens the
 * references into one set and then sorts them into kinds by class. A second, narrower walk visits
 * the actions alone and picks out animated textures. Both compute their result afresh on each call
 * and keep no state.
 */
import { QeltEvent } from "../core/model/qeltEvent";
import { Variable } from "../expressions/variable";
import { MaterialPBR } from "../materials/materialPbr";
import { Plugin } from "../scene/plugin/plugin";
import { PluginSelection } from "../scene/selection/pluginSelection";
import { AnimatedTexture } from "../textures/animated/animatedTexture";
import { Sound } from "../textures/sound";
import { UserInterface } from "../ui/model/userInterface";
import { Animation } from "./animation/animation";
import type { Interaction } from "./model/interaction";
import type { InteractionAction } from "./model/interactionAction";
import { TransformationState } from "./transitions/transformationState";

/** The scene items that interactions refer to, by kind, each once in order of first use. */
export interface InteractedObjects {
  /** Followed by the members of the selections. */
  readonly plugins: Plugin[];
  readonly pluginSelections: PluginSelection[];
  readonly uis: UserInterface[];
  readonly animations: Animation[];
  readonly animatedTextures: AnimatedTexture[];
  readonly transformationStates: TransformationState[];
  readonly materials: MaterialPBR[];
  readonly sounds: Sound[];
  readonly events: QeltEvent[];
  readonly variables: Variable[];
}

export function getInteractedObjects(
  interactions: readonly Interaction[],
  actionsOnly: boolean,
): InteractedObjects {
  // `flatMap` flattens arrays only, so the action objects are spread into one first.
  const all = interactions.flatMap((interaction) =>
    actionsOnly ? [...interaction.getAllActionObjects()] : interaction.getAllInteractedObjects(),
  );
  // A set keeps the place of the first insertion, which gives the order of first use and leaves no
  // duplicates for the lists below.
  const objects = [...new Set(all)];
  // `instanceof` accepts subclasses too, so a `TextData` is listed under `uis`. Null and values of
  // other classes match nothing and drop out.
  const ofKind = <Kind>(Class: abstract new (...args: never[]) => Kind) =>
    objects.filter((object) => object instanceof Class) as Kind[];
  const pluginSelections = ofKind(PluginSelection);
  // An object that is both named directly and a member of a selection appears once, at its direct
  // place.
  return {
    plugins: [
      ...new Set([
        ...ofKind<Plugin>(Plugin),
        ...pluginSelections.flatMap((selection) => selection.getObjects()),
      ]),
    ],
    pluginSelections,
    uis: ofKind<UserInterface>(UserInterface),
    animations: ofKind(Animation),
    animatedTextures: ofKind(AnimatedTexture),
    transformationStates: ofKind(TransformationState),
    materials: ofKind(MaterialPBR),
    sounds: ofKind(Sound),
    events: ofKind(QeltEvent),
    variables: ofKind(Variable),
  };
}

/** The animated textures that actions target, without the cost of sorting everything else. */
export function getActionTextures(interactions: readonly Interaction[]): AnimatedTexture[] {
  const textures: AnimatedTexture[] = [];
  // Each action needs an `object` for this destructuring, but its `data` may be null, which fails
  // the class test and is passed over.
  const collect = ({ object: { data } }: InteractionAction) => {
    if (data instanceof AnimatedTexture && !textures.includes(data)) textures.push(data);
  };
  for (const interaction of interactions) interaction.forEachAction(collect);
  return textures;
}
