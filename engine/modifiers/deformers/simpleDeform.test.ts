/*
 * Tests deformers on whole objects, from fitting the cage to undo, baking and drawing, often with
 * bounds that can be worked out by hand. Children are wrapped in a deformer, its cage is fitted,
 * and the result is read from bakes or render tasks. The drawn geometry is a live copy that is
 * rewritten in place, so a state needed for a later comparison has to be cloned first.
 */
import { describe, expect, it } from "vitest";
import { Euler, Matrix4, Vector3 } from "../../core/math";
import { UndoRedo } from "../../core/undoRedo";
import { createBox } from "../../geometry/builders/box";
import { createPlane } from "../../geometry/builders/plane";
import { createSphere } from "../../geometry/builders/sphere";
import { getBounds, getVolume, rounded } from "../../geometry/testing/measures";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { BoneObject } from "../../scene/meshes/boneObject";
import { SkinJoint } from "../../scene/meshes/skinJoint";
import type { Plugin } from "../../scene/plugin/plugin";
import { collectTasks } from "../../scene/testing/testRenderScene";
import { bakeLeaves, bakeMeshes, cubeAt, getObjectBounds, meshAt, wrap } from "../testing/testModifiers";
import { Bend } from "./bend";
import type { SimpleDeform } from "./simpleDeform";
import { Skew } from "./skew";
import { Taper } from "./taper";
import { Twist } from "./twist";

function withFittedCage<Kind extends SimpleDeform>(deformer: Kind): Kind {
  deformer.resetBBox();
  return deformer;
}

const getCage = ({ helperObject }: SimpleDeform) =>
  rounded([...helperObject.position, ...helperObject.getScale()]);
const getDrawn = (object: Plugin) => collectTasks(object)[0].geometry as QeltBufferGeometry;

describe("the cage", () => {
  it("fits the children, and is never flat", () => {
    const box = meshAt(createBox({ width: 2, height: 2, depth: 2 }), [1, 1, 3]);
    box.setScale(new Vector3(1, 2, 3));
    const twist = withFittedCage(wrap(new Twist(), box));
    expect([getCage(twist), getCage(twist.clone())]).toEqual(Array(2).fill([1, 1, 3, 2, 4, 6]));
    // Without children there is nothing to fit: the size falls back to 100 and the position stays.
    twist.unsetChildren();
    expect(getCage(withFittedCage(twist))).toEqual([1, 1, 3, 100, 100, 100]);
    expect(getCage(withFittedCage(wrap(twist, meshAt(createPlane({ width: 2, depth: 3 })))))).toEqual([
      0, 0, 0, 2, 3, 0.01,
    ]);
    // The limit here is 0.01 · min(1, 2) = 0.01. The first size lies below it and loses its sign
    // too, while -2 is large enough to stay.
    twist.helperObject.setScale(new Vector3(-0.005, 0.5, -2));
    expect(getCage(twist).slice(3)).toEqual([0.01, 0.5, -2]);
  });

  it("moves with the children when a new deformer takes its pivot", () => {
    const skew = wrap(new Skew(), cubeAt(2, [10, 0, 5]));
    skew.init(null);
    expect(rounded(skew.helperObject.getPosition().applyMatrix4(skew.getMatrix()))).toEqual([10, 0, 5]);
    // The cube spans 9 to 11 in x, and the default strength of 0.5 moves its top by half the
    // cage's width of 2.
    expect(getBounds(bakeMeshes(skew)[0])).toEqual([9, -1, 4, 12, 1, 6]);
  });

  it("comes back as it was fitted when a redo finds other children", () => {
    const skew = wrap(new Skew(), cubeAt(2, [10, 0, 5]));
    const history = new UndoRedo();
    skew.init(history);
    const fitted = getCage(skew);
    history.endBlock().undo();
    // Fitting again on redo would give a cage of size 6. After its first run, init replays the
    // remembered cage instead.
    skew.children[0].setScale(new Vector3(3, 3, 3));
    history.redo();
    expect(getCage(skew)).toEqual(fitted);
  });

  it("comes back when a turned pivot of an uneven deformer is undone", () => {
    const skew = wrap(new Skew(), [], {});
    skew.setScale(new Vector3(1, 2, 3));
    skew.setEuler(new Euler(0.5, 0.3, 0.2));
    skew.setHelperBoxLocalMatrix(new Matrix4().makeTranslation(1, 2, 3));
    const before = skew.getHelperBoxLocalMatrix();
    const history = new UndoRedo();
    skew.bakeOrientation(history);
    expect(skew.getHelperBoxLocalMatrix()).not.toEqual(before);
    history.endBlock().undo();
    // The comparison is exact, so undo can't merely turn the cage back by calculation, which could
    // leave rounding errors.
    expect(skew.getHelperBoxLocalMatrix()).toEqual(before);
  });

  it("is drawn as twelve deformed edges while the deformer is edited", () => {
    const skew = withFittedCage(wrap(new Skew(), cubeAt(2), { limits: "withinBox" }));
    expect(collectTasks(skew, { renderModeActive: true, activeObject: skew }).length).toBe(1);
    const getTask = () => collectTasks(skew, { activeObject: skew })[1];
    const cage = getTask().geometry as QeltBufferGeometry;
    // Twelve edges with 29 inner points each, plus 8 shared corners, make 348 + 8 = 356 vertices.
    expect([new Set(cage.vertexIndices).size, cage.getEdgeArray().length / 2]).toEqual([356, 12 * 30]);
    // These bounds are in the cage's own unit space, where strength 0.5 moves the top from 0.5 to
    // 1.
    expect(getBounds(cage)).toEqual([-0.5, -0.5, -0.5, 1, 0.5, 0.5]);
    expect(skew.getSelectableByIndex(getTask().selectionSubindex)).toBe(skew.helperObject);
    skew.settings.strength = 1;
    expect(getBounds(getTask().geometry as QeltBufferGeometry)[3]).toBe(1.5);

    const taper = wrap(new Taper(), [], { limits: "unlimited", strength: -1 });
    expect(getBounds(taper.deformedHelperObjectGeometry)[3]).toBe(1);
  });
});

