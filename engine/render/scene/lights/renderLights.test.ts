/*
 * Checks the values that light records derive from scene lights, for the variants that cast
 * shadows. Each case poses a light with the same helper, calls `update` on a fresh record and
 * compares rounded vectors and numbers with ones that can be worked out by hand.
 */
import { describe, expect, it } from "vitest";
import { Euler, Matrix4, Vector3 } from "../../../core/math";
import { DirectionalLight } from "../../../scene/lights/directionalLight";
import { PointLight } from "../../../scene/lights/pointLight";
import { RectangleLight } from "../../../scene/lights/rectangleLight";
import { SpotLight } from "../../../scene/lights/spotLight";
import { TestObject } from "../../../scene/testing/testObjects";
import { RenderShadowsDirectionalLight } from "./renderDirectionalLight";
import { RenderShadowsRectangleLight } from "./renderRectangleLight";
import { RenderShadowsSphereLight } from "./renderSphereLight";
import { RenderShadowsSpotLight } from "./renderSpotLight";

/**
 * Adding 0 turns -0 into 0, which `toEqual` would otherwise tell apart.
 */
const round = (vector: Vector3) => vector.toArray().map((value) => Math.round(value * 1e4) / 1e4 + 0);

/** Shines along -x, from (0, 0, 200), in a parent that is scaled. */
function turn<Kind extends DirectionalLight | PointLight | RectangleLight | SpotLight>(light: Kind): Kind {
  const parent = new TestObject();
  parent.setScale(new Vector3(2, 2, 2));
  parent.setChild(light);
  // A quarter turn about y takes the z axis to +x, and aimed lights shine against their z axis.
  light.setEuler(new Euler(0, Math.PI / 2, 0));
  light.setName("Lamp");
  light.settings.useAO = true;
  light.settings.color = new Vector3(0.5, 1, 0);
  return light;
}

describe("what the shading reads", () => {
  it("is an amount of light", () => {
    const light = turn(new PointLight());
    const record = new RenderShadowsSphereLight();
    record.update(light);
    // Full green stays 1 in linear light, so 25.3303 is the luminance itself; 0.5 becomes about
    // 0.2176 of it.
    expect(round(record.color)).toEqual([5.5128, 25.3303, 0]);
    expect(record).toMatchObject({ name: "Lamp", dynamic: false, useAO: true, radius: 20 });
    expect(record).toMatchObject({ shadowNear: 21, shadowFar: 10000 });
    expect(round(record.position)).toEqual([0, 0, 200]);
  });

  it("is where a directional light comes from, and how large it is", () => {
    const light = turn(new DirectionalLight());
    light.settings.angleDegrees = 0;
    const record = new RenderShadowsDirectionalLight();
    record.update(light);
    expect(round(record.direction)).toEqual([-1, 0, 0]);
    // An angle of 0 degrees is raised to 0.1 degrees.
    expect(record.angle).toBeCloseTo(0.1 * (Math.PI / 180), 10);
    const axes = [0, 1, 2, 3].map((column) =>
      round(new Vector3().setFromMatrixColumn(record.sourceShadowViewProjMatrix, column)),
    );
    // The third column is the shining direction, opposite to the light's own z axis. The last is
    // zero although the light is at z = 200, because the position is removed.
    expect(axes).toEqual([
      [0, 0, -1],
      [0, 1, 0],
      [-1, 0, 0],
      [0, 0, 0],
    ]);
  });

  it("is the span of a rectangle", () => {
    const record = new RenderShadowsRectangleLight();
    record.update(turn(new RectangleLight()));
    // The half extents are vectors: 100 along the light's right axis, (0, 0, -1), and 50 along its
    // up axis.
    expect([record.halfWidth, record.halfHeight, record.direction].map(round)).toEqual([
      [0, 0, -100],
      [0, 50, 0],
      [-1, 0, 0],
    ]);
    expect(record).toMatchObject({ shadowNear: 10, shadowFar: 10000 });
  });

  it("is the cone of a spot, which fades at its edge", () => {
    const light = turn(new SpotLight());
    const record = new RenderShadowsSpotLight();
    record.update(light);
    // The cosines of 45 and about 38.25 degrees.
    expect([record.outerCos, record.innerCos]).toEqual([
      expect.closeTo(Math.SQRT1_2, 5),
      expect.closeTo(0.78532, 5),
    ]);
    // The edge of the cone, on the near plane of the shadow, is the corner of its map.
    const corner = new Vector3(-5, 5, 205).applyMatrix4(record.shadowViewProjMatrix);
    // At a distance of 5, a 45 degree cone is 5 wide to each side. Right is -z here, so z = 205
    // lands at -1.
    expect(round(corner)).toEqual([-1, 1, -1]);
    expect(new Matrix4().copy(record.shadowProjMatrix).elements[11]).toBe(-1);

    light.settings.coneWidthDegreesInner = 50;
    record.update(light);
    // The inner cosine stays just above the outer one, so the fade keeps a width.
    expect(record.innerCos).toBe(record.outerCos + 0.0001);
  });
});
