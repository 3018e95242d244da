import type { Plugin, PluginChange } from "../scene/plugin/plugin";
import { findInTrees, flattenTrees, insertBefore } from "./treeNodes";

/**
 * The top-level objects of a scene, with an index that makes membership and lookups by id independent of the scene's
 * size. It also follows children that are attached directly. An object must not change its id while it is in the tree.
 */
export class ObjectTree {
  readonly roots: Plugin[] = [];
  private readonly rootSet = new Set<Plugin>();
  private readonly byId = new Map<string, Plugin>();
  /** Ids that several objects have had. Only a traversal can find which one comes first. */
  private readonly sharedIds = new Set<string>();
  /** What has joined since the last lookup: large projects are installed in one piece, which has to be short. */
  private readonly unindexed: Plugin[] = [];

  /** Both are called for each object of a subtree that joins or leaves the tree. */
  constructor(
    private readonly onAdd: (object: Plugin) => void,
    private readonly onRemove: (object: Plugin) => void,
  ) {}

  isRoot(object: Plugin): boolean {
    return this.rootSet.has(object);
  }

  contains(object: Plugin): boolean {
    return this.isRoot(object.getRootParent());
  }

  getById(id: string): Plugin | null {
    this.updateIndex();
    if (this.sharedIds.has(id)) return findInTrees(this.roots, ({ databaseId }) => databaseId === id);
    return this.byId.get(id) ?? null;
  }

  insertRoot(object: Plugin, next: Plugin | null): void {
    insertBefore(this.roots, object, next);
    this.rootSet.add(object);
    object.sigChildChange.connect(this.followChild, this);
    this.index(object);
  }

  removeRoot(object: Plugin): void {
    this.roots.splice(this.roots.indexOf(object), 1);
    this.rootSet.delete(object);
    object.sigChildChange.disconnect(this.followChild, this);
    this.unindex(object);
  }

  clear(): void {
    for (const object of flattenTrees(this.roots)) this.onRemove(object);
    for (const root of this.roots) root.sigChildChange.disconnect(this.followChild, this);
    this.roots.length = 0;
    this.rootSet.clear();
    this.byId.clear();
    this.sharedIds.clear();
    this.unindexed.length = 0;
  }

  private followChild({ self: child, type }: PluginChange): void {
    if (type !== null) return;
    if (this.contains(child)) this.index(child);
    else this.unindex(child);
  }

  private index(subtree: Plugin): void {
    for (const object of flattenTrees([subtree])) {
      this.unindexed.push(object);
      this.onAdd(object);
    }
  }

  private updateIndex(): void {
    for (const object of this.unindexed) {
      const other = this.byId.get(object.databaseId);
      if (other && other !== object) this.sharedIds.add(object.databaseId);
      else this.byId.set(object.databaseId, object);
    }
    this.unindexed.length = 0;
  }

  private unindex(subtree: Plugin): void {
    this.updateIndex();
    for (const object of flattenTrees([subtree])) {
      this.byId.delete(object.databaseId);
      this.onRemove(object);
    }
  }
}
