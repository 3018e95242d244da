import { LibraryObject } from "./libraryObject";

export const RecursionType = { PRE_ORDER: 0, POST_ORDER: 1 } as const;
export type RecursionType = (typeof RecursionType)[keyof typeof RecursionType];

/**
 * A library object in a tree. Subclasses add and remove children, editing `children` and the child's `parent`
 * together, and narrow both types by redeclaring them.
 */
export class ObjectNode<Change = unknown> extends LibraryObject<Change> {
  parent: ObjectNode | null = null;
  children: ObjectNode[] = [];
  type = "";

  canHaveChildren(): boolean {
    return false;
  }

  getType(): string {
    return this.type;
  }

  setParent(parent: ObjectNode | null): this {
    this.parent = parent;
    return this;
  }

  getParent(): ObjectNode | null {
    return this.parent;
  }

  forEachParent(cb: (parent: ObjectNode) => void): void {
    for (let node = this.parent; node !== null; node = node.parent) cb(node);
  }

  /** The direct child of that database id. */
  getChildById(id: string): ObjectNode | undefined {
    return this.children.find((child) => child.getDatabaseId() === id);
  }

  getChildren(): ObjectNode[] {
    return this.children;
  }

  /** Traverses this node and its descendants; `canContinue` decides for each node whether to visit its children. */
  forEachChildAndThis(
    cb: (node: ObjectNode) => void,
    canContinue?: (node: ObjectNode) => boolean,
    recursionType: RecursionType = RecursionType.PRE_ORDER,
  ): void {
    if (recursionType === RecursionType.PRE_ORDER) cb(this);
    if (canContinue === undefined || canContinue(this)) {
      // By index, so that children appended during the traversal are visited too.
      for (let i = 0; i < this.children.length; i++) {
        this.children[i].forEachChildAndThis(cb, canContinue, recursionType);
      }
    }
    if (recursionType === RecursionType.POST_ORDER) cb(this);
  }

  /** The first node in pre-order, this one included, for which the predicate holds. */
  findChildAndThis(cb: (node: ObjectNode) => boolean): ObjectNode | null {
    if (cb(this)) return this;
    for (const child of this.children) {
      const found = child.findChildAndThis(cb);
      if (found !== null) return found;
    }
    return null;
  }
}
