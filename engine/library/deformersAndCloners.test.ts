/*
 * Puts twelve modifier classes, deformers and cloners alike, through one shared set of checks. The
 * tests build a small tree with modify, read what it would draw through collectTasks, then change
 * a child, a setting or the library and read again. Bounds and materials of the draw tasks are the
 * common measure that baking, variables, visibility and undo are held against.
 */
import { describe, expect, it, vi } from "vitest";
import { Vector3 } from "../core/math";
import { UndoRedo } from "../core/undoRedo";
import { Variable } from "../expressions/variable";
import { VariableChangePass } from "../expressions/variableChangePass";
import { getBounds } from "../geometry/testing/measures";
import { QeltBufferGeometry } from "../geometry/triangleArrays/bufferGeometry";
import { GridCloner } from "../modifiers/cloners/gridCloner";
import { LinearCloner } from "../modifiers/cloners/linearCloner";
import { ObjectCloner } from "../modifiers/cloners/objectCloner";
import { RadialCloner } from "../modifiers/cloners/radialCloner";
import { Randomize } from "../modifiers/cloners/randomize";
import { Bend } from "../modifiers/deformers/bend";
import { Noise } from "../modifiers/deformers/noise";
import { SimpleDeform } from "../modifiers/deformers/simpleDeform";
import { Skew } from "../modifiers/deformers/skew";
import { SpherifyPlugin } from "../modifiers/deformers/spherifyPlugin";
import { Stretch } from "../modifiers/deformers/stretch";
import { Taper } from "../modifiers/deformers/taper";
import { Twist } from "../modifiers/deformers/twist";
import type { Modifier } from "../modifiers/modifier";
import {
  bakeLeaves,
  bakeMeshes,
  cubeAt,
  getObjectBounds,
  meshAt,
  wrap,
} from "../modifiers/testing/testModifiers";
import { EmptyObject } from "../scene/groups/emptyObject";
import { ObjectSwitcher } from "../scene/groups/objectSwitcher";
import type { Plugin } from "../scene/plugin/plugin";
import { collectTasks } from "../scene/testing/testRenderScene";
import { SceneLibrary } from "./sceneLibrary";

type Kind = new () => Modifier;

const KINDS: Kind[] = [
  ...[Twist, Bend, Taper, Skew, Stretch, SpherifyPlugin, Noise],
  ...[Randomize, LinearCloner, RadialCloner, GridCloner, ObjectCloner],
];

/**
 * An ObjectCloner gets a cube of its own as first child, kept from being drawn so that the checks
 * see only the material of the given child. The bounding box is reset after wrapping, when the
 * children are already in place.
 */
function modify(Kind: Kind, child: Plugin): Modifier {
  const modifier = wrap(new Kind(), Kind === ObjectCloner ? [cubeAt(30), child] : child);
  if (modifier instanceof ObjectCloner) modifier.settings.baseObjectVisible = false;
  if (modifier instanceof SimpleDeform) modifier.resetBBox();
  return modifier;
}

/**
 * The set drops repeats, so a list with one entry means that all the draw tasks share that
 * material, however many clones there are.
 */
const getMaterials = (object: Plugin) => [...new Set(collectTasks(object).map((task) => task.facesMaterial))];

/** The bounds of each mesh, in the world. */
function getDrawnBounds(object: Plugin): number[][] {
  return collectTasks(object).map(({ geometry, worldMatrix }) =>
    getBounds({ getBoundaryBox: () => geometry.getBoundaryBox(undefined, worldMatrix) }),
  );
}

/**
 * Allows a difference below 0.005 for each coordinate, because baked vertices go through other
 * arithmetic than drawn ones.
 */
const near = (boxes: number[][]) => boxes.map((box) => box.map((value) => expect.closeTo(value, 2)));

