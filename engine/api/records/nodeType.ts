import { NodeCategory } from "../enums";

/** The category of a stored node. Archives know four more than the platform's API. */
export const NodeType = {
  PROJECT: "project",
  PROJECT_PUBLISHED: "project_published",
  ...NodeCategory,
  LOOK_AT: "lookat",
  XR_SESSION_CHANGE: "xr_session_change",
} as const;
export type NodeType = (typeof NodeType)[keyof typeof NodeType];

export function isProjectNodeType(type: string): boolean {
  return type === NodeType.PROJECT || type === NodeType.PROJECT_PUBLISHED;
}
