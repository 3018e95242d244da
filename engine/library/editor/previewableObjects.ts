/*
 * Selects the parts of a library that matter in a preview. The order is important: object and UI
 * trees are pruned first, then textures, selections and animations are derived from what was kept.
 * Interactions come last, because their triggers and actions are tested against all the sets
 * gathered before them. The library itself is only read.
 */
import type { QeltEvent } from "../../core/model/qeltEvent";
import { sceneObjects } from "../../core/model/sceneObjects";
import type { Variable } from "../../expressions/variable";
import type { Animation } from "../../interactions/animation/animation";
import { Interaction } from "../../interactions/model/interaction";
import type { ObjectTest } from "../../interactions/model/objectReference";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { Plugin } from "../../scene/plugin/plugin";
import { AnimatedTexture } from "../../textures/animated/animatedTexture";
import type { Sound } from "../../textures/sound";
import type { UserInterface } from "../../ui/model/userInterface";
import { userInterfaceObjects } from "../../ui/model/vocabulary";
import { getHotspotTextures } from "../bookkeeping/usedEntries";
import { getElementTextures } from "../collections/userInterfaceLibrary";
import { isEmptyBufferObject } from "../objectKinds";
import type { SceneLibrary } from "../sceneLibrary";
import { pruneTrees } from "../treeNodes";
import { getIndispensableObjects } from "./indispensableObjects";

export interface PreviewableObjects {
  readonly plugins: Set<Plugin>;
  readonly uis: Set<UserInterface>;
  readonly animations: Set<Animation>;
  readonly interactions: Set<Interaction>;
  readonly materials: Set<MaterialInterface>;
  readonly textures: Set<AnimatedTexture>;
  readonly sounds: Set<Sound>;
  readonly events: Set<QeltEvent>;
  readonly variables: Set<Variable>;
}

/** The kinds whose children are only their parts. */
const COMPOUND_TYPES: readonly unknown[] = [sceneObjects.SVG_OBJECT, sceneObjects.NURBS_OBJECT];

/** What takes part in a preview of the scene as it would be published. */
export function getPreviewableObjects(library: SceneLibrary): PreviewableObjects {
  const interacted = library.interactions.getAllInteractedObjects();
  // This second lookup, with the flag set, supplies just the materials and animated textures
  // below; everything else is taken from the first.
  const actedOn = library.interactions.getAllInteractedObjects(true);
  // Hidden nodes in this set pass canShow, because an interaction may involve them or the scene
  // can't do without them.
  const needed = new Set<unknown>([
    ...interacted.plugins,
    ...interacted.uis,
    ...getIndispensableObjects(library),
  ]);
  const canShow = (node: Plugin | UserInterface) => node.isVisible() || needed.has(node);

  // Being needed helps neither an empty buffer object nor a part of a compound: both are left out
  // before canShow is asked.
  const plugins = pruneTrees(
    library.objects,
    (object) =>
      !isEmptyBufferObject(object) && !COMPOUND_TYPES.includes(object.parent?.getType()) && canShow(object),
  ).kept;
  const uis = pruneTrees<UserInterface>(library.uiLibrary.uis, canShow).kept;
  // Materials go through a set first, so one that many objects share is asked for its textures
  // once. Of the textures collected here, only the animated ones get into the result.
  const shownTextures = [
    ...[...new Set(plugins.flatMap((object) => object.getMaterialList()))].flatMap((material) =>
      material.getTextures(),
    ),
    ...getHotspotTextures(plugins),
    ...uis.filter(({ type }) => type === userInterfaceObjects.IMAGE).flatMap(getElementTextures),
  ];
  const items = {
    plugins: new Set(plugins),
    uis: new Set(uis),
    materials: new Set(actedOn.materials),
    textures: new Set([
      ...actedOn.animatedTextures,
      ...shownTextures.filter((texture) => texture instanceof AnimatedTexture),
    ]),
    sounds: new Set(interacted.sounds),
    events: new Set(interacted.events),
    variables: new Set(interacted.variables),
  };

  const hasKept = (objects: readonly Plugin[]) => objects.some((object) => items.plugins.has(object));
  const selections = library.pluginSelections.getAll().filter((selection) => hasKept(selection.getObjects()));
  // One animated object among the kept ones is enough for an animation to stay, but an animation
  // without content is left out here.
  const driving = library.animations
    .getAll()
    .filter((animation) => !animation.isEmpty() && hasKept(animation.getAllAnimatedPlugins()));
  // Animations that interactions involve are added without the tests above, so an empty one can
  // still be listed.
  const animations = new Set([...driving, ...interacted.animations]);
  // Selections are needed for judging interactions but aren't returned. Interactions can't be in
  // this set yet, which is why those that target each other are handled separately below.
  const previewable = new Set<unknown>(
    [...Object.values(items), selections, animations].flatMap((group): unknown[] => [...group]),
  );
  const interactions = getEffectiveInteractions(library.interactions.getAll(), (item) =>
    previewable.has(item),
  );
  return { ...items, animations, interactions };
}

/** The interactions that can fire, by a trigger or through another one, and that would do something. */
function getEffectiveInteractions(all: readonly Interaction[], isPreviewable: ObjectTest): Set<Interaction> {
  // An interaction that targets itself is left out, as otherwise it would count as having an
  // effect merely by aiming at itself.
  const getOthersAimedAt = (interaction: Interaction) =>
    [...interaction.getAllActionObjects()].filter(
      (target): target is Interaction => target instanceof Interaction && target !== interaction,
    );
  const reachable = new Set(all.filter((interaction) => interaction.hasSomeValidTrigger(isPreviewable)));
  // A set's iterator also visits entries added during the loop. If A has a trigger and aims at B,
  // which aims at C, all three are reached in this one pass. A cycle ends because adding an entry
  // again does nothing.
  for (const interaction of reachable)
    for (const other of getOthersAimedAt(interaction)) reachable.add(other);
  // Whatever a reachable interaction targets is reachable too.
  const hasEffect = (interaction: Interaction) =>
    interaction.hasSomeValidAction(isPreviewable) || getOthersAimedAt(interaction).length > 0;
  // Filtering the full list again, rather than returning the reachable set, keeps the library's
  // order.
  return new Set(all.filter((interaction) => reachable.has(interaction) && hasEffect(interaction)));
}
