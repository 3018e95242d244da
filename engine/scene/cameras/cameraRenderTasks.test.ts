/*
 * Checks what a camera adds to a scene while it is edited, and what it writes into an export
 * record. The drawing tests collect the mesh tasks of one camera and rely on their order: frame,
 * pyramid, handle, target line. Boxes in world space stand for the shapes, so sizes can be
 * compared with the field of view and the distance of the default camera, 35 degrees and 100
 * units.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { Matrix4, Quaternion, Vector3, Vector4 } from "../../core/math";
import type { MeshTask } from "../meshTask";
import { NullRenderScene } from "../nullRenderScene";
import {
  LIGHTS_AND_CAMERA_MATERIAL_FACES_SEMITRANSPARENT as FACES,
  LIGHTS_AND_CAMERA_MATERIAL_LINES as LINES,
} from "../outlines/outlineMaterials";
import { SUB_INDEX_NONE } from "../plugin/pluginEnums";
import { TestObject } from "../testing/testObjects";
import { Camera } from "./camera";
import { CameraType } from "./cameraSettings";

let camera: Camera;

beforeEach(() => {
  camera = new Camera();
});

function collect(options: object | null = {}, parentTransformation = new Matrix4()): MeshTask[] {
  const tasks: MeshTask[] = [];
  const scene = new NullRenderScene(options);
  // Each task is copied on arrival, which keeps its fields as they were at the call. The matrix
  // and the geometry are still shared with the original.
  scene.addMeshTask = (task) => tasks.push({ ...task });
  camera.collectRenderTasks(scene, parentTransformation);
  return tasks;
}

/** The box that a task fills in the world. */
function getBox({ worldMatrix: matrix, geometry }: MeshTask) {
  const { min, max } = geometry.getBoundaryBox(undefined, matrix);
  // Values are rounded to 4 decimals. Adding 0 turns -0 into 0, which toEqual would otherwise tell
  // apart.
  return [min, max].map((corner) => corner.toArray().map((value) => Math.round(value * 1e4) / 1e4 + 0));
}

const selectBy = (objects: unknown[], object: Camera | null = null, handles: unknown[] = []) => ({
  selection: { object, getObjects: () => new Set(objects), getSubObjects: () => new Set(handles) },
});

describe("a camera in a scene that is edited", () => {
  it("shows what it sees, its handle and its target", () => {
    const [frame, pyramid, handle, line] = collect();
    // Half the height is tan(17.5°) × 100 = 31.5299, and half the width is 1.6 times that.
    const [x, y] = [50.4478, 31.5299];
    expect(getBox(frame)).toEqual([
      [-x, -y, -100],
      [x, y, -100],
    ]);
    expect(getBox(pyramid)).toEqual([
      [-x, -y, -100],
      [x, y, 0],
    ]);
    // The handle starts from the upper edge of the frame at 31.5299. Its corners at 0.05 and 0.3
    // are scaled by 100, which adds 5 and 30, and ±0.125 × 300 gives ±37.5.
    expect(getBox(handle)).toEqual([
      [-37.5, 36.5299, -100],
      [37.5, 61.5299, -100],
    ]);
    expect(getBox(line)).toEqual([
      [0, 0, -100],
      [0, 0, 0],
    ]);
  });

  it("shows where it is in focus, and the shape of the image", () => {
    Object.assign(camera.settingsDepthOfField, { enabled: true, depthOffset: 50 });
    camera.settingsAspectRatio.enabled = true;
    const [frame, , , line] = collect();
    // The focus lies at 100 + 50 = 150, where half the height is 47.2948. The custom sides are
    // both 1, so the frame is a square.
    expect(getBox(frame)).toEqual([
      [-47.2948, -47.2948, -150],
      [47.2948, 47.2948, -150],
    ]);
    // The line still ends at the target, not at the focus.
    expect(getBox(line)[0]).toEqual([0, 0, -100]);
    camera.settingsAspectRatio.customHeight = 0;
    // A height of 0 makes the custom aspect infinite, so the camera's own 1.6 is used instead.
    expect(getBox(collect()[0])[1][0]).toBeCloseTo(47.2948 * 1.6, 3);
  });

  it("isn't stretched by its parents", () => {
    const parent = new Matrix4().compose(new Vector3(5, 0, 0), new Quaternion(), new Vector3(2, 2, 2));
    // The parent's shift by 5 is kept, but its scale of 2 is not: the line is 100 long, not 200.
    expect(getBox(collect({}, parent)[3])).toEqual([
      [5, 0, -100],
      [5, 0, 0],
    ]);
  });

  it("is picked, highlighted and marked as active with all its parts", () => {
    camera.setHighlightColor(new Vector4(1, 0, 0, 1));
    const tasks = collect({ activeObject: camera });
    for (const task of tasks) {
      expect(task).toMatchObject({
        facesMaterial: null,
        edgesMaterial: LINES,
        hitable: true,
        objectID: camera.databaseId,
        active: true,
        highlight: camera.highlightColor,
      });
    }
    // Only the handle has a sub-index and a constant size on the screen. The handle and the line
    // cast no shadow.
    expect(tasks.map((task) => [task.castShadow, task.selectionSubindex, task.constantScreenSize])).toEqual([
      [true, SUB_INDEX_NONE, false],
      [true, SUB_INDEX_NONE, false],
      [false, 0, true],
      [false, SUB_INDEX_NONE, false],
    ]);
  });

  it("is filled while it or its target is selected", () => {
    const getFaces = (options: object) => collect(options).map((task) => task.facesMaterial);
    expect(getFaces(selectBy([camera]))).toEqual([null, null, FACES, null]);
    camera.settingsDepthOfField.enabled = true;
    // The target counts as selected through the sub-objects of its camera. With depth of field
    // enabled, the frame is filled as well.
    expect(getFaces(selectBy([], camera, [camera.targetPoint]))).toEqual([FACES, null, FACES, null]);
    // Being the selection's main object isn't enough without the camera among the objects or its
    // target among the handles.
    expect(getFaces(selectBy([new Camera()], camera))).toEqual([null, null, null, null]);
  });

  it("isn't drawn when hidden, looked through or shown to viewers", () => {
    // Null isn't replaced by the default parameter, so the scene really gets no options.
    expect(collect(null)).toEqual([]);
    expect(collect({ renderModeActive: true })).toEqual([]);
    expect(collect({ activeCamera: camera })).toEqual([]);
    const parent = new TestObject();
    parent.setChild(camera);
    parent.setVisible(false);
    expect(collect()).toEqual([]);
  });
});

