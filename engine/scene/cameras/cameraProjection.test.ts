/*
 * Checks that a camera's matrices, lens offsets and viewport rays agree with each other and with
 * values worked out by hand. A fresh camera looks along -z at a target 100 units away, where half
 * the height of its view is tan(17.5°) × 100 = 31.53 units, and many expected numbers follow from
 * that. Some tests go one way and back, such as from a ray to a point and on to its pixel. The
 * renderer camera is a cached object for each kind of projection, which every getThreeCamera call
 * sets up anew.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { Matrix4, OrthographicCamera, PerspectiveCamera, Vector2, Vector3 } from "../../core/math";
import { Camera } from "./camera";
import {
  getCameraDirection,
  getCameraDirectionStart,
  getViewProjectionMatrix,
  unprojectScreenPoint,
} from "./cameraProjection";
import { CameraType } from "./cameraSettings";

/**
 * The sides have the default aspect ratio of 1.6, so a unit covers as many pixels across as it
 * does upwards.
 */
const VIEWPORT = { getResolution: () => new Vector2(1600, 1000) };
const CORNERS = [
  [0, 0],
  [1, 1],
] as const;

let camera: Camera;

// Tests change the kind, the offsets and the sample index, so each needs a camera of its own.
beforeEach(() => {
  camera = new Camera();
});

function expectMatrix(actual: Matrix4, expected: Matrix4): void {
  actual.elements.forEach((element, i) => {
    expect(element).toBeCloseTo(expected.elements[i], 6);
  });
}

/**
 * The distance has to stay below half a unit of the last digit: 0.000005 for 5 digits, 0.005 for
 * 2.
 */
function expectVector(actual: Vector3, expected: Vector3, digits = 5): void {
  expect(actual.distanceTo(expected)).toBeCloseTo(0, digits);
}

function placeCamera(): void {
  camera.setView(new Vector3(30, -80, 40), new Vector3(5, 6, 7), new Vector3(0, 0, 1));
}

describe("matrices", () => {
  it("are those of a perspective camera of the maths library", () => {
    placeCamera();
    const expected = new PerspectiveCamera(35, 1.6, 1, 20000);
    expected.up.set(0, 0, 1);
    expected.position.set(30, -80, 40);
    expected.lookAt(5, 6, 7);
    expected.updateMatrixWorld();
    expectMatrix(camera.getProjectionMatrix(), expected.projectionMatrix);
    expectMatrix(camera.getViewMatrix(), expected.matrixWorldInverse);
    expectMatrix(camera.getThreeCamera().projectionMatrix, expected.projectionMatrix);
    expectMatrix(camera.getThreeCamera().matrixWorld, expected.matrixWorld);
  });

  it("have the known values of the defaults", () => {
    // The elements are stored column by column, and the transpose lets the expected values be read
    // as rows. 3.171595 is 1 / tan(17.5°), and 1.982247 is that divided by the aspect of 1.6.
    const elements = camera
      .getProjectionMatrix()
      .transpose()
      .elements.map((element) => element.toFixed(6));
    expect(elements.map(Number)).toEqual([
      ...[1.982247, 0, 0, 0],
      ...[0, 3.171595, 0, 0],
      ...[0, 0, -1.0001, -2.0001],
      ...[0, 0, -1, 0],
    ]);
    camera.setCameraType(CameraType.ORTHOGRAPHIC);
    // Half the height is 50 by default, so half the width is 50 × 1.6 = 80.
    const expected = new OrthographicCamera(-80, 80, 50, -50, 1, 20000);
    expectMatrix(camera.getProjectionMatrix(), expected.projectionMatrix);
    expectMatrix(camera.getThreeCamera().projectionMatrix, expected.projectionMatrix);
  });

  it("don't exist for an unknown kind", () => {
    camera.setCameraType(CameraType.UNKNOWN);
    expect(() => camera.getProjectionMatrix()).toThrow("unknown camera type");
    expect(() => camera.getThreeCamera()).toThrow("unknown camera type");
    // Every kind but the perspective one takes the orthographic half height, so this still answers
    // where the projections throw.
    expect(camera.getViewHeightHalfAtDistance(100)).toBe(50);
  });

  it("give the orthographic view the height of the perspective one", () => {
    expect(camera.getViewHeightHalfAtDistance(100)).toBeCloseTo(31.52988, 5);
    camera.setOrthographicSizeAccordingToPerspectiveFOV();
    expect(camera.getOrthographicSettings().heightHalf).toBeCloseTo(31.52988, 5);
  });
});

