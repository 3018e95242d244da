/*
 * Checks stored nodes of meshes, groups and cameras by reading them into scene objects and writing
 * them back through the helpers of testNodes. Current layouts have to survive the round trip,
 * while retired layouts and kinds have to come out as their present counterparts. Links between
 * nodes are stored as indices into dependency lists, so many expectations depend on the order in
 * which those lists are filled. Damaged or incomplete input is expected to give a usable object
 * and a message rather than an exception.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { makeCube, makeSquare } from "../../geometry/testing/testGeometries";
import { makeCubeMesh } from "../../geometry/testing/testMeshes";
import { MaterialPBR } from "../../materials/materialPbr";
import { Camera } from "../../scene/cameras/camera";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { BoneObject } from "../../scene/meshes/boneObject";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { SkinJoint } from "../../scene/meshes/skinJoint";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { DataSerializerHelper } from "../data/dataSerializerHelper";
import { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { asStored, getBytes, getSerializer, objectNode, readNode, writeNode } from "../testing/testNodes";
import { BufferObjectSerializer } from "./bufferObjectSerializer";
import { CameraSerializer } from "./cameraSerializer";

// Some tests replace console.error or console.warn. Without this reset the replacement would stay
// in place and swallow the messages of later tests.
afterEach(() => vi.restoreAllMocks());

describe("meshes", () => {
  // The identity placement. It serves both as input for old nodes and as the expected output for a
  // mesh that was never moved.
  const PLACEMENT = { translation: [0, 0, 0], rotation: [0, 0, 0, 1], scale: [1, 1, 1] };
  // Three vertices of three floats each, 36 bytes in total, which matches the numOfVertices of 3
  // in the old node.
  const TRIANGLE = new Float32Array([0, 0, 0, 1, 0, 0, 0, 1, 0]).buffer;
  const [red, blue] = [new MaterialPBR("red"), new MaterialPBR("blue")];

  /** A node of the oldest geometry layout. */
  const oldMesh = (type: string, members = {}) =>
    objectNode(type, {
      primitives: [
        {
          ...PLACEMENT,
          geometry: { binNodeDependencyIdx: 0, offset: 0, numOfVertices: 3 },
          materialNodeDependencyIdx: 1,
        },
      ],
      binaryDependencies: ["hash"],
      ...members,
    });

  // Writes a mesh, reads the result and writes it again. Comparing the two nodes and their bytes
  // catches anything that is lost in either direction.
  it("keep their geometry, materials, skin and morph weights", async () => {
    const [mesh, bone] = [new BufferObject(makeCube()), new BoneObject("Hip", "bone")];
    mesh.geometry.setDatabaseId("cube");
    // Both materials stay in the list and the one added last ends up active, hence materialIdx 1
    // with materialListIndices [0, 1].
    for (const material of [red, blue]) mesh.addMaterialToList(null, material, true);
    // These UVs belong to another object, whose id takes the first place among the references.
    // That moves the bone to index 1, the number expected as the joint of the skin.
    mesh.setUnwrappedUVs(new Map([["other", new Float32Array(2)]]));
    // The matrix is stored column by column, so the translation (1, 2, 3) shows up in elements 12
    // to 14 of the sixteen.
    mesh.skinJoints = [new SkinJoint("Hip", bone, new Matrix4().makeTranslation(1, 2, 3))];
    mesh.morphWeights = [0.25];
    const saved = writeNode(mesh);
    expect(saved.node).toMatchObject({
      nodeDependencies: ["red", "blue"],
      referenceDependencies: ["other", "bone"],
      binaryDependencies: ["cube"],
      primitives: [
        {
          ...PLACEMENT,
          geometry: { version: 9, binNodeDependencyIdx: 0 },
          materialIdx: 1,
          materialListIndices: [0, 1],
        },
      ],
      settings: {
        skinJoints: [{ name: "Hip", joint: 1, matrix: [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 1, 2, 3, 1] }],
      },
    });

    const binaries = await getBytes(saved);
    // The null stands for a reference that could not be resolved. It has to keep its place, as the
    // joint's index 1 would otherwise miss the bone, and the id "other" must still be written
    // again.
    const again = writeNode(
      readNode(saved.node, { binaries, dependencies: [red, blue], references: [null, bone] }),
    );
    // The expanded flag is the one member whose value is set apart here. Everything else in the
    // node must be equal.
    expect(again.node).toEqual({ ...saved.node, expanded: false });
    expect(await getBytes(again)).toEqual(binaries);
  });

  // Encoding has to be keyed by the geometry object and not by its database id, since an edited
  // geometry can carry the same id with different content.
  it("encode a shared geometry once, and two geometries of one id twice", async () => {
    const [tracker, helper] = [new FileStatisticsTracker(), new DataSerializerHelper()];
    const [shared, edited] = [makeCubeMesh(), makeSquare()];
    edited.setDatabaseId(shared.getDatabaseId());
    const save = (geometry: BufferObject["geometry"], withBytes = true) =>
      new BufferObjectSerializer().serialize(tracker, new BufferObject(geometry), withBytes, helper)
        .binaryDependencies[0];
    // Saving without binary data gives null in place of a dependency, but the tracker still
    // records the geometry, with size 0.
    expect(save(shared, false)).toBeNull();
    // The three saves run at the same time, so the second one must share the encoding that the
    // first has started and not begin its own.
    const [first, second, third] = await Promise.all([save(shared), save(shared), save(edited)]);
    expect(second).toBe(first);
    // Four saves leave three entries: 0 for the one without bytes, one size for the two saves of
    // the shared geometry, and one for the edited geometry.
    expect(tracker.geometries.map(([, size]) => size)).toEqual([0, first?.size, third?.size]);
  });

  // A geometry that is already in the scene is found by the hash of the binary. The same helper is
  // used for both reads, and their order matters because the second one changes the geometry.
  it("share the geometry of one binary, also with the scene", () => {
    const own = makeCube();
    own.setDatabaseId("hash");
    const helper = new DataDeserializerHelper({ existingGeometries: [own] });
    const getGeometry = (binaries: ArrayBuffer[]) =>
      readNode<BufferObject>(oldMesh("BUFFER_OBJECT"), { binaries, helper }).geometry;
    // Without any bytes the scene's own geometry is used unchanged: a cube with 12 triangles, two
    // for each side.
    expect([getGeometry([]) === own, own.getFacesLength()]).toEqual([true, 12]);
    // With bytes the same object is refilled instead of replaced, so the former cube now has the
    // single face of the triangle. Meshes in the scene that hold this geometry therefore see the
    // new content.
    expect([getGeometry([TRIANGLE]) === own, own.getFacesLength()]).toEqual([true, 1]);
    expect(helper.getGeometryChangedVersion()).toBe(true);
  });

  // Covers two failures: no binary at all, which is logged to the console, and a binary that is
  // too short, which reaches the user as a warning.
  it("load without a geometry that is missing or damaged", () => {
    const error = vi.spyOn(console, "error").mockReturnValue();
    const node = oldMesh("BUFFER_OBJECT", { uvMapping: { type: "box", align: "z" } });
    const mesh = readNode<BufferObject>(node, { dependencies: [red, blue] });
    // The box projection in the node isn't applied because it is read only along with a geometry.
    // The material doesn't depend on that: index 1 of the dependencies gives blue.
    expect([mesh.isEmpty(), mesh.getUV0Projection(), mesh.getMaterialList()]).toEqual([true, null, [blue]]);
    expect(error).toHaveBeenCalledWith("GEOMETRY LOADER: missing binary dependency for:", "Thing");

    const serializer = Object.assign(new BufferObjectSerializer(), { warningNotification: vi.fn() });
    // Eight bytes hold two floats, where the three vertices need nine.
    serializer.deserialize(node, new BufferObject(), [TRIANGLE.slice(0, 8)]);
    expect(serializer.warningNotification).toHaveBeenCalledWith({
      title: "Import warning",
      text: expect.stringMatching(/^Geometry for object "Thing" failed to load\. <br \/>.*shorter/),
    });
  });

  // A skin is usable only if each of its joints finds a bone, so one wrong reference drops the
  // whole skin. A bone that is listed twice costs only the second joint.
  it("drop a skin that lacks a bone, and a bone's second joint", () => {
    const warn = vi.spyOn(console, "warn").mockReturnValue();
    // The joint numbers 0 and 1 are indices into the references that are passed to each read
    // below.
    const skinJoints = [0, 1].map((joint) => ({ name: "Joint", joint, matrix: new Matrix4().elements }));
    const bone = new BoneObject();
    const countJoints = (references: unknown[]) =>
      readNode<BufferObject>(oldMesh("BUFFER_OBJECT", { settings: { skinJoints } }), {
        binaries: [TRIANGLE],
        references,
      }).skinJoints.length;
    // In the first case index 1 leads to a mesh and not to a bone, which leaves 0 joints. In the
    // second both indices lead to the same bone, which leaves 1 joint and causes the only warning.
    expect([countJoints([bone, new BufferObject()]), countJoints([bone, bone])]).toEqual([0, 1]);
    expect(warn.mock.calls).toEqual([["duplicate joint in reference array, skipping"]]);

    const mesh = new BufferObject();
    // The same rule holds for writing. One joint without a bone empties the list, and the valid
    // bone must not remain behind in the references.
    mesh.skinJoints = [bone, null].map((joint) => new SkinJoint("Joint", joint, new Matrix4()));
    expect(writeNode(mesh).node).toMatchObject({ settings: { skinJoints: [] }, referenceDependencies: [] });
  });

  // The geometry has to arrive as an editable polygon mesh, and saving it must give a node of the
  // buffer object kind. The old kind's own serializer refuses to write.
  it("of the retired line kind become polygon meshes", () => {
    const mesh = readNode<BufferObject>(oldMesh("LINE_OBJECT"), {
      binaries: [TRIANGLE],
      dependencies: [red, blue],
    });
    expect(mesh.geometry).toBeInstanceOf(StructuredGeometry);
    expect(writeNode(mesh).node).toMatchObject({
      type: "BUFFER_OBJECT",
      nodeDependencies: ["blue"],
      binaryDependencies: ["hash"],
    });
    expect(() => getSerializer("LINE_OBJECT").serialize(new FileStatisticsTracker(), mesh)).toThrow(
      "LineObject doesn't exist anymore",
    );
  });
});

