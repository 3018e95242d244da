/*
 * Places the size handles of primitives that are round about their z axis, or are sized by a
 * single radius. Radii are drawn along the direction that appears as right to the camera, so
 * placeHandles derives its positions from the current view as well as from the sizes. The shapes
 * rest on z = 0, which is why heights start at the origin.
 */
import { Vector3 } from "../../core/math";
import {
  clampCylinderRoundness,
  clampTubeRoundness,
  getConeRoundnessLimits,
} from "../../geometry/builders/roundnessLimits";
import type { PrimitivePluginBaseClass as Primitive } from "../../objects/primitives/primitivePluginBaseClass";
import {
  type HandleHost,
  MIN_HEIGHT,
  ORIGIN,
  PrimitiveGizmoSet,
  type PrimitiveSize,
  Z_AXIS,
} from "./primitiveGizmoSet";

/**
 * Returns a new vector on each call, which matters because callers change it in place with sub and
 * addScaledVector.
 */
const onAxis = (z: number) => new Vector3(0, 0, z);

/** One handle, on top of a ball that stands on its origin; beside it when it is seen from above or below. */
abstract class RadiusHandles extends PrimitiveGizmoSet {
  constructor(ball: Primitive, host: HandleHost, radiusSetting: string) {
    super(ball, host, { settings: { z: radiusSetting }, scalesWithShift: false });
  }

  protected placeHandles({ z: radius }: PrimitiveSize): void {
    // Starts at the ball's centre, so a radius of 30 puts the dot at z = 60, the top.
    if (this.isSeenAtAngle(Z_AXIS)) this.placeArrow("z", onAxis(radius), Z_AXIS, radius);
    else this.placeArrow("z", ORIGIN, this.getRightDirection(), radius);
  }
}

export class SphereRadiusHandles extends RadiusHandles {
  constructor(sphere: Primitive, host: HandleHost) {
    super(sphere, host, "sphereRadius");
  }
}

export class PolyhedronRadiusHandles extends RadiusHandles {
  constructor(polyhedron: Primitive, host: HandleHost) {
    super(polyhedron, host, "polyhedronRadius");
  }
}

/** The radii lie on the right outline, and the roundness on the left one, at the rim that faces the camera. */
abstract class RadiusHeightHandles extends PrimitiveGizmoSet {
  protected placeHandles(size: PrimitiveSize): void {
    const { x, x2, z } = size;
    const right = this.getRightDirection();
    this.placeArrow("x", onAxis(z / 2), right, x);
    this.placeArrow("x2", onAxis(z / 2), right, x2);
    this.placeArrow("z", ORIGIN, Z_AXIS, z);

    const r = this.clampRoundness(size);
    const sideZ = this.getFacingSign(Z_AXIS);
    // Lies r inward from the left wall and from the facing rim: x = 40, z = 100 and r = 5 give 35
    // to the left at z = 95, or z = 5 from below.
    const center = onAxis(sideZ > 0 ? z - r : r).addScaledVector(right, r - x);
    this.placeArc(center, r, onAxis(sideZ).sub(right), onAxis(sideZ));
  }
}

export class CylinderSizeHandles extends RadiusHeightHandles {
  constructor(cylinder: Primitive, host: HandleHost) {
    super(cylinder, host, {
      settings: { x: "cylinderRadius", z: "cylinderHeight", r: "roundnessRadius" },
      minHeight: MIN_HEIGHT,
      clampRoundness: ({ r, x, z }) => clampCylinderRoundness(r, x, x, z),
    });
  }
}

export class TubeSizeHandles extends RadiusHeightHandles {
  constructor(tube: Primitive, host: HandleHost) {
    super(tube, host, {
      settings: { x: "tubeRadiusOut", x2: "tubeRadiusIn", z: "tubeHeight", r: "roundnessRadius" },
      minHeight: MIN_HEIGHT,
      // The inner radius x2 goes before the outer radius x here, unlike in the settings above.
      clampRoundness: ({ r, x, x2, z }) => clampTubeRoundness(r, x2, x, z),
    });
  }
}

export class ConeSizeHandles extends PrimitiveGizmoSet {
  constructor(cone: Primitive, host: HandleHost) {
    super(cone, host, {
      settings: { x: "coneRadiusBottom", z: "coneHeight", r: "roundnessRadius" },
      minHeight: MIN_HEIGHT,
      // A missing or NaN limit becomes 0, so the arc's position stays a number.
      clampRoundness: ({ r, x, z }) => getConeRoundnessLimits(r, x, z).roundnessClamped || 0,
    });
  }

  protected placeHandles(size: PrimitiveSize): void {
    const { x, z } = size;
    const right = this.getRightDirection();
    this.placeArrow("x", ORIGIN, right, x);
    this.placeArrow("z", ORIGIN, Z_AXIS, z);

    const r = this.clampRoundness(size);
    const halfAngle = Math.atan2(z, x) / 2;
    // A circle that touches both base and slope has its centre on the bisector of the rim's angle,
    // r / tan(halfAngle) in from the rim. With x = 30, z = 40 and r = 5 the tangent is 0.5, so the
    // centre is 10 in from the rim, at 20 to the left and z = 5. The test of r avoids 0 / 0 when
    // the angle is 0 too.
    const center = onAxis(r).addScaledVector(right, (r && r / Math.tan(halfAngle)) - x);
    this.placeArc(
      center,
      r,
      onAxis(-Math.sin(halfAngle)).addScaledVector(right, -Math.cos(halfAngle)),
      Z_AXIS,
    );
  }
}

export class TorusSizeHandles extends PrimitiveGizmoSet {
  constructor(torus: Primitive, host: HandleHost) {
    super(torus, host, { settings: { x: "torusRingRadius", z: "torusTubeRadius" } });
  }

  protected placeHandles({ x: ringRadius, z: tubeRadius }: PrimitiveSize): void {
    const right = this.getRightDirection();
    this.placeArrow("x", onAxis(tubeRadius), right, ringRadius);
    // Starts where the other arrow ends, in the middle of the tube: a ring radius of 50 and a tube
    // radius of 10 put this dot 50 to the right at z = 20.
    this.placeArrow("z", onAxis(tubeRadius).addScaledVector(right, ringRadius), Z_AXIS, tubeRadius);
  }
}
