/*
 * Holds the user-interface elements as trees, finds them by id, name, type, group or referenced
 * object, and edits them with undo. Only top-level elements are in `uis`; the others hang from
 * their parents, and searches walk the trees on each call, so there is no index to keep in step.
 * Edits such as `remove` and `move` check `contains`, note the old place, and give `runEdit` a
 * step and its reverse. Those steps use the atomic methods, which change the trees first and then
 * emit. The methods near the end carry changes of scene objects over to the elements that refer to
 * them or are listed under them.
 */
import { LibraryBase } from "../../core/model/libraryBase";
import type { LibraryObject } from "../../core/model/libraryObject";
import type { RecursionType } from "../../core/model/objectNode";
import { sceneObjects } from "../../core/model/sceneObjects";
import { Signal } from "../../core/signal";
import { type Recorder, runEdit } from "../../core/undoRedo";
import { nextAvailableName } from "../../core/values/nextAvailableName";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import type { QeltTexture } from "../../textures/qeltTexture";
import type { UserInterface } from "../../ui/model/userInterface";
import type { UserInterfaceType } from "../../ui/model/vocabulary";
import { Customizer } from "../../ui/model/widgets/customizer";
import { ImageDataSettings } from "../../ui/model/widgets/imageData";
import { ObjectSwitcherData } from "../../ui/model/widgets/objectSwitcherData";
import { SwitcherSettings } from "../../ui/model/widgets/switcherSettings";
import {
  EXPANDED,
  findInTrees,
  flattenTrees,
  getNextSibling,
  insertBefore,
  isInSubtree,
  toggleFlag,
  VISIBLE,
} from "../treeNodes";

/**
 * As `next`, null means that there is no sibling to go before; as `parent`, it means the top
 * level.
 */
type Place = UserInterface | null;
type TypeFilter = UserInterfaceType | "";

export interface UIRemoval {
  /** The top of the removed subtree. */
  readonly ui: UserInterface;
  /** Whether listeners should take the subtree out of the interactions; not so for a move or a replacement. */
  readonly removeUIFromAll: boolean;
}

/** The textures of one element, also those of swatches that show as a list at present. */
export function getElementTextures({ settings }: UserInterface): QeltTexture[] {
  // An image without a texture gives an empty list, so callers can flatten the results without a
  // check.
  if (settings instanceof ImageDataSettings) return settings.texture ? [settings.texture] : [];
  return settings instanceof SwitcherSettings ? settings.getTextures() : [];
}

function ofType(elements: UserInterface[], type: TypeFilter): UserInterface[] {
  return type ? elements.filter((element) => element.getType() === type) : elements;
}

/**
 * The user-interface elements of a scene: a list of trees. A place in it is "before `next` among the children of
 * `parent`"; the parent of `next` wins over the one given.
 */
export class UserInterfaceLibrary extends LibraryBase<UserInterface> {
  readonly uis: UserInterface[] = [];
  /** Emits for an added element and for each one below it, in pre-order. */
  readonly sigUIAdded = new Signal<UserInterface>();
  /**
   * Emits once for a whole subtree, after its top was taken out, unlike the signal for additions.
   * Listeners that care about the elements below must walk them.
   */
  readonly sigUIRemoved = new Signal<UIRemoval>();
  /**
   * Emits last in a replacement, after the signals for the removal and the addition, when the new
   * element is in place.
   */
  readonly sigUIReplaced = new Signal<{ readonly oldUi: UserInterface; readonly newUi: UserInterface }>();

  // Lookups

  isEmpty(): boolean {
    return this.uis.length === 0;
  }

  contains(element: UserInterface): boolean {
    // Climbs to the top level and needs a true link at every step, so an element below a removed
    // parent doesn't count as contained either.
    const { parent } = element;
    // A clone names the parent of its original without being its child.
    return parent ? parent.children.includes(element) && this.contains(parent) : this.uis.includes(element);
  }

  getAll(type: TypeFilter = ""): UserInterface[] {
    // A copy, so that callers can add or remove elements while they loop over it.
    return ofType([...this.uis], type);
  }

  getAllRecursive(type: TypeFilter = "", order?: RecursionType): UserInterface[] {
    return ofType(flattenTrees(this.uis, order), type);
  }

