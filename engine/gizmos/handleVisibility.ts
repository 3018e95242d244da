import type { TransformHandleGroups } from "./handles/transformHandleGroups";

const AXES = ["x", "y", "z"] as const;
const GROUPS = ["translate", "rotate", "scale", "translatePlane", "scalePlane"] as const;
type Group = (typeof GROUPS)[number];
type AxisFlags = Record<(typeof AXES)[number], boolean>;

/** The handles that the user wants. In the plane groups, x stands for XY, y for YZ and z for ZX. */
export type HandleVisibility = Record<Group, AxisFlags> & { center: boolean };
/** A boolean stands for all three axes. */
export type HandleVisibilityPatch = { readonly [Key in Group]?: boolean | Partial<AxisFlags> } & {
  readonly center?: boolean;
};

/** The axis handles without which a plane handle isn't shown. */
const AXES_OF_PLANES: Partial<Record<Group, Group>> = { translatePlane: "translate", scalePlane: "scale" };

/** Returns a new record. Without a base, all that the patch leaves out is visible. */
export function mergeHandleVisibility(
  patch: HandleVisibilityPatch,
  base?: HandleVisibility,
): HandleVisibility {
  const merge = (group: Group): AxisFlags => {
    const given = patch[group];
    const [x, y, z] = AXES.map(
      (axis) => (typeof given === "boolean" ? given : given?.[axis]) ?? base?.[group][axis] ?? true,
    );
    return { x, y, z };
  };
  const groups = Object.fromEntries(GROUPS.map((group) => [group, merge(group)])) as Record<Group, AxisFlags>;
  return { ...groups, center: patch.center ?? base?.center ?? true };
}

/** Plane handles belong to the advanced mode. While the centre handle carries objects, it is shown alone. */
export function applyHandleVisibility(
  handles: TransformHandleGroups,
  wanted: HandleVisibility,
  mode: "simple" | "advanced" | "centerOnly",
): void {
  handles.center.setVisible(wanted.center);
  for (const group of GROUPS) {
    const axisGroup = AXES_OF_PLANES[group];
    for (const [i, axis] of AXES.entries()) {
      const isAllowed = axisGroup
        ? mode === "advanced" && wanted[axisGroup][axis] && wanted[axisGroup][AXES[(i + 1) % 3]]
        : mode !== "centerOnly";
      handles[group][i].setVisible(isAllowed && wanted[group][axis]);
    }
  }
}