it("keeps the handle in the hands of its camera", () => {
  const handle = camera.triangleSelectable;
  handle.setParentObject(new TestObject());
  expect(handle.getParentObject()).toBe(camera);
  const { vertices, normals, tangents } = handle.getGeometry();
  // Scaled by 300 and 100, this triangle is 75 wide and 25 high, and its lower edge is 5 above its
  // origin.
  expect(vertices).toEqual(new Float32Array([0.125, 0.05, 0, -0.125, 0.05, 0, 0, 0.3, 0]));
  expect(normals).toEqual(new Float32Array([0, 0, 1, 0, 0, 1, 0, 0, 1]));
  expect(tangents).toEqual(new Float32Array([1, 0, 0, 1, 1, 0, 0, 1, 1, 0, 0, 1]));
});

describe("the export record", () => {
  it("holds the view of a perspective camera, which looks along x", () => {
    camera.setPosition(new Vector3(1, 2, 3));
    const [record] = camera.getExportObjects();
    expect(record).toMatchObject({
      boundLoId: camera.databaseId,
      type: "perspective",
      name: "Camera",
      orthographicSettings: null,
      position: new Vector3(1, 2, 3),
      scale: new Vector3(1, 1, 1),
      targetDistance: 100,
      parent: -1,
    });
    expect(record.perspectiveSettings).toMatchObject({ aspectRatio: 1.6, zNear: 1, zFar: 20000 });
    // The angle is exported in radians: 35 × π / 180 = 0.6108652.
    expect(record.perspectiveSettings?.yFov).toBeCloseTo(0.6108652, 7);
    const turn = (x: number, y: number, z: number) => new Vector3(x, y, z).applyQuaternion(record.quaternion);
    // The exported rotation turns x, not -z, into the direction of view, and z into the up
    // direction.
    expect(turn(1, 0, 0).distanceTo(new Vector3(0, 0, -1))).toBeCloseTo(0);
    expect(turn(0, 0, 1).distanceTo(new Vector3(0, 1, 0))).toBeCloseTo(0);
  });

  it("holds the size of an orthographic view, and none of an unknown one", () => {
    camera.setCameraType(CameraType.ORTHOGRAPHIC);
    // The magnitudes are full sizes: 2 × 50 = 100 high, and 100 × 1.6 = 160 wide.
    expect(camera.getExportObjects()[0]).toMatchObject({
      type: "orthographic",
      perspectiveSettings: null,
      orthographicSettings: { zNear: 1, zFar: 20000, xMag: 160, yMag: 100 },
    });
    camera.setCameraType(CameraType.UNKNOWN);
    // An unknown kind is recorded as perspective, but with neither group of settings.
    expect(camera.getExportObjects()[0]).toMatchObject({
      type: "perspective",
      perspectiveSettings: null,
      orthographicSettings: null,
    });
  });
});