describe("groups", () => {
  // Each pair is the stored settings and what is written after reading them. A known mark keeps
  // its data, a missing size becomes 100, and the unknown mark "STAR" turns into "GROUP" and loses
  // its size.
  it.each([
    [
      { visualType: "BOX", visualData: { size: 250 } },
      { visualType: "BOX", visualData: { size: 250 } },
    ],
    [{ visualType: "AXES" }, { visualType: "AXES", visualData: { size: 100 } }],
    [
      { visualType: "STAR", visualData: { size: 5 } },
      { visualType: "GROUP", visualData: {} },
    ],
  ])("read the mark %j", (settings, written) => {
    expect(writeNode(readNode(objectNode("EMPTY_OBJECT", { settings }))).node.settings).toEqual(written);
  });

  // The old modifier node becomes an empty group that carries the projection as its UV mapping.
  it("stand in for the retired UV projection", () => {
    // The diagonal holds the scale (2, 3, 4) and the last four elements start with the position
    // (5, 6, 7), the values expected in the transform.
    const helperMatrix = [2, 0, 0, 0, 0, 3, 0, 0, 0, 0, 4, 0, 5, 6, 7, 1];
    const group = readNode(
      objectNode("UV_PROJECTION", { settings: { simpleDeformSettings: { type: "box" }, helperMatrix } }),
    );
    expect(group.getDatabaseId()).not.toBe("id");
    expect(writeNode(group).node).toMatchObject({
      type: "EMPTY_OBJECT",
      uvMapping: { type: "box", align: "z", transform: { position: [5, 6, 7], scale: [2, 3, 4] } },
    });
  });

  // The active variant is stored as an index into the references, and its id is appended to them
  // on saving.
  it("of variants name the active one behind their other references", () => {
    const switcher = new ObjectSwitcher();
    const variants = ["a", "b"].map((id) => new EmptyObject("Variant", id));
    for (const variant of variants) switcher.setChild(variant);
    switcher.setActiveChildId("b");
    switcher.setUnwrappedUVs(new Map([["mesh", new Float32Array(2)]]));
    const { node } = writeNode(switcher);
    // The mesh of the unwrapped UVs comes first, so "b" lands at index 1. This is also why the
    // index is 1 and has nothing to do with "b" being the second variant.
    expect(node).toMatchObject({ settings: { activeChildIndex: 1 }, referenceDependencies: ["mesh", "b"] });
    const getActive = (references: unknown[]) =>
      readNode<ObjectSwitcher>(node, { references }).getActiveChildId();
    // Index 1 finds "b" in the first list although the entry before it is null. The second list
    // has a single entry, so the index points past its end and no variant is active.
    expect([getActive([null, variants[1]]), getActive([variants[0]])]).toEqual(["b", null]);
  });
});

