import type { Plugin } from "../../scene/plugin/plugin";
import type { Selection } from "../../scene/selection/selection";

/** Selects the top-level object that contains the hit one, or with Ctrl or Meta the hit object itself. */
export function selectOnClick(
  selection: Selection,
  hit: Plugin | null,
  { ctrlKey, metaKey }: MouseEvent,
): void {
  selection.clear();
  selection.addObject(ctrlKey || metaKey ? hit : hit?.getRootParent());
}

/** Selects one level inside the top-level group, passing over locked children. */
export function selectOnDoubleClick(selection: Selection, hit: Plugin | null): void {
  const group = hit?.getRootParent();
  if (!hit || !group?.canHaveChildren() || group.children.every((child) => child.isLocked())) return;
  selection.clear();
  selection.addObject(
    hit.findParentAndThis((object) => object.parent === group && !object.isLocked()) ?? group,
  );
}
