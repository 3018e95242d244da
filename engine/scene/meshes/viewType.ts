/** How a mesh object is drawn while the scene is edited. Stored with the object. */
export const ViewType = {
  /** As the box around it. */
  BOXED: 0,
  /** As its edges. */
  WIRED: 1,
  /** With edges, and with faces of one neutral shading. */
  SHADED: 2,
  /** With its own material. */
  TEXTURED: 3,
  /** With its own material under the light map that is being made. */
  BAKE_PREVIEW: 4,
} as const;
export type ViewType = (typeof ViewType)[keyof typeof ViewType];

const SUCCESSORS: Readonly<Record<ViewType, ViewType>> = {
  [ViewType.BAKE_PREVIEW]: ViewType.TEXTURED,
  [ViewType.TEXTURED]: ViewType.SHADED,
  [ViewType.SHADED]: ViewType.WIRED,
  [ViewType.WIRED]: ViewType.BOXED,
  [ViewType.BOXED]: ViewType.BAKE_PREVIEW,
};

/** Steps through the view types. A mesh that is being edited is never only a box. */
export function getNextViewType(current: ViewType, isEditMode: boolean): ViewType {
  const next = SUCCESSORS[current];
  return isEditMode && next === ViewType.BOXED ? SUCCESSORS[next] : next;
}