  getNonEmptyCustomizers(): UserInterface[] {
    // Looks at the top level only; nested elements with children are left out.
    return this.uis.filter(({ children }) => children.length > 0);
  }

  getAllSubobject(): UserInterface[] {
    return this.getAllRecursive().filter((element) => !(element instanceof Customizer));
  }

  /** A texture that two elements show is listed twice. */
  getAllTextures(): QeltTexture[] {
    return this.getAllRecursive().flatMap(getElementTextures);
  }

  getById(id: string): UserInterface | null {
    return findInTrees(this.uis, ({ databaseId }) => databaseId === id);
  }

  override getByName(name: string): UserInterface | null {
    return findInTrees(this.uis, (element) => element.getName() === name);
  }

  getNextObject(element: UserInterface): UserInterface | null {
    return getNextSibling(element, this.uis);
  }

  getNextAvailableName(name: string): string {
    // Names are compared over all trees, not just among siblings.
    return nextAvailableName(name, new Set(this.getAllRecursive().map((element) => element.getName())));
  }

  /** The elements listed under one of the objects or, with `includeAncestors`, anywhere below one. */
  getByObjectListParents(
    objects: readonly Plugin[],
    includeAncestors = false,
    recursive = true,
  ): UserInterface[] {
    const wanted = new Set(objects);
    return (recursive ? this.getAllRecursive() : this.uis).filter((element) => {
      const group = element.getObjectListParent();
      if (!group) return false;
      // If group B lies in group A, an element listed under B is found for [B] either way, but for
      // [A] only with `includeAncestors`.
      return includeAncestors ? !!group.findParentAndThis((object) => wanted.has(object)) : wanted.has(group);
    });
  }

  /** Only plain groups list elements. */
  getByObjectListParent(object: Plugin, recursive = true): UserInterface[] {
    if (object.getType() !== sceneObjects.EMPTY_OBJECT) return [];
    return this.getByObjectListParents([object], false, recursive);
  }

  getByObjectListParentAndItsParents(objects: readonly Plugin[]): UserInterface[] {
    return this.getByObjectListParents(objects, true);
  }

  /** With `throughSwitchers`, an element that drives a switcher is listed once for each given object in that switcher. */
  getByReferenceObjects(
    objects: readonly LibraryObject[],
    type: TypeFilter = "",
    throughSwitchers = true,
  ): UserInterface[] {
    const wanted = new Set(objects);
    return this.getAllRecursive(type).flatMap((element) => {
      const reference = element.getReferenceObject();
      if (throughSwitchers && reference instanceof ObjectSwitcher) {
        // For a switcher that holds A and B, the objects [A, B] give the element twice, [A] gives
        // it once, and an object elsewhere gives nothing.
        const inside = [...wanted].filter(
          (object) => object instanceof Plugin && isInSubtree<Plugin>(object, reference),
        );
        return inside.map(() => element);
      }
      // A reference to something else, such as a variable, doesn't match here even if it is among
      // the objects; `removeReference` compares those directly.
      const isSceneReference = reference instanceof Plugin || reference instanceof PluginSelection;
      return isSceneReference && wanted.has(reference) ? [element] : [];
    });
  }

  /** Every object whose removal would change an element. */
  getReferencedPlugins(): Set<Plugin> {
    const objects = this.getAllRecursive().flatMap((element) => {
      const reference = element.getReferenceObject();
      // A switcher element depends on everything inside its switcher, so the whole subtree counts
      // and not just the switcher itself.
      const driven =
        reference instanceof ObjectSwitcher ? reference.getChildrenAndThisRecursive() : [reference];
      return [element.getObjectListParent(), ...driven];
    });
    // Drops the nulls of elements without a group or reference, and references that aren't scene
    // objects, such as selections.
    return new Set(objects.filter((object) => object instanceof Plugin));
  }

  // Edits

  add(
    element: UserInterface,
    undoredo?: Recorder,
    keepName = true,
    next: Place = null,
    parent: Place = null,
  ): boolean {
    // An element that is in the trees already stays where it is, and no step is recorded; `move`
    // is the way to change its place.
    if (this.contains(element)) return false;
    runEdit(
      undoredo,
      () => this.atomicAdd(element, keepName, next, parent),
      () => this.atomicRemove(element),
    );
    return true;
  }

