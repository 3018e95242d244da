/*
 * Checks that object nodes survive a round trip and that older or foreign layouts load with the
 * expected defaults. Most cases go through `read`, which serializes the shared object, lays some
 * changed keys over the node and loads the result into a new object. The shared object is made
 * anew before each test, so a test may alter it freely. Comments, UV projections and unwrapped UVs
 * have cases of their own at the end.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { Quaternion, Vector3 } from "../../core/math";
import { RotationType } from "../../scene/plugin/pluginTransform";
import { TestObject } from "../../scene/testing/testObjects";
import type { CommentNode } from "./commentRecords";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "./libraryObjectNode";
import { deserializeUVMapping, type UVMappingNode } from "./uvMappingRecords";

const user = { id: "u", name: "Ann", profilePhotoUri: "" };
const writer = { id: "w", name: "Bob", profilePhotoUri: "" };

let object: TestObject;

beforeEach(() => {
  object = new TestObject("Chair");
  object.type = "BUFFER_OBJECT";
  object.setInstanceId("instance");
});

/**
 * The trip through JSON matters: a change to undefined drops the key altogether, as in a node that
 * never had it.
 */
const read = (changes: Partial<LibraryObjectNode>): TestObject => {
  const copy = new TestObject();
  const node = { ...serializeLibraryObject(object), ...changes };
  deserializeLibraryObject(copy, JSON.parse(JSON.stringify(node)));
  return copy;
};

describe("the node of an object", () => {
  // Compared as text, so the keys must stand in the order in which serializeLibraryObject lists
  // them. `expanded` has to be false here, because loading collapses the object whatever value is
  // stored.
  const STORED =
    '{"type":"BUFFER_OBJECT","name":"Chair","visible":false,"locked":true,"turnedOn":true,' +
    '"translation":["1 + 1","0","-3.5"],"rotation":[0,0.7071067811865475,0,0.7071067811865476],' +
    '"rotationEuler":["0","90","0"],"rotationType":"euler","scale":["2","1","1"],"expanded":false,' +
    '"comments":[{"id":"c","user":{"id":"u","name":"Ann","profilePhotoUri":""},"created":5,"nr":1,' +
    '"clickedPosition":[1,2,3],"msgs":[]}],' +
    '"uvMapping":{"type":"packed","align":"-y","transform":{"position":[1,0,0],"orientation":[0,0,0,1],' +
    '"scale":[4,4,1]},"unwrappingAndPacking":{"resolution":512,"newUnwrapper":true}},' +
    '"unwrappedUV0Data":{"uvs":[{"index":0,"uvs":[0,0.5,1]}]},"childrenDependencyIndices":[0,1],"settings":{},' +
    '"primitives":[],"nodeDependencies":["a","b"],"binaryDependencies":[],"referenceDependencies":["mesh"],' +
    '"instanceId":"instance"}';

  it("is written as it was read", () => {
    const node = JSON.parse(STORED);
    deserializeLibraryObject(object, node);
    deserializeUVMapping(object, node);
    expect(object.getUV0Projection()?.unwrappingAndPacking?.requestedUpdate).toBe(false);
    // Loading a node doesn't attach children, so they are added by hand to give the ids for
    // `nodeDependencies`.
    for (const id of ["a", "b"]) {
      const child = new TestObject();
      child.setDatabaseId(id);
      object.setChild(child);
    }
    expect(JSON.stringify(serializeLibraryObject(object))).toBe(STORED);
    // The indices count within the list that is passed: "b" gets 0 here, though it is the second
    // child.
    expect(serializeLibraryObject(object, ["b"])).toMatchObject({
      nodeDependencies: ["b"],
      childrenDependencyIndices: [0],
    });
  });

  it("has the transform that an object gets back when it is shown", () => {
    object.setPosition(new Vector3(1, 2, 3));
    const shown = serializeLibraryObject(object);
    // From here on the node must take its transform from getHiddenTransformation instead of the
    // object's own expressions.
    object.setTransformationHidden(true);
    expect(serializeLibraryObject(object)).toEqual(shown);
  });

  // Each row describes a turn of 90 degrees about x. In the mixed row only the number is
  // converted, since the strings are degrees already. In the last row the angles have to come from
  // the quaternion.
  it.each<[string, Partial<LibraryObjectNode>]>([
    ["angles in radians", { rotationEuler: [Math.PI / 2, 0, 0] }],
    ["angles of both kinds", { rotationEuler: [Math.PI / 2, "0", "0"] }],
    ["no angles", { rotationEuler: undefined, rotation: [Math.SQRT1_2, 0, 0, Math.SQRT1_2] }],
  ])("may have %s", (_, changes) => {
    const { x } = read(changes).getEulerExpression();
    expect([x.input, x.value]).toEqual(["90", expect.closeTo(Math.PI / 2)]);
  });

  it("keeps the size of an object whose scale has no value", () => {
    // Mutes the console for the value that can't be evaluated. Only x falls back to 1; the stored
    // 2 and 1 stay.
    vi.spyOn(console, "warn").mockReturnValue();
    expect(read({ scale: ["unknown", "2", "1"] }).getScale()).toEqual(new Vector3(1, 2, 1));
  });

  it("turns an object by the form of its rotation type", () => {
    // A turn of about 73.7 degrees about x (twice the arcsine of 0.6), which deliberately
    // disagrees with the 90 degrees below, so the result shows which of the two was used.
    const rotation = [0.6, 0, 0, 0.8] as const;
    const turned = read({
      rotationType: "quaternion",
      rotation: [...rotation],
      rotationEuler: ["90", "0", "0"],
    });
    expect(turned.getOrientationType()).toBe(RotationType.QUATERNION);
    expect(turned.getQuaternion().angleTo(new Quaternion(...rotation))).toBeCloseTo(0);
  });

  it("may lack what came later", () => {
    const later = [
      "visible",
      "locked",
      "turnedOn",
      "expanded",
      "comments",
      "unwrappedUV0Data",
      "rotationType",
    ];
    // The empty instance id is what the writer stores for none, and it must come back as null.
    const old = read({ ...Object.fromEntries(later.map((key) => [key, undefined])), instanceId: "" });
    expect([old.isVisible(), old.isLocked(), old.isExpanded(), old.getInstanceId()]).toEqual([
      true,
      false,
      true,
      null,
    ]);
    // Even a stored true collapses the object; only a missing key leaves it expanded, as above.
    expect(read({ expanded: true }).isExpanded()).toBe(false);
  });

  it("may hold its switches in the forms of other writers", () => {
    const [on, off] = [true, false].map((value) => {
      // Gives "true" and 1, then "false" and 0. The cast is needed because the node type allows
      // only booleans.
      const copy = read({ visible: String(value), locked: Number(value) } as never);
      return [copy.isVisible(), copy.isLocked()];
    });
    expect([on, off]).toEqual([
      [true, true],
      [false, false],
    ]);
  });

  it.each(["translation", "rotation", "scale"])("is refused without %s", (key) => {
    expect(() => read({ [key]: undefined })).toThrow(`Missing "${key}"`);
  });
});