describe("cameras", () => {
  // A record of the current layout with values chosen to differ from one another, so that two
  // swapped fields would show. The key order matters too, because the round trip compares JSON
  // text.
  const RECORD = {
    version: 2,
    cameraType: 2,
    settingsCommon: { version: 2, clipNear: 2, clipFar: 900 },
    settingsPerspective: { fov: "20 + 30" },
    settingsOrthographic: { heightHalf: 70 },
    settingsDepthOfField: { enabled: true, size: 4, shape: 3, shapeRotation: 0.5, depthOffset: 6 },
    settingsSafeFrame: { enabled: true, width: 80, height: 70 },
    settingsPreviewControls: {
      enabled: true,
      rotateLimits: { enabled: false, up: 1, down: 2, left: 3, right: 4 },
      dollyLimits: { enabled: false, in: 0.25, out: 0.5 },
      panLimits: { enabled: true },
    },
    settingsPreviewTurntable: {
      enabled: true,
      durationSeconds: 5,
      easingPercentage: 0.2,
      resumeEnabled: false,
      resumeDelaySeconds: 3,
    },
    settingsAspectRatio: {
      enabled: true,
      width: 16,
      height: 9,
      fov: 40,
      cameraAspect: 2,
      fitOriginalAspect: false,
    },
    targetDistance: 250,
  };
  // The changes are spread over the record one level deep, so a group given here replaces the
  // stored group completely. Passing undefined takes the place of a group that an older record
  // doesn't have.
  const readCamera = (changes: object, members = {}) =>
    readNode<Camera>(objectNode("CAMERA", { settings: [{ ...RECORD, ...changes }], ...members }));

  // A formula must survive as text: "20 + 30" gives a field of view of 50 for the camera but is
  // written back as it was typed.
  it("are written as they were read", () => {
    const camera = readCamera({});
    expect(camera.settingsPerspective.fov).toBe(50);
    expect(camera.settingsPreviewControls.orbitLimits).toMatchObject({
      upLimit: 1,
      downLimit: 2,
      leftLimit: 3,
      rightLimit: 4,
    });
    // Comparing strings instead of objects also catches a changed key order and members that are
    // undefined on one side.
    expect(JSON.stringify(writeNode(camera).node.settings)).toBe(JSON.stringify([RECORD]));
  });

  // The columns are the older common group, the aspect and fit flag expected on the camera, and
  // the flag expected on saving. Versions 0 and 1 supply the aspect. Without a version the stored
  // 2 is ignored and 1.6 applies. A flag that version 0 leaves undefined is written as true.
  it.each([
    [{ version: 0, aspect: 2 }, 2, undefined, true],
    [{ version: 1, aspect: 3, fitOriginalAspect: false }, 3, false, false],
    [{ aspect: 2 }, 1.6, true, true],
  ])("take the aspect from the older common group %j", (common, cameraAspect, fitOriginal, written) => {
    const camera = readCamera({
      settingsCommon: { clipNear: 1, clipFar: 9, ...common },
      settingsAspectRatio: undefined,
    });
    expect([camera.settingsAspectRatio.cameraAspect, camera.settingsAspectRatio.fitOriginal]).toEqual([
      cameraAspect,
      fitOriginal,
    ]);
    expect(writeNode(camera).node.settings[0].settingsAspectRatio.fitOriginalAspect).toBe(written);
  });

  // The old pose is relative to the node. The camera sits at z 10 and looks at z -30, which makes
  // the target distance 40 and needs no rotation of its own.
  it("of the oldest layout take the pose of their target", () => {
    // A quarter turn around the y axis, which carries +z to +x.
    const turned = [0, Math.SQRT1_2, 0, Math.SQRT1_2] as const;
    const camera = readCamera(
      {
        version: undefined,
        targetable: { position: [0, 0, 10], target: [0, 0, -30], upVector: [0, 1, 0] },
        settingsPerspective: { fov: 50 },
        settingsOrbitControls: { locked: true },
        settingsSafeFrame: undefined,
      },
      { translation: [10, 0, 0], rotation: turned },
    );
    // The local position (0, 0, 10) turns into (10, 0, 0), and the node's translation of 10 along
    // x moves it to 20.
    expect(camera.getPosition().distanceTo(new Vector3(20, 0, 0))).toBeCloseTo(0);
    // The old pose looks straight down -z, the camera's default direction, so only the rotation of
    // the node remains.
    expect(camera.getQuaternion().angleTo(new Quaternion(...turned))).toBeCloseTo(0);
    expect([
      camera.getTargetDistance(),
      camera.isLocked(),
      camera.settingsPerspective.fovInput,
      camera.settingsSafeFrame.width,
    ]).toEqual([40, true, "50", 90]);
  });

  // Saving only reports the values, whereas reading reports them and puts the defaults back. Both
  // calls go through one serializer, so the two warnings arrive in that order.
  it("warn of impossible values, and reset them when they are read", () => {
    const serializer = Object.assign(new CameraSerializer(), { warningNotification: vi.fn() });
    const camera = new Camera();
    camera.setPosition(new Vector3(2e10, 0, 0));
    camera.setTargetDistance(3e10);
    serializer.deserialize(asStored(serializer.serialize(new FileStatisticsTracker(), camera).node), camera);
    const text = '"Camera" has invalid values in: position, target distance';
    expect(serializer.warningNotification.mock.calls.flat()).toEqual([
      { title: "Camera saving", text },
      { title: "Camera saving", text: `${text}. Resetting those values.` },
    ]);
    // The position and the distance of a new camera, not a clamped form of the stored numbers.
    expect([camera.getPosition().toArray(), camera.getTargetDistance()]).toEqual([[300, 200, 100], 100]);
  });
});