  remove(element: UserInterface, undoredo?: Recorder): boolean {
    if (!this.contains(element)) return false;
    // Must be read before the edit, since the next sibling can't be found once the element is out.
    const place = this.getPlace(element);
    runEdit(
      undoredo,
      () => this.atomicRemove(element),
      () => this.atomicAdd(element, true, ...place),
    );
    return true;
  }

  removeAll(elements: readonly UserInterface[]): void {
    // Records nothing. An element that went out with its parent earlier in the list fails the
    // check in `remove` and is skipped.
    for (const element of elements) this.remove(element);
  }

  /** Refuses to move an element into itself. */
  move(element: UserInterface, undoredo?: Recorder, next: Place = null, parent: Place = null): boolean {
    // Tests the container that will really be used, where the parent of `next` comes first. Inside
    // its own subtree the element would be cut off from the top level.
    if (!this.contains(element) || isInSubtree(next?.parent ?? parent, element)) return false;
    const place = this.getPlace(element);
    // A move may rename. If two elements are called "Text", moving one gives it another name, so
    // the undo has to set the old name as well as the place.
    const name = element.getName();
    runEdit(
      undoredo,
      () => this.atomicMove(element, next, parent),
      () => {
        this.atomicMove(element, ...place);
        element.setName(name);
      },
    );
    return true;
  }

  /** Lists a panel under another group of the scene. */
  moveCustomizer(customizer: UserInterface, undoredo: Recorder = null, group: Plugin | null = null): boolean {
    if (!(customizer instanceof Customizer) || !this.contains(customizer)) return false;
    customizer.setObjectListParent(group, undoredo);
    return true;
  }

  /**
   * The new element doesn't take over the old one's place by itself: without `next` and `parent`
   * it goes to the top level. Callers that want the same place must pass it.
   */
  replace(
    oldUi: UserInterface,
    newUi: UserInterface,
    next: Place = null,
    parent: Place = null,
    undoredo?: Recorder,
  ): boolean {
    // A new element that is already in the trees is refused, since it would end up in two places.
    if (!this.contains(oldUi) || this.contains(newUi)) return false;
    const place = this.getPlace(oldUi);
    const name = oldUi.getName();
    runEdit(
      undoredo,
      () => this.swap(oldUi, newUi, next, parent),
      () => {
        this.swap(newUi, oldUi, ...place);
        oldUi.setName(name);
      },
    );
    return true;
  }

  toggleObjectsExpanded(elements: readonly UserInterface[], undoredo?: Recorder, value?: boolean): void {
    toggleFlag(EXPANDED, elements, undoredo, value);
  }

  toggleObjectsVisibility(elements: readonly UserInterface[], undoredo?: Recorder, value?: boolean): void {
    toggleFlag(VISIBLE, elements, undoredo, value);
  }

  atomicAdd(element: UserInterface, keepName = false, next: Place = null, parent: Place = null): void {
    // The name is sought before the insertion, or the element would find its own name taken. Only
    // the top of the subtree is renamed; elements below keep their names.
    if (!keepName) element.setName(this.getNextAvailableName(element.getName()));
    const container = next?.parent ?? parent;
    if (container) {
      container.setChild(element, next);
    } else {
      element.parent?.unsetChildren([element]);
      // `contains` trusts the parent link, so a top-level element that still named a parent would
      // count as missing.
      element.setParent(null);
      this.insert(element, next);
    }
    // Listeners are called once the whole subtree is in place, so they can already look up any
    // element of it.
    for (const added of flattenTrees([element])) this.sigUIAdded.emit(added);
  }

  atomicMove(element: UserInterface, next: Place = null, parent: Place = null): void {
    const container = next?.parent ?? parent;
    // With false, listeners leave the interactions alone, since the element comes back at once.
    // They still get a removal and then the additions.
    this.atomicRemove(element, false);
    this.atomicAdd(element, false, next, container);
  }

  atomicRemove(element: UserInterface, removeUIFromAll = true): void {
    const index = this.uis.indexOf(element);
    // Only top-level elements have an index here; a nested one is released by its parent instead.
    if (index >= 0) this.uis.splice(index, 1);
    else element.parent?.unsetChildren([element]);
    // Emits without checking that anything was taken out, which is why `remove`, `move` and
    // `replace` test `contains` first.
    this.sigUIRemoved.emit({ ui: element, removeUIFromAll });
  }

