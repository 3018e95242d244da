/*
 * Builds small scenes for tests in nested calls and reads them back as plain strings. The free
 * functions return the object they made or changed, so a tree is written from the inside out. The
 * class adds such objects to a library that has its own changes tracker and undo history. A test
 * passes that history to the edits that undo() should take back.
 */
import { Vector3 } from "../../core/math";
import { UndoRedo } from "../../core/undoRedo";
import { makeCube } from "../../geometry/testing/testGeometries";
import type { ActionData } from "../../interactions/model/additionalData";
import { Interaction } from "../../interactions/model/interaction";
import { InteractionAction } from "../../interactions/model/interactionAction";
import { InteractionTrigger } from "../../interactions/model/interactionTrigger";
import type { InteractionActionType } from "../../interactions/model/interactionTypes";
import type { ObjectReference } from "../../interactions/model/objectReference";
import { DefaultChangesTracker } from "../../loading/tracking/defaultChangesTracker";
import { MaterialPBR } from "../../materials/materialPbr";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { BufferObject } from "../../scene/meshes/bufferObject";
import type { Plugin } from "../../scene/plugin/plugin";
import { Selection } from "../../scene/selection/selection";
import { SceneLibrary } from "../sceneLibrary";

/** A library that is wired as a viewer wires it, with an undo history. */
export class TestScene extends SceneLibrary {
  readonly tracker = new DefaultChangesTracker();
  readonly history = new UndoRedo();

  constructor(...objects: Plugin[]) {
    super();
    // Field initialisers run when super() has returned, so the tracker doesn't exist yet inside
    // the base constructor. Both connections come before the first add, so that they are in place
    // when the given objects arrive.
    this.connectChangesTracker(this.tracker);
    this.tracker.sigLibraryObjectChange.connect((change) => this.onLibraryObjectChange(change));
    for (const object of objects) this.add(object);
  }

  /** Undoes all that was recorded since the last call. */
  undo(): void {
    this.history.endBlock().undo();
  }

  /** The tree as in "A(B C) D". */
  outline(objects = this.objects): string {
    // Each level calls itself for the children: for A with B and C, the inner call gives "B C" and
    // the outer one "A(B C)". A leaf is its bare name, and an empty library gives an empty string.
    return objects
      .map(({ name, children }) => (children.length > 0 ? `${name}(${this.outline(children)})` : name))
      .join(" ");
  }

  /** Adds an interaction with one action, and returns the action. */
  onClick(
    type: InteractionActionType,
    object: ObjectReference,
    data: ActionData = {},
    clicked: ObjectReference = { type: "CANVAS" },
  ) {
    const action = new InteractionAction(type, object);
    // Merged key by key at the top level: the given entries win, and the action keeps its other
    // defaults.
    action.additionalData = { ...action.additionalData, ...data };
    const triggers = [new InteractionTrigger("ON_CLICK", clicked)];
    this.interactions.add(new Interaction(type, { triggers, actions: [action] }));
    return action;
  }
}

export function material(name: string): MaterialPBR {
  const result = new MaterialPBR();
  result.setName(name);
  return result;
}

/** A unit cube, on which the first of the materials is active. */
export function mesh(name: string, ...materials: MaterialPBR[]): BufferObject {
  const object = new BufferObject(makeCube());
  object.setName(name);
  // Only index 0 passes true as the last argument; without materials the loop adds nothing.
  for (const [i, listed] of materials.entries()) object.addMaterialToList(null, listed, true, i === 0);
  return object;
}

function withChildren<Parent extends Plugin>(parent: Parent, children: readonly Plugin[]): Parent {
  for (const child of children) parent.setChild(child);
  return parent;
}

export const group = (name: string, ...children: Plugin[]) => withChildren(new EmptyObject(name), children);
export const switcher = (name: string, ...children: Plugin[]) =>
  withChildren(new ObjectSwitcher(name), children);
export const plugin = (data: Plugin): ObjectReference => ({ type: "PLUGIN", data });
export const names = (items: Iterable<{ getName(): string }>) => [...items].map((item) => item.getName());

/**
 * Sets y and z to 0 as well and returns the same object, so at(2, mesh("B")) can stand directly
 * among the children of a group.
 */
export function at<Kind extends Plugin>(x: number, object: Kind): Kind {
  object.setPosition(new Vector3(x, 0, 0));
  return object;
}

export function select(...objects: Plugin[]): Selection {
  const selection = new Selection();
  selection.addObjects(objects);
  return selection;
}
