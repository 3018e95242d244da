/*
 * Tests a group that shows one of its children at a time: which child is drawn, baked or searched
 * for materials and cameras, and which changes are emitted when the choice moves. Each test starts
 * with a fresh switcher that holds three squares, the first of them active. The last block adds a
 * UV projection, with which the switcher draws changed copies of the geometry, and checks that
 * these follow the active variant.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { Box3, Vector3 } from "../../core/math";
import { UV_TYPE } from "../../geometry/geometry";
import { makeSquare } from "../../geometry/testing/testGeometries";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import { Camera } from "../cameras/camera";
import { BufferObject } from "../meshes/bufferObject";
import type { Plugin } from "../plugin/plugin";
import { recordChanges } from "../testing/testObjects";
import { collectTasks } from "../testing/testRenderScene";
import { EmptyObject } from "./emptyObject";
import { ObjectSwitcher } from "./objectSwitcher";

const ACTIVE = "object_switcher_active_child_id";
const ACTIVATED = ["OBJECT_SWITCHER", { activeObjectChanged: true }];

let switcher: ObjectSwitcher;
let variants: BufferObject[];
let takeChanges: () => unknown[];

/** Three variants with a material each, side by side. */
beforeEach(() => {
  switcher = new ObjectSwitcher();
  // Recording starts before the variants are added, so a test that cares only about later changes
  // has to call takeChanges once to discard these.
  takeChanges = recordChanges(switcher);
  variants = [0, 1, 2].map((x) => {
    const mesh = new BufferObject(makeSquare());
    mesh.addMaterialToList(null, new MaterialFlatColor());
    mesh.setPosition(new Vector3(x, 0, 0));
    return mesh;
  });
  for (const variant of variants) switcher.setChild(variant);
});

/**
 * The ids of the drawn tasks can be compared with database ids, since they match for these meshes.
 */
const getDrawn = () => collectTasks(switcher).map(({ geometryInstanceId }) => geometryInstanceId);
const idsOf = (...objects: Plugin[]) => objects.map(({ databaseId }) => databaseId);

it("shows the first variant until another one is chosen", () => {
  const [a, b] = variants;
  // The first variant causes three changes, because it also becomes active; the other two cause
  // two each.
  expect(takeChanges()).toEqual([
    "DEFAULT",
    ACTIVATED,
    "OBJECT_SWITCHER",
    ...["DEFAULT", "OBJECT_SWITCHER", "DEFAULT", "OBJECT_SWITCHER"],
  ]);
  expect([getDrawn(), switcher.getActiveChild()]).toEqual([idsOf(a), a]);

  switcher.setStateField(ACTIVE, b.databaseId);
  // The repeated id is deliberate: it must not emit a second change.
  switcher.setStateField(ACTIVE, b.databaseId);
  expect(takeChanges()).toEqual([ACTIVATED]);
  expect(getDrawn()).toEqual(idsOf(b));
  // The variants' own flags are all set, so the two false values come from the switcher.
  expect(variants.map((variant) => variant.isEffectivelyVisible())).toEqual([false, true, false]);
  const ids = new Set<string>();
  switcher.collectGeometryInstanceIds(ids);
  expect([...ids]).toEqual(idsOf(b));
  expect(switcher.getAllMaterialsRecursive(true)).toEqual(b.getMaterialList());
  expect(switcher.getAllMaterialsRecursive()).toHaveLength(3);
  expect(switcher.getBBox(new Box3()).max.x).toBe(3);
});

it("shows nothing for an id that no variant has", () => {
  // The id is stored without a check, so the switcher has an active id but no active child.
  switcher.setActiveChildId("unknown");
  expect([switcher.getActiveChild(), getDrawn(), switcher.getPassThroughChildren()]).toEqual([null, [], []]);
  // With exportAll all variants are handed to the bake, but without ignoreVisibility the invisible
  // ones are left out, which here means all three.
  expect(switcher.getBakedGeometries({ exportAll: true })[0].children).toEqual([]);
  switcher.setVisible(false);
  expect(switcher.getAllMaterialsRecursive(true)).toEqual([]);
});

it("moves on to the first variant that is left", () => {
  const [a, b, c] = variants;
  takeChanges();
  switcher.unsetChildren([a]);
  expect([switcher.getActiveChild(), takeChanges()]).toEqual([b, ["DEFAULT", ACTIVATED, "OBJECT_SWITCHER"]]);
  switcher.unsetChildren([c]);
  // The removed variant wasn't active, so no activation is recorded this time.
  expect([switcher.getActiveChild(), takeChanges()]).toEqual([b, ["DEFAULT", "OBJECT_SWITCHER"]]);
  switcher.unsetChildren();
  expect(switcher.getActiveChildId()).toBeNull();
});