  insert(element: UserInterface, next: Place = null): UserInterface[] {
    insertBefore(this.uis, element, next);
    return this.uis;
  }

  /** Emits nothing. */
  override clear(): void {
    // Empties the array in place, because `uis` is readonly and others may hold the same array.
    this.uis.length = 0;
  }

  // Following the scene

  removePluginFromAll(object: Plugin, undoredo?: Recorder): void {
    // References go first, while all elements are still in the trees. An element that both refers
    // to the object and is listed under it would otherwise be removed, missed by the search, and
    // return on undo with its old reference.
    this.removePluginReferenceFromAll(object, undoredo);
    this.removePluginParentFromAll(object, undoredo);
  }

  removePluginReferenceFromAll(object: Plugin, undoredo?: Recorder): void {
    this.replacePluginReferenceForAll(object, null, undoredo);
  }

  /** Of an item that isn't an object, such as a variable. */
  removeReference(item: LibraryObject, undoredo?: Recorder): void {
    for (const element of this.getAllRecursive())
      if (element.getReferenceObject() === item) element.setReferenceObject(null, undoredo);
  }

  removePluginParentFromAll(object: Plugin, undoredo?: Recorder): void {
    // Takes only elements listed directly under the object, not those of groups inside it. One
    // that left with its parent is skipped by `remove`.
    for (const element of this.getByObjectListParent(object)) this.remove(element, undoredo);
  }

  replacePluginFromAll(oldObject: Plugin, newObject: Plugin, undoredo?: Recorder): void {
    this.replacePluginReferenceForAll(oldObject, newObject, undoredo);
    if (newObject instanceof EmptyObject) this.replacePluginParentForAll(oldObject, newObject, undoredo);
  }

  replacePluginReferenceForAll(oldObject: Plugin, newObject: Plugin | null, undoredo?: Recorder): void {
    for (const element of this.getByReferenceObjects([oldObject])) {
      // An element that points at the object itself gets the new reference. One found through a
      // switcher keeps pointing at that switcher, and only its entry for the object inside
      // changes.
      if (element.getReferenceObject() === oldObject) element.setReferenceObject(newObject, undoredo);
      else if (element instanceof ObjectSwitcherData)
        element.replaceObjectReference(oldObject, newObject, undoredo);
    }
  }

  replacePluginParentForAll(oldObject: Plugin, newObject: Plugin | null, undoredo?: Recorder): void {
    // With null, the elements stay in the library but are no longer listed under a group.
    for (const element of this.getByObjectListParent(oldObject))
      element.setObjectListParent(newObject, undoredo);
  }

  /** Lets every object that a material switcher drives show any material that one of them has. */
  addTempMaterialsOfRefObject(element: UserInterface): void {
    const reference = element.getReferenceObject();
    const isGroup = reference instanceof Plugin && reference.canHaveChildren();
    // A single object has no others to share materials with, so only groups and selections go on.
    if (!isGroup && !(reference instanceof PluginSelection)) return;
    // Collected once, before any object gets temporary ones. If a box has red and a sphere has
    // blue, both are given red and blue.
    const materials = reference.getAllMaterialsRecursive();
    for (const object of flattenTrees<Plugin>(
      reference instanceof Plugin ? [reference] : reference.plugins,
    )) {
      if (object.canHaveMaterial()) object.addTemporaryMaterialsToList(materials);
    }
  }

  private getPlace(element: UserInterface): [next: Place, parent: Place] {
    // Both parts are needed: a last child has no next sibling, so only the parent tells where it
    // was. The order matches the last two parameters of `atomicAdd` and `swap`, into which the
    // pair is spread.
    return [this.getNextObject(element), element.parent];
  }

  private swap(oldUi: UserInterface, newUi: UserInterface, next: Place, parent: Place): void {
    // The old element leaves first, which frees its name, so a new element of the same name can
    // keep it.
    this.atomicRemove(oldUi, false);
    this.atomicAdd(newUi, false, next, parent);
    this.sigUIReplaced.emit({ oldUi, newUi });
  }
}