it("deforms linked meshes each in its place, whatever their transforms", () => {
  const low = cubeAt(2, [0, 0, -1]);
  const high = low.clone();
  high.setPosition(new Vector3(0, 0, 1));
  high.setScale(new Vector3(-1, 1, 1));
  const skew = withFittedCage(wrap(new Skew(), wrap(new EmptyObject(), [low, high]), { strength: 1 }));
  // The second bake shows that deforming starts from the source again and doesn't add up.
  for (let bake = 0; bake < 2; bake++) {
    const meshes = bakeMeshes(skew);
    // The cage around both cubes is 2 wide and 4 high, so strength 1 shifts x by 0 at z = -2, by 1
    // at z = 0 and by 2 at z = 2.
    expect(meshes.map(getBounds)).toEqual([
      [-1, -1, -2, 2, 1, 0],
      [0, -1, 0, 3, 1, 2],
    ]);
    expect(rounded(meshes.map(getVolume))).toEqual([8, 8]);
  }
  expect(getBounds(low.geometry as QeltBufferGeometry)).toEqual([-1, -1, -1, 1, 1, 1]);
  // A bake hands out the drawn geometry itself unless a clone is enforced, so a caller that
  // changes the result must ask for one.
  expect(bakeLeaves(skew)[0].original.vGeometry).toBe(getDrawn(skew));
  expect(bakeLeaves(skew, { enforceClone: true })[0].original.vGeometry).not.toBe(getDrawn(skew));
});

it.each([
  [1, 1, 1],
  [1, -1, 1],
  [3, 1, 0.5],
  [-3, 1, 0.5],
])("deforms a child with the scale %d, %d, %d as if it were in the deformer's space", (x, y, z) => {
  for (const deformer of [new Twist(), new Bend()]) {
    const child = meshAt(createSphere({ radius: 2, widthSegments: 8, heightSegments: 6 }), [1, 2, 3]);
    child.setScale(new Vector3(x, y, z));
    child.setEuler(new Euler(0.3, 0.2, 0.1));
    // Baked before it is wrapped, the child is already in the space of the deformer, so
    // simpleDeform can work on it directly.
    const [expected] = bakeMeshes(child);
    withFittedCage(wrap<SimpleDeform>(deformer, child)).simpleDeform(expected);
    const [{ vertices, normals }] = bakeMeshes(deformer);
    expect([...vertices, ...(normals ?? [])]).toEqual(
      [...expected.vertices, ...(expected.normals ?? [])].map((value) => expect.closeTo(value, 4)),
    );
  }
});

