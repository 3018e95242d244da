interface TreeItem<Item> {
  readonly databaseId: string;
  readonly parent: Item | null;
  setChild(child: Item): void;
  unsetChildren(children: readonly Item[]): void;
}

/** The edits of a tree library: that of the scene objects, or that of the user-interface elements. */
export interface TreeLibrary<Item> {
  contains(item: Item): boolean;
  add(item: Item, undoredo: null, keepName: true, next: null, parent: Item | null): unknown;
  removeAll(items: readonly Item[]): unknown;
  replace(old: Item, item: Item, next: null, parent: Item | null): unknown;
  atomicRemove(item: Item, dropReferences: false): unknown;
}

/**
 * Makes `children` the children of `parent`, or the top level, pairing old and new ones by id. A parent that is not in
 * the library yet only gets them attached.
 */
export function syncChildren<Item extends TreeItem<Item>>(
  library: TreeLibrary<Item>,
  oldChildren: readonly Item[],
  children: readonly Item[],
  parent: Item | null,
): void {
  if (oldChildren.length + children.length === 0) return;
  const unpaired = new Map(oldChildren.map((child) => [child.databaseId, child]));
  const isInLibrary = parent === null || library.contains(parent);
  for (const child of children) {
    const old = unpaired.get(child.databaseId);
    unpaired.delete(child.databaseId);
    if (old) {
      if (old !== child) library.replace(old, child, null, parent);
      continue;
    }
    // An item of the scene that the project has somewhere else.
    if (library.contains(child)) library.atomicRemove(child, false);
    else child.parent?.unsetChildren([child]);

    if (isInLibrary) library.add(child, null, true, null, parent);
    else parent.setChild(child);
  }
  // Last, since a removal also deletes every material that no object of the library uses at that moment.
  library.removeAll([...unpaired.values()]);
}
