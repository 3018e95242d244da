// What a switcher widget offers, read from the scene.
import type { LibraryObject } from "../../../core/model/libraryObject";
import { flattenTrees } from "../../../library/treeNodes";
import type { MaterialInterface } from "../../../materials/materialInterface";
import { ObjectSwitcher } from "../../../scene/groups/objectSwitcher";
import { Plugin } from "../../../scene/plugin/plugin";
import { PluginSelection } from "../../../scene/selection/pluginSelection";
import type { MaterialSwitcherData } from "../../model/widgets/materialSwitcherData";
import type { ObjectSwitcherData } from "../../model/widgets/objectSwitcherData";

export type SwitcherOption = Plugin | MaterialInterface;

export interface SwitcherChoices {
  readonly widgetId: string;
  readonly options: readonly SwitcherOption[];
  /** Missing when the objects show different materials. */
  readonly selected: SwitcherOption | null | undefined;
  /** Whether a widget that hides itself has something to show. */
  readonly isRelevant: boolean;
}

/** Whether the object is visible and lies in the active variant of every switcher above it. */
export function isObjectShownInSwitchers(object: Plugin | null | undefined): boolean {
  if (!object?.isEffectivelyVisible()) return false;
  return !object.findParentAndThis(
    (branch) => branch.parent instanceof ObjectSwitcher && branch.parent.getActiveChild() !== branch,
  );
}

/** The object itself, or the objects of a selection. */
export function getReferencedObjects(reference: LibraryObject | null | undefined): Plugin[] {
  if (reference instanceof PluginSelection) return reference.getObjects();
  return reference instanceof Plugin ? [reference] : [];
}

/** The objects at and below a reference that can have a material. */
export function getMaterialHolders(reference: LibraryObject | null | undefined): Plugin[] {
  return flattenTrees(getReferencedObjects(reference)).filter((object) => object.canHaveMaterial());
}

/** The objects whose material the widget switches. */
export function getSwitchedObjects(element: MaterialSwitcherData): Plugin[] {
  const holders = getMaterialHolders(element.getReferenceObject());
  return element.settings.includeHidden ? holders : holders.filter(isObjectShownInSwitchers);
}

export function getVariantChoices(element: ObjectSwitcherData): SwitcherChoices {
  const switcher = element.getReferenceObject() as ObjectSwitcher | null;
  return {
    widgetId: element.getDatabaseId(),
    options: switcher?.children ?? [],
    selected: switcher?.getActiveChild(),
    isRelevant: isObjectShownInSwitchers(switcher),
  };
}

export function getMaterialChoices(element: MaterialSwitcherData): SwitcherChoices {
  const objects = getSwitchedObjects(element);
  const active = [...new Set(objects.flatMap((object) => object.getActiveMaterial() ?? []))];
  const options = [...new Set(objects.flatMap((object) => object.getMaterialList()))];
  const id = element.getDatabaseId();
  return {
    widgetId: active.length > 0 ? `${id}_${element.getReferenceObject()?.getDatabaseId()}` : id,
    options,
    selected: active.length === 1 ? active[0] : undefined,
    isRelevant: options.length > 0,
  };
}