describe("comments", () => {
  const msg = { id: "m", user: writer, msg: "Hi", lastUpdate: 8, edited: false };
  const comment: CommentNode = { id: "c", user, created: 5, nr: 1, clickedPosition: [1, 2, 3], msgs: [msg] };

  // In the second row the author and the date come from different messages: the first one's user,
  // but the lowest `lastUpdate`, 7. In the third a `created` of 0 counts as missing, so the stored
  // user is dropped with it, and no message is there to replace either.
  it.each([
    ["an author of their own", {}, user, 5],
    ["that of the first message", { user: undefined }, writer, 7],
    ["nobody", { created: 0, msgs: [] }, { id: "", name: "", profilePhotoUri: "" }, Number.MAX_SAFE_INTEGER],
  ])("have %s", (_, changes, author, created) => {
    const msgs = [msg, { ...msg, user, lastUpdate: 7 }];
    const [held] = read({ comments: [{ ...comment, msgs, ...changes }] }).getAllComments();
    expect(held).toMatchObject({ user: author, created, clickedPosition: new Vector3(1, 2, 3) });
  });

  it("replace those of the object", () => {
    object.addComment({ id: "old", user, created: 1, nr: 1, clickedPosition: new Vector3(), msgs: [] });
    const node = serializeLibraryObject(object);
    // Loads into the same object, which still holds "old", so a reader that only added comments
    // would leave two.
    deserializeLibraryObject(object, { ...node, comments: [{ ...comment, targetOrientation: [0, 0, 1] }] });
    expect(serializeLibraryObject(object).comments).toEqual([{ ...comment, targetOrientation: [0, 0, 1] }]);
  });
});

it("asks for UVs that the older packer made", () => {
  // Neither record names `newUnwrapper`, which has to read as false and request an update, with or
  // without a resolution.
  for (const unwrappingAndPacking of [{}, { resolution: 512 }]) {
    const uvMapping = { type: "packed", align: "z", transform: {}, unwrappingAndPacking };
    deserializeUVMapping(object, { uvMapping: uvMapping as UVMappingNode });
    expect(object.getUV0Projection()).toMatchObject({
      transform: {},
      unwrappingAndPacking: { requestedUpdate: true, newUnwrapper: false, ...unwrappingAndPacking },
    });
  }
  // A null mapping must leave the projection from the loop in place.
  deserializeUVMapping(object, { uvMapping: null });
  expect(object.getUV0Projection()).not.toBeNull();
});

it("drops unwrapped UVs whose object is missing", () => {
  const uvs = [0, 1];
  // Only index 1 leads to an id, "mesh". The others have no index, point to an empty id or lie
  // past the end of the two references.
  const unwrappedUV0Data = { uvs: [{ uvs }, { index: 0, uvs }, { index: 1, uvs }, { index: 5, uvs }] };
  const copy = read({ unwrappedUV0Data, referenceDependencies: ["", "mesh"] });
  expect([...copy.getUnwrappedUVs()]).toEqual([["mesh", new Float32Array(uvs)]]);
});