it("bakes the active variant, or all for an export of everything", () => {
  const bake = (settings: object) =>
    switcher.getBakedGeometries(settings)[0].children.map(({ originalLo }) => originalLo);
  expect(bake({})).toEqual([variants[0]]);
  // Ignoring visibility isn't enough, because only exportAll passes on the inactive variants; the
  // next line needs both settings.
  expect(bake({ ignoreVisibility: true })).toEqual([variants[0]]);
  expect(bake({ ignoreVisibility: true, exportAll: true })).toEqual(variants);
});

it("has a state field for the active variant, which animations don't change", () => {
  expect(switcher.getCurrentStatePairs(true)).toHaveLength(9);
  const pairs = switcher.getCurrentStatePairs(false);
  // The switcher appends its own pair last and only outside animation mode, so 11 of the 12 come
  // from the base class.
  expect([pairs.length, pairs.at(-1)]).toEqual([12, [ACTIVE, variants[0].databaseId]]);
  expect(switcher.getStateField(ACTIVE)).toBe(variants[0].databaseId);
  // Other keys go to the base class, where the second argument chooses between text and number.
  expect([switcher.getStateField("scale_x", false), switcher.getStateField("scale_x", true)]).toEqual([
    "1",
    1,
  ]);
});

it("clones its variants, of which the first is active", () => {
  // The source has its third variant active and its second one hidden; the clone must take over
  // neither.
  switcher.setActiveChildId(variants[2].databaseId);
  variants[1].setVisible(false);
  const clone = switcher.clone();
  expect(clone.getActiveChild()).toBe(clone.getChildren()[0]);
  expect(clone.getChildren().map((child) => child.isVisible())).toEqual([true, true, true]);
});

it("finds the last camera of the active variant", () => {
  expect(switcher.getCameraForActiveChild()).toBeNull();
  // The second camera lies one level deeper than the first, so the search has to cover the whole
  // subtree and keep the last match.
  const [group, inner, first, last] = [new EmptyObject(), new EmptyObject(), new Camera(), new Camera()];
  inner.setChild(last);
  group.setChild(first);
  group.setChild(inner);
  switcher.setChild(group);
  // The group is a child by now but not active, so its cameras don't count.
  expect(switcher.getCameraForActiveChild()).toBeNull();
  switcher.setActiveChildId(group.databaseId);
  expect(switcher.getCameraForActiveChild()).toBe(last);
});

describe("with a projection", () => {
  beforeEach(() => {
    switcher.setUV0Projection({ type: "plane", align: "z" });
    takeChanges();
  });

  it("draws projected copies of the active variant", () => {
    // Returning to the first variant checks that its copy is found again after another one was
    // shown.
    for (const variant of [variants[0], variants[2], variants[0]]) {
      switcher.setActiveChildId(variant.databaseId);
      const [task] = collectTasks(switcher);
      // The geometry id is that of the variant, while the id for selection is that of the
      // switcher, which hosts the copies.
      expect([task.geometryInstanceId, task.objectID]).toEqual(idsOf(variant, switcher));
      expect(task.geometry).not.toBe(variant.geometry);
    }
  });

  it("packs each variant alone, whichever were shown before", () => {
    vi.spyOn(console, "log").mockImplementation(() => {});
    const show = (index: number) => {
      switcher.setActiveChildId(variants[index].databaseId);
      // Spreading takes a snapshot, so later changes to the buffer can't alter a result that is
      // compared afterwards.
      return [...(collectTasks(switcher)[0].geometry as QeltBufferGeometry).uvs.get(UV_TYPE.TEXCOORD0)!];
    };
    // Before packing, the third and first variants are drawn with the plane projection and the
    // second never is, so the three enter the packing with different histories.
    const projected = show(2);
    show(0);
    switcher.setUV0Projection({
      type: "packed",
      align: "z",
      unwrappingAndPacking: { requestedUpdate: true },
    });
    const packed = show(0);
    expect(packed).not.toEqual(projected);
    expect([1, 2, 0].map(show)).toEqual([packed, packed, packed]); // the variants are equal squares
  });

  it("takes a variant that was chosen out of sight when it first shows", () => {
    const root = new EmptyObject();
    root.setChild(switcher);
    // This draws the first variant, so the later choice has to replace something that was already
    // shown.
    collectTasks(root);
    root.setVisible(false);
    switcher.setActiveChildId(variants[1].databaseId);
    root.setVisible(true);
    expect(getDrawn()).toEqual(idsOf(variants[1]));
  });

  it("doesn't take a variant without meshes again and again", () => {
    const empty = new EmptyObject();
    switcher.setChild(empty);
    switcher.setActiveChildId(empty.databaseId);
    // The first draw may still bake the variant, so counting begins after it.
    getDrawn();
    let bakes = 0;
    // Replaces the method on this one object to count its calls. An empty result must count as
    // finished, or each draw would start over.
    empty.createBakedGeometries = () => {
      bakes++;
      return [];
    };
    // The elements are evaluated from left to right, so the counter is read after the three draws.
    expect([getDrawn(), getDrawn(), getDrawn(), bakes]).toEqual([[], [], [], 0]);
  });
});
