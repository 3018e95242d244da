import type { Plugin } from "../../../scene/plugin/plugin";
import type { UserInterface } from "../../model/userInterface";

/**
 * The ids of the panels in the order in which they stack and dock: first those of the scene itself, then those that are
 * listed under objects, in the order of the objects.
 */
export function getCustomizerOrder(elements: readonly UserInterface[], objects: readonly Plugin[]): string[] {
  const ranked = elements.map((element) => {
    const group = element.getObjectListParent();
    return { id: element.getDatabaseId(), rank: group ? objects.indexOf(group) : -2 };
  });
  return ranked.sort((a, b) => a.rank - b.rank).map(({ id }) => id);
}