describe("the drawn window", () => {
  it("moves by the offset for anti-aliasing when its height is known", () => {
    camera.setAAOffset(new Vector2(0.5, -0.5));
    expect(camera.getThreeCamera(1000).view).toMatchObject({ enabled: true, offsetX: 0.5, offsetY: -0.5 });
    // Without a viewport height there is no pixel size, so the view offset is cleared and the
    // anti-aliasing offset has no effect.
    expectMatrix(camera.getThreeCamera().projectionMatrix, camera.getProjectionMatrix());
    camera.resetAAOffset();
    expect(camera.getThreeCamera(1000).view).toMatchObject({ offsetX: 0, offsetY: 0 });
  });

  it("makes up for the slide of a lens sample", () => {
    const { view, position } = camera.getThreeCamera(1000, new Vector2(1, 0));
    // At the focus distance of 100, one of 1000 pixels measures 63.06 / 1000 = 0.06306 units, so a
    // slide of 1 unit is worth 15.858 pixels.
    expect(view?.offsetX).toBeCloseTo(-15.858, 3);
    expect(view?.offsetY).toBeCloseTo(0);
    expectVector(position, new Vector3(1, 0, 0));
  });

  it.each([CameraType.PERSPECTIVE, CameraType.ORTHOGRAPHIC])(
    "keeps what is in focus in place for every lens sample (kind %i)",
    (type) => {
      placeCamera();
      camera.setCameraType(type);
      camera.settingsDepthOfField.depthOffset = 20;
      const { position, lookAtVector, rightVector, distance } = camera.getTargetViewData();
      const focus = position
        .clone()
        .addScaledVector(lookAtVector, distance + 20)
        .addScaledVector(rightVector, 9);
      // This is projected before the next getThreeCamera call, which moves the same cached camera
      // to the lens sample.
      const still = focus.clone().project(camera.getThreeCamera(1000));
      const jittered = focus.clone().project(camera.getThreeCamera(1000, new Vector2(3, -2)));
      // Only the place on the screen has to match, so the depth is taken over from the other
      // point.
      expectVector(jittered, still.setZ(jittered.z));
    },
  );
});

describe("the lens samples", () => {
  const expectSamples = (...expected: [number, number][]): void => {
    for (const [x, y] of expected) {
      expect(camera.dofGetNextJitterSample().distanceTo(new Vector2(x, y))).toBeCloseTo(0);
    }
  };

  // The samples are points of the Halton sequence with bases 2 and 3, stretched to the range from
  // -1 to 1: (1/2, 1/3) gives (0, -1/3). The disc takes the first five. The triangle leaves out
  // the third to fifth, so its third sample is the sixth point and the index ends at 6. The turned
  // triangle accepts the same points, scaled by 10 and turned by 90 degrees: (0, -1/3) becomes
  // (10/3, 0).
  it.each<[string, object, [number, number][], number]>([
    [
      "a disc",
      { size: 1 },
      [
        [0, -1 / 3],
        [-1 / 2, 1 / 3],
        [1 / 2, -7 / 9],
        [-3 / 4, -1 / 9],
        [1 / 4, 5 / 9],
      ],
      5,
    ],
    [
      "a triangle",
      { size: 1, shape: 3 },
      [
        [0, -1 / 3],
        [-1 / 2, 1 / 3],
        [-1 / 4, -5 / 9],
      ],
      6,
    ],
    [
      "a large triangle, turned",
      { size: 10, shape: 3, shapeRotation: Math.PI / 2 },
      [
        [10 / 3, 0],
        [-10 / 3, -5],
        [50 / 9, -2.5],
      ],
      6,
    ],
  ])("fill %s, and start again", (_, settings, expected, index) => {
    Object.assign(camera.settingsDepthOfField, settings);
    expectSamples(...expected);
    expect(camera.dofSampleIndex).toBe(index);
    camera.dofReset();
    expectSamples(expected[0]);
  });

  it.each([
    [0, 1, 0, true],
    [2, 0.8, 0.8, false],
    [4, 0.75, 0, true],
    [4, 0.6, 0.6, false],
    [6, 0.99, 0, true],
    [6, 0, 0.9, false],
    [14, 0, 0, true],
    [14, 0, 0.6, false],
  ])("know the shape %i: (%d, %d) %s", (shape, x, y, expected) => {
    expect(camera.isSampleInShape(new Vector2(x, y), shape)).toBe(expected);
  });
});

