import { LibraryObject } from "../../core/model/libraryObject";
import type { ObjectNode } from "../../core/model/objectNode";
import { MaterialPBR } from "../../materials/materialPbr";
import { Plugin } from "../../scene/plugin/plugin";
import { UserInterface } from "../../ui/model/userInterface";
import type { Interaction } from "../model/interaction";
import { createInteractionPropertyObject, type ObjectReference } from "../model/objectReference";
import { getAncestry } from "../objectLists";

/** What the pointer is on. Anything but a scene object or an interface element counts as the background. */
export type Hit = object | null | undefined;

export function createMouseEventHitCanvasAnywhere(): ObjectReference {
  return createInteractionPropertyObject("CANVAS");
}

export function createMouseEventHitCanvasObject(hit: Hit): ObjectReference {
  if (hit instanceof Plugin) return createInteractionPropertyObject("PLUGIN", hit);
  return hit instanceof UserInterface
    ? createInteractionPropertyObject("UI", hit)
    : createInteractionPropertyObject("BACKGROUND");
}

/** The entry of a switcher widget. */
export function createMouseEventHitSubObject(hit: Hit): ObjectReference | undefined {
  if (hit instanceof Plugin) return createInteractionPropertyObject("PLUGIN", hit);
  return hit instanceof MaterialPBR ? createInteractionPropertyObject("MATERIAL", hit) : undefined;
}

/** The ancestors of a scene object or an interface element, nearest first. */
export function getParents(hit: Hit): ObjectNode[] {
  return hit instanceof Plugin || hit instanceof UserInterface ? getAncestry<ObjectNode>(hit.parent) : [];
}

/** The ancestors of a scene object; an interface element reports without its own. */
export function getObjectParents(hit: Hit): ObjectNode[] {
  return hit instanceof Plugin ? getParents(hit) : [];
}

export function referTo(hits: readonly Hit[]): ObjectReference[] {
  return hits.map(createMouseEventHitCanvasObject);
}

/** What the pointer leaves and enters on its way from one object to another: the ancestors they share are in neither. */
export function getCrossing(from: Hit, to: Hit): { exited: ObjectReference[]; entered: ObjectReference[] } {
  const oldParents = getObjectParents(from);
  const newParents = getParents(to);
  return {
    exited: referTo([from, ...oldParents.filter((parent) => parent !== to && !newParents.includes(parent))]),
    entered: referTo([
      to,
      ...newParents.filter(
        (parent) => !(from instanceof Plugin) || (parent !== from && !oldParents.includes(parent)),
      ),
    ]),
  };
}

/** The analytics parameters of a click: those of the first click trigger that names something that was clicked. */
export function describeClick(
  fired: readonly Interaction[],
  clicked: readonly ObjectReference[],
): Record<string, string> | undefined {
  const triggers = fired
    .flatMap((interaction) => interaction.getTriggers())
    .filter(({ type }) => type === "ON_CLICK");
  for (const { type = "", data } of triggers.map(({ object }) => object)) {
    if (!data && clicked.some((reference) => reference.type === type)) return { element_name: type, type };
    if (!(data instanceof Plugin || data instanceof UserInterface)) continue;
    if (
      clicked.some(
        (reference) =>
          reference.data instanceof LibraryObject && reference.data.databaseId === data.databaseId,
      )
    ) {
      return { element_name: data.getName(), type: data.type };
    }
  }
  return undefined;
}