it("rewrites one copy from the source each time, and takes a projection off again", () => {
  const child = cubeAt(2, [1, 2, 3]);
  child.setScale(new Vector3(1, -2, 1));
  const twist = withFittedCage(wrap(new Twist(), child));
  const drawn = getDrawn(twist);
  const before = drawn.clone();
  twist.settings.angle = 70;
  expect(getDrawn(twist).vertices).not.toEqual(before.vertices);
  // This is the default angle again. The arrays have to match exactly, which they do because each
  // pass starts from the source and no rounding builds up.
  twist.settings.angle = 20;
  const getArrays = ({ vertices, normals, tangents, uvs }: QeltBufferGeometry) => [
    vertices,
    normals,
    tangents,
    uvs,
  ];
  expect(getArrays(getDrawn(twist))).toEqual(getArrays(before));
  // Deforming alone wouldn't restore the UVs that a projection rewrites; needsFullCopy makes the
  // next pass copy the whole source.
  twist.setUV0Projection({ type: "plane", align: "z" });
  expect(drawn.uvs).not.toEqual(before.uvs);
  twist.setUV0Projection(null);
  expect(getDrawn(twist)).toBe(drawn);
  expect(getArrays(drawn)).toEqual(getArrays(before));
});

it.each([() => new Twist(), () => new Skew()])("gives each pose of a child its own tangents", (create) => {
  const child = cubeAt(2, [1, 0, 0]);
  const deformer = withFittedCage(wrap<SimpleDeform>(create(), child, { angle: 90, strength: 1 } as object));
  const getTangents = (object: SimpleDeform) => {
    const drawn = getDrawn(object);
    // Deforming drops the tangents. If those of the former pose were kept, this condition would
    // skip computing new ones.
    if (!drawn.hasTangents()) drawn.computeTangents(false); // as for a material with a normal map
    return rounded(drawn.tangents ?? []);
  };
  const before = getTangents(deformer);
  child.setEuler(new Euler(0.5, 0.3, 0.2));
  const after = getTangents(deformer);
  expect(after).not.toEqual(before);
  expect(after).toEqual(getTangents(deformer.clone()));
});

it("smooths with the angle of the child, and follows its cage", () => {
  const child = cubeAt(2);
  child.setSmoothThreshold(180, true);
  // Strength 0 keeps the cube's shape, so only smoothing shows: at 180° the three faces of a
  // corner average to 1 / √3 = 0.577 on each axis.
  const skew = withFittedCage(wrap(new Skew(), child, { strength: 0 }));
  expect(rounded(getDrawn(skew).normals?.slice(0, 3).map(Math.abs) ?? [])).toEqual([0.577, 0.577, 0.577]);
  skew.settings.strength = 1;
  expect(getObjectBounds(skew)[3]).toBe(3);
  // The top now shifts by the new width of 4 instead of 2, from 1 to 5.
  skew.setHelperBoxLocalMatrix(new Matrix4().makeScale(4, 2, 2));
  expect(getObjectBounds(skew)[3]).toBe(5);
});

it("doesn't pose a skinned mesh on top of the deformation", () => {
  const child = cubeAt(2);
  const geometry = child.geometry as QeltBufferGeometry;
  geometry.joints = new Uint16Array(4 * 36);
  // Each of the 36 corners, three for each of 12 triangles, has four weights that add up to 1.
  geometry.jointWeights = new Float32Array(4 * 36).fill(0.25);
  geometry.morphTargets = [{ positions: new Float32Array(3 * 36).fill(1) }];
  child.skinJoints = [new SkinJoint("Hip", new BoneObject(), new Matrix4().makeTranslation(5, 0, 0))];
  child.morphWeights = [1];
  // Makes sure that the child alone is posed; otherwise the null below would prove nothing.
  expect(collectTasks(child)[0].jointMatrices).not.toBeNull();
  expect(collectTasks(wrap(new Twist(), child))).toMatchObject([{ jointMatrices: null, morphWeights: null }]);
});