describe("points on the screen", () => {
  it("are measured from the lower left corner, with their depth", () => {
    const points = [new Vector3(0, 0, -100), new Vector3(10, 5, -100), new Vector3(0, 0, 50)];
    const [target, point, behind] = camera.projectTo2D(VIEWPORT, points);
    expectVector(target, new Vector3(800, 500, 100));
    // A unit at depth 100 covers 15.858 pixels, so 10 and 5 units from the centre give 800 +
    // 158.58 and 500 + 79.29.
    expectVector(point, new Vector3(958.58, 579.29, 100), 2);
    expect(behind.z).toBe(-50);
    // The points passed in must stay unchanged, since the projection works on clones.
    expect(points[1]).toEqual(new Vector3(10, 5, -100));
    const [moved] = camera.projectTo2D(VIEWPORT, [new Vector3()], new Matrix4().makeTranslation(10, 5, -100));
    expect(moved).toEqual(point);
  });

  it("lie on the ray through them", () => {
    placeCamera();
    for (const type of [CameraType.PERSPECTIVE, CameraType.ORTHOGRAPHIC]) {
      camera.setCameraType(type);
      const point = getCameraDirectionStart(camera, 0.2, 0.7).addScaledVector(
        getCameraDirection(camera, 0.2, 0.7),
        60,
      );
      // The viewport point (0.2, 0.7) is 0.2 × 1600 = 320 pixels from the left and 0.7 × 1000 =
      // 700 from the bottom, at any distance along the ray.
      const [{ x, y }] = camera.projectTo2D(VIEWPORT, [point]);
      expect([x, y].map((pixels) => pixels.toFixed(4))).toEqual(["320.0000", "700.0000"]);
    }
  });

  it("have parallel rays in an orthographic camera, which start on the near plane", () => {
    camera.setCameraType(CameraType.ORTHOGRAPHIC);
    for (const [x, y] of CORNERS) {
      expectVector(getCameraDirection(camera, x, y), new Vector3(0, 0, -1));
      // The corners map to (-80, -50) and (80, 50), and z is -1 because the near distance is 1.
      expectVector(getCameraDirectionStart(camera, x, y), new Vector3(160 * x - 80, 100 * y - 50, -1));
    }
  });

  it("are found again from matrices alone", () => {
    placeCamera();
    const point = unprojectScreenPoint(camera.getViewMatrix(), camera.getProjectionMatrix(), 0.2, 0.7);
    const direction = point.sub(camera.getPosition()).normalize();
    expectVector(direction, getCameraDirection(camera, 0.2, 0.7));
  });
});

it("draws and picks through a mixed projection, whatever the offsets", () => {
  const orthographic = new Camera();
  orthographic.setCameraType(CameraType.ORTHOGRAPHIC);
  const mixed = camera.getMixedCamera(orthographic, 0.5, "LINEAR");
  mixed.setAAOffset(new Vector2(1, 1));
  const rendererCamera = mixed.getThreeCamera(1000);
  // The mixed matrix is copied in after the view offset is set, so neither offset shows in it.
  expect(rendererCamera.projectionMatrix).toEqual(mixed.mixedProjectionMatrix);
  expect(rendererCamera.projectionMatrix).not.toEqual(mixed.getProjectionMatrix());

  const start = getCameraDirectionStart(mixed, 0.9, 0.2);
  // (0.8, -0.6) is the viewport point (0.9, 0.2) after 2 × value - 1. The inversion works on a
  // fresh product and leaves the renderer camera's matrices alone.
  const point = new Vector3(0.8, -0.6, 0.5).applyMatrix4(getViewProjectionMatrix(rendererCamera).invert());
  expectVector(getCameraDirection(mixed, 0.9, 0.2), point.sub(start).normalize());
});
