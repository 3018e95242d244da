import type { ChangeRecord } from "../../core/model/changeRecord";
import { LibraryObject } from "../../core/model/libraryObject";
import type { ExpressionValue } from "../../expressions/expressionValue";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { Plugin } from "../plugin/plugin";
import type { ReflectionSelection } from "../sceneServices";

export const PluginSelectionChangeType = {
  /** The selection joined the scene; only the scene library's change tracking reports it. */
  ADD: "ADD",
  /** The selection left the scene; reported like `ADD`. */
  REMOVE: "REMOVE",
  NAME: "NAME",
  /** The members. */
  OBJECT: "OBJECT",
} as const;
export type PluginSelectionChangeType =
  (typeof PluginSelectionChangeType)[keyof typeof PluginSelectionChangeType];

export type PluginSelectionChange = ChangeRecord<PluginSelection, PluginSelectionChangeType>;

type Optional<T> = T | null | undefined;

/** A named set of objects, stored with the scene, for all that may refer to several objects at once. */
export class PluginSelection extends LibraryObject<PluginSelectionChange> implements ReflectionSelection {
  /** Expressions can't read anything of it. */
  readonly derivationKeys: readonly string[] = [];
  /** In the order in which they were added. */
  readonly plugins: Set<Plugin>;

  constructor(
    private pName = "Selection 1",
    id?: string | null,
    plugins: Iterable<Plugin> = [],
    instanceId?: string | null,
  ) {
    super(id, instanceId);
    this.plugins = new Set(plugins);
  }

  getName(): string {
    return this.pName;
  }

  setName(name: string): void {
    if (name === this.pName) return;
    this.pName = name;
    this.emitChange(PluginSelectionChangeType.NAME);
  }

  getObjects(): Plugin[] {
    return [...this.plugins];
  }

  contains(object: LibraryObject): boolean {
    return this.plugins.has(object as Plugin);
  }

  /** Whether the object is a member or somewhere below one. */
  containsRecursively(object: Plugin): boolean {
    return object.findParentAndThis((parent) => this.plugins.has(parent)) !== null;
  }

  equalsInPluginContent(objects: readonly Plugin[]): boolean {
    return objects.length === this.plugins.size && objects.every((object) => this.plugins.has(object));
  }

  getAllMaterialsRecursive(): MaterialInterface[] {
    return [...new Set(this.getObjects().flatMap((object) => object.getAllMaterialsRecursive()))];
  }

  /** In this order. */
  setObjects(objects: readonly Plugin[]): void {
    this.plugins.clear();
    for (const object of objects) this.plugins.add(object);
    this.emitChange(PluginSelectionChangeType.OBJECT);
  }

  addObject(object: Optional<Plugin>): void {
    this.addObjects([object]);
  }

  addObjects(objects: readonly Optional<Plugin>[]): void {
    const added = objects.filter((object) => object && !this.plugins.has(object)) as Plugin[];
    if (added.length === 0) return;
    for (const object of added) this.plugins.add(object);
    this.emitChange(PluginSelectionChangeType.OBJECT);
  }

  removeObject(object: Optional<Plugin>): void {
    this.removeObjects([object]);
  }

  removeObjects(objects: readonly Optional<Plugin>[]): void {
    const removed = objects.filter((object) => object && this.plugins.delete(object));
    if (removed.length > 0) this.emitChange(PluginSelectionChangeType.OBJECT);
  }

  /** The new object becomes the last member. */
  replaceObject(oldObject: Optional<Plugin>, newObject: Optional<Plugin>): void {
    if (!oldObject || !newObject || !this.plugins.has(oldObject) || this.plugins.has(newObject)) return;
    this.plugins.delete(oldObject);
    this.plugins.add(newObject);
    this.emitChange(PluginSelectionChangeType.OBJECT);
  }

  deriveValueForExpression(_key: string): ExpressionValue {
    throw new Error("Method not implemented.");
  }

  private emitChange(type: PluginSelectionChangeType): void {
    this.sigChange.emit({ self: this, type, data: undefined });
  }
}