// The first test loops over KINDS again, so it covers 12 × 12 = 144 ordered pairs of outer and
// inner modifier.
describe.each(KINDS.map((Kind) => [Kind.name, Kind] as const))("%s", (_name, Kind) => {
  it("nests around every kind: it bakes what it draws, with the mesh's material, and follows the mesh", () => {
    for (const Inner of KINDS) {
      const mesh = cubeAt(10, [20, 0, 0]);
      const outer = modify(Kind, modify(Inner, mesh));
      const before = getDrawnBounds(outer);
      // The tree has been drawn once by now, so a modifier that kept its earlier result would give
      // the same bounds again and fail below.
      mesh.setScale(new Vector3(1, 2, 3));
      const drawn = getDrawnBounds(outer);
      expect(drawn, Inner.name).not.toEqual(before);
      const baked = bakeLeaves(outer).map(({ original }) => original);
      const ids = collectTasks(outer).map(({ geometryInstanceId }) => geometryInstanceId);
      // Matches baked nodes to draw tasks by instance id, so the two lists may differ in order:
      // ids [a, b] and baked nodes [b, a] give places [1, 0]. Two tasks with the same id would
      // leave one index unused and make the set too small.
      const places = baked.map((node) => ids.indexOf(node.getGeometryInstanceId()));
      expect(new Set(places).size, Inner.name).toBe(ids.length);
      expect(bakeMeshes(outer).map(getBounds), Inner.name).toEqual(near(places.map((place) => drawn[place])));
      const materials = new Set([...getMaterials(outer), ...baked.map((node) => node.getMaterial())]);
      expect([...materials], Inner.name).toEqual([mesh.getActiveMaterial()]);
      expect(collectTasks(outer, { deepSelect: true })[0].objectID, Inner.name).toBe(mesh.databaseId);
    }
  });

  it("follows a variable and a switcher, and passes its children through when turned off", () => {
    const library = new SceneLibrary();
    library.expHelper.bindInterpreter();
    const size = new Variable({ name: "size", input: "1" });
    library.variableLibrary.add(size);
    const [first, second] = [cubeAt(10), cubeAt(20)];
    const switcher = wrap(new ObjectSwitcher(), [first, second]);
    switcher.setActiveChildId(first.databaseId);
    const modifier = modify(Kind, switcher);
    library.add(modifier, null);
    // Ties the first cube's z scale to the variable, so changing the input from 1 to 3 has to
    // reach the modifier through the switcher.
    first.setScaleComponent("size", "scale_z");
    const before = getObjectBounds(modifier);
    size.input = "3";
    new VariableChangePass(() => [size]).run(size);
    expect(getObjectBounds(modifier)).not.toEqual(before);

    expect(getMaterials(modifier)).toEqual([first.getActiveMaterial()]);
    switcher.setActiveChildId(second.databaseId);
    expect(getMaterials(modifier)).toEqual([second.getActiveMaterial()]);
    modifier.setTurnedOn(false);
    // The second cube has size 20, hence ±10 when nothing modifies it. The last box is taken
    // because an ObjectCloner has its extra cube before the child.
    expect(getDrawnBounds(modifier).at(-1)).toEqual([-10, -10, -10, 10, 10, 10]);
  });

  it("leaves hidden meshes out again after a bake that takes them", () => {
    const [hidden, shown] = [cubeAt(10), cubeAt(20)];
    hidden.setVisible(false);
    const modifier = modify(Kind, wrap(new EmptyObject(), [hidden, shown]));
    const drawn = getDrawnBounds(modifier);
    const all = bakeLeaves(modifier, { ignoreVisibility: true }).map(({ original }) => original.vGeometry);
    // The boxes are cloned because the drawing below could change them in place, and the final
    // comparison would then hold an object against itself.
    const before = all.map((geometry) => geometry?.getBBox().clone());
    // One of the two cubes is hidden, so the bake that ignores visibility gives twice as many
    // nodes as are drawn. Drawing again must still give the earlier boxes.
    expect([all.length, getDrawnBounds(modifier)]).toEqual([2 * drawn.length, drawn]);
    expect(all.map((geometry) => geometry?.getBBox())).toEqual(before);
  });

  it("copes with empty and collapsed meshes, and comes to rest with a projection", () => {
    const shrinking = wrap(new LinearCloner(), cubeAt(10), { stepScale: new Vector3(0.5, 0.5, 0.5) });
    const modifier = modify(Kind, wrap(new EmptyObject(), [meshAt(new QeltBufferGeometry()), shrinking]));
    shrinking.setUV0Projection({ type: "box", align: "zBox" });
    modifier.setUV0Projection({ type: "sphere", align: "z" });
    // A single NaN or infinite coordinate, as an empty bounding box can easily produce, fails
    // this.
    expect(getDrawnBounds(modifier).flat().every(Number.isFinite)).toBe(true);
    const onChange = vi.fn();
    // Connected only after the first drawing, so that signals from the setup don't count. Drawing
    // an unchanged tree a second time must not report a change.
    modifier.sigChange.connect(onChange);
    modifier.sigChildChange.connect(onChange);
    collectTasks(modifier);
    expect(onChange).not.toHaveBeenCalled();
  });

  it("is counted by its instances, published as it is, and baked to plain objects that look the same", async () => {
    const library = new SceneLibrary();
    const mesh = cubeAt(10, [20, 0, 0]);
    const modifier = modify(Kind, mesh);
    modifier.setPosition(new Vector3(1, 2, 3));
    library.add(modifier, null);
    const drawn = getDrawnBounds(modifier);
    expect(library.getStatsForObjects([modifier]).slice(3)).toEqual([modifier.children.length, drawn.length]);
    // Children are expected before the modifier that holds them.
    expect(await library.exporter.processLibraryObjectsForPublish()).toEqual([
      ...modifier.children,
      modifier,
    ]);

    const undoredo = new UndoRedo();
    const [baked] = library.bake([modifier], undoredo);
    expect([library.contains(modifier), getDrawnBounds(baked)]).toEqual([false, near(drawn)]);
    expect(getMaterials(baked)).toEqual([mesh.getActiveMaterial()]);
    undoredo.undo();
    // The baked copy matched only within the tolerance, but undo brings back the modifier itself,
    // so its bounds have to be exactly the earlier ones.
    expect([library.objects, getDrawnBounds(modifier)]).toEqual([[modifier], drawn]);
  });
});
