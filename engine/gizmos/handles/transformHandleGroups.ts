/*
 * Builds the handles of a transform gizmo, grouped by what they do, and points them along a given
 * orientation. createTransformHandleGroups makes one handle per axis or plane, links each plane
 * handle to the two axis handles it combines, and sets first directions. Afterwards
 * updateHandleDirections must be called whenever the orientation changes, since the groups don't
 * store it. Position i in a group matches axis i, or the plane from axis i to the next one.
 */
import { Quaternion, Vector3 } from "../../core/math";
import { gizmoColors } from "../gizmoColors";
import { GizmoHandleScale, GizmoHandleTranslate } from "./axisHandles";
import { GizmoHandleCenter } from "./centerHandle";
import { BEHAVIOUR, type GizmoHandle, type GizmoHandleConfig } from "./gizmoHandle";
import { GizmoHandleScalePlane, GizmoHandleTranslatePlane } from "./planeHandles";
import { GizmoHandleRotate } from "./rotateHandle";

/** Axis groups are in the order X, Y, Z, and plane groups in the order XY, YZ, ZX. */
export interface TransformHandleGroups {
  readonly translate: readonly GizmoHandle[];
  readonly rotate: readonly GizmoHandle[];
  readonly scale: readonly GizmoHandle[];
  readonly translatePlane: readonly GizmoHandle[];
  readonly scalePlane: readonly GizmoHandle[];
  readonly center: GizmoHandleCenter;
  /** In the order of their pick indices. */
  readonly all: readonly GizmoHandle[];
}

const AXIS_NAMES = ["X", "Y", "Z"];
const AXIS_COLORS = [gizmoColors.RED, gizmoColors.GREEN, gizmoColors.BLUE];

/**
 * Cyclic: X to Y, Y to Z, Z back to X.
 */
const nextAxis = (axis: number) => (axis + 1) % 3;

export function createTransformHandleGroups(config?: GizmoHandleConfig): TransformHandleGroups {
  const { GREY, PIVOT } = gizmoColors;
  const perAxis = (create: (name: string) => GizmoHandle, colors = AXIS_COLORS) =>
    AXIS_NAMES.map((name, axis) => create(name).setColorMap(colors[axis]).setIndices([axis]));
  const perPlane = (create: (name: string) => GizmoHandle, axisHandles: readonly GizmoHandle[]) =>
    AXIS_NAMES.map((name, axis) => {
      // For axis 2 this is [2, 0], named "ZX". The cyclic order must match the directions set in
      // updateHandleDirections, because scale factors are assigned to object axes by these
      // indices.
      const indices = [axis, nextAxis(axis)];
      const handle = create(name + AXIS_NAMES[indices[1]])
        .setColorMap(GREY)
        .setIndices(indices);
      // Plane handles start hidden, and whoever shows the gizmo has to turn them on.
      handle.setVisible(false);
      linkHighlight(
        handle,
        indices.map((index) => axisHandles[index]),
      );
      return handle;
    });

  const translate = perAxis((name) => new GizmoHandleTranslate(name, BEHAVIOUR.TRANSLATE, config));
  const rotate = perAxis((name) => new GizmoHandleRotate(`R${name}`, config));
  const scale = perAxis((name) => new GizmoHandleScale(`S${name}`, config), [GREY, GREY, GREY]);
  const translatePlane = perPlane((name) => new GizmoHandleTranslatePlane(`T${name}`, config), translate);
  const scalePlane = perPlane((name) => new GizmoHandleScalePlane(`S${name}`, config), scale);
  const center = new GizmoHandleCenter("Center", config).setColorMap(PIVOT);
  // The order matters to picking: the center is at 0, translate at 1 to 3, rotate at 4 to 6, scale
  // at 7 to 9, translatePlane at 10 to 12 and scalePlane at 13 to 15.
  const all = [center, ...translate, ...rotate, ...scale, ...translatePlane, ...scalePlane];
  const groups = { translate, rotate, scale, translatePlane, scalePlane, center, all };
  // The identity rotation gives the handles the world's axes until the first real update.
  updateHandleDirections(groups, new Quaternion());
  return groups;
}

/** The companions light up with the handle, without signals of their own. */
export function linkHighlight(handle: GizmoHandle, companions: readonly GizmoHandle[]): void {
  handle.sigHighlighted.connect((highlighted) => {
    for (const companion of companions) companion.onHighlighted(highlighted, false);
  });
}

/**
 * The center can follow an orientation of its own; by default it shares that of the other handles.
 */
export function updateHandleDirections(
  groups: TransformHandleGroups,
  orientation: Quaternion,
  centerOrientation = orientation,
): void {
  const axes = getAxes(orientation);
  for (const [i, axis] of axes.entries()) {
    const next = axes[nextAxis(i)];
    groups.translate[i].setDirection(axis);
    groups.scale[i].setDirection(axis);
    // A rotate handle turns about its third axis, so it gets the two others in cyclic order. For i
    // = 2 these are X and Y, whose cross product is Z; swapped, the turn would change its sign.
    groups.rotate[i].setDirections(next, axes[nextAxis(i + 1)]);
    groups.translatePlane[i].setDirections(axis, next);
    groups.scalePlane[i].setDirections(axis, next);
  }
  const [x, y] = getAxes(centerOrientation);
  groups.center.setDirections(x, y);
}

function getAxes(orientation: Quaternion): Vector3[] {
  return [0, 1, 2].map((axis) => new Vector3().setComponent(axis, 1).applyQuaternion(orientation));
}
