/*
 * Saves and loads a switcher together with the choice of its active child. The choice is stored as
 * an index into the node's reference list, so writing it also extends that list, and it can be
 * turned back into a child only when the references have been resolved.
 */
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { Plugin } from "../../scene/plugin/plugin";
import { type Dependencies, getDependency } from "../nodeRecord";
import type { LibraryObjectNode } from "../records/libraryObjectNode";
import { type ObjectField, ObjectSerializer } from "./objectSerializer";

/** Without an active child, it points past the end of the references. */
const ACTIVE_CHILD: ObjectField<ObjectSwitcher> = {
  key: "activeChildIndex",
  // The new length that push returns, less one, is the index of the added id: after one earlier
  // reference the child gets index 1.
  write: (switcher, { referenceDependencies }) => {
    const child = switcher.getActiveChild();
    return child ? referenceDependencies.push(child.getDatabaseId()) - 1 : referenceDependencies.length;
  },
};

export class ObjectSwitcherSerializer extends ObjectSerializer<ObjectSwitcher> {
  constructor() {
    super([ACTIVE_CHILD]);
  }

  /**
   * An index that finds no plugin clears the active child instead of leaving an earlier choice in
   * place.
   */
  override loadReferences(node: LibraryObjectNode, switcher: ObjectSwitcher, references: Dependencies): void {
    const { activeChildIndex } = (node.settings ?? {}) as { activeChildIndex?: number };
    switcher.setActiveChildId(getDependency(references, activeChildIndex, Plugin)?.getDatabaseId() ?? null);
  }

  makeInstance(id: string, _settings?: unknown, instanceId?: string | null): ObjectSwitcher {
    return new ObjectSwitcher(undefined, id, instanceId);
  }
}
