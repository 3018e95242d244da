import type { UserInterface } from "../../ui/model/userInterface";
import type { NodeRecord } from "../nodeRecord";
import { readSwitch, type StoredRecord } from "../records/fieldTable";

/** The node of a panel or widget. It has no version: older layouts are known by their keys. */
export interface UserInterfaceNode extends NodeRecord {
  name: string;
  type: string;
  visible?: boolean;
  settings: StoredRecord;
  childrenDependencyIndices: number[];
}

/** The node without what is particular to the kind. */
export function serializeUserInterface(element: UserInterface): UserInterfaceNode {
  const children = element.getChildren();
  return {
    name: element.getName(),
    type: element.getType(),
    visible: element.isVisible(),
    settings: {},
    nodeDependencies: children.map((child) => child.getDatabaseId()),
    childrenDependencyIndices: children.map((_, index) => index),
    binaryDependencies: [],
    referenceDependencies: [],
    instanceId: element.getInstanceId() ?? "",
  };
}

export function deserializeUserInterface(element: UserInterface, node: UserInterfaceNode): void {
  element.setName(node.name ?? "");
  element.setInstanceId(node.instanceId || null);
  element.setVisible(readSwitch(node.visible, true));
}
