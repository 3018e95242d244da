/*
 * Runs the selector against real renderers on both WebGL versions and checks what a pointer finds.
 * Each test puts a few objects into a small scene seen from above, asks for a hit at some position
 * and compares the result with the objects or elements placed there. The picker stands in for the
 * viewer: it draws the index textures when the selector asks for them and hands back the pixels,
 * either at once or from the last simulated frame. Positions in the tests can be read as scene
 * units, because one unit covers one pixel.
 */
import { describe, expect, it, vi } from "vitest";
import { type Box3, Matrix4, Quaternion, Vector3 } from "../../core/math";
import { sceneObjects } from "../../core/model/sceneObjects";
import { RendererSettings } from "../../library/settings/rendererSettings";
import { MaterialLine } from "../../materials/materialLine";
import { MaterialPBR } from "../../materials/materialPbr";
import { ClippingPlane } from "../../objects/clipping/clippingPlane";
import { Camera } from "../../scene/cameras/camera";
import { CameraType } from "../../scene/cameras/cameraSettings";
import { Selectable } from "../../scene/handles/selectable";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { ViewType } from "../../scene/meshes/viewType";
import { beginMeshTask } from "../../scene/meshTask";
import type { Plugin } from "../../scene/plugin/plugin";
import { Selection } from "../../scene/selection/selection";
import { SelectionMask } from "../../scene/selection/selectionMask";
import { TestObject } from "../../scene/testing/testObjects";
import { RenderViewport } from "../frame/renderViewport";
import type { RendererBase } from "../rendererBase";
import { createBothRenderers } from "../testing/bothRenderers";
import { box } from "../testing/testModels";
import type { Point } from "../testing/testRenderer";
import { flat, polygonSquare, square, withMorphTarget } from "../testing/unlitScenes";
import { Viewport } from "../viewport";
import type { HitQuery, PickableGizmo } from "./hitQuery";
import { Selector, type SelectorRenderOptions } from "./selector";
import { createEmptySelectorIndex } from "./selectorIndex";

/**
 * Width and height of the canvas in pixels. The scene shown reaches from -64 to 64 on both axes.
 */
const SIZE = 128;

function createObject(geometry: BufferObject["geometry"], position: Point = [0, 0, 0]): BufferObject {
  const object = new BufferObject(geometry);
  object.setActiveMaterial(null, flat([1, 1, 1]));
  object.changePosition(new Vector3(...position));
  return object;
}

/**
 * Starts with everything off, so a query finds just the kinds that are named.
 */
function only(...kinds: (keyof SelectionMask)[]): SelectionMask {
  const mask = new SelectionMask(false, false, false, false, false);
  return Object.assign(mask, ...kinds.map((kind) => ({ [kind]: true })));
}

/** The viewer's part of picking. Pixels are units, seen from above, and queries count from the middle. */
function createPicker(renderer: RendererBase, objects: Plugin[]) {
  const camera = new Camera();
  camera.setCameraType(CameraType.ORTHOGRAPHIC);
  // Half the height of the view. 128 units on 128 pixels make a unit as large as a pixel, on which
  // the distances in the tests depend.
  camera.setOrthographicSize(SIZE / 2);
  camera.setAspect(1);
  camera.setView(new Vector3(0, 0, 500), new Vector3(), new Vector3(0, 1, 0));
  const viewport = new Viewport({ x: SIZE, y: SIZE }, camera);
  // Takes its size and matrices from the same viewport and camera as the queries, so that what is
  // drawn and what the selector projects fall on the same pixels.
  const renderViewport = Object.assign(new RenderViewport(), {
    canvasSize: viewport.canvasSize,
    viewMatrix: camera.getViewMatrix(),
    projMatrix: camera.getProjectionMatrix(),
  });
  const draw = (options: SelectorRenderOptions) =>
    renderer.renderSelectorTexture(
      {
        scene: options.selectorRenderScene!.glScene,
        viewport: renderViewport,
        settings: new RendererSettings(),
      },
      { useEdges: options.selectorUseEdges, useSubobjectIndex: options.selectorUseSubobjectIndex },
    );
  // The region that the next simulated frame reads. The selector replaces it with each request.
  let requested: [number, number, number] = [0, 0, 4];
  let cached = createEmptySelectorIndex(20);
  const requestRender = vi.fn();
  const selector = new Selector({
    requestRender,
    // Draws and reads in one go, so a synchronous query sees the scene as it is now.
    getSelectorIndexSynchronous(x, y, size, options) {
      draw(options);
      return renderer.getSelectorIndex(x, y, size);
    },
    // Answers with the previous read-out and only notes the new region. The pixels for it arrive
    // with the next runFrame, so such a query lags by a frame.
    requestSelectionUpdate(...request) {
      requested = request;
      return cached;
    },
  });
  // Builds the set anew for each query, so a test that changes its array affects the following
  // ones. The extra fields come last and can override the defaults, such as synchronous.
  const createQuery = (x: number, y: number, more: Partial<HitQuery> = {}): HitQuery => ({
    x: x + SIZE / 2,
    y: y + SIZE / 2,
    viewport,
    objects: new Set(objects),
    getObjectById: (id) => objects.find((object) => object.databaseId === id),
    synchronous: true,
    ...more,
  });
  return {
    selector,
    requestRender,
    createQuery,
    hit: (...query: Parameters<typeof createQuery>) => selector.hit(createQuery(...query)),
    // Order matters: the selector first fills in its scene and flags, then these are drawn, and
    // only then are the pixels of the last request read.
    runFrame() {
      const options = { additionalTransform: null } as SelectorRenderOptions;
      selector.fillRenderOptions(options);
      draw(options);
      cached = renderer.getSelectorIndex(...requested);
    },
  };
}

// The renderers are created once and shared by all the tests below, while each picker has a
// selector of its own.
describe.each(await createBothRenderers())("WebGL $version", ({ version, renderer }) => {
  // The large square ends at x = 20, so x = 28 is 8 pixels off and still finds it, while x = 31 is
  // 11 off and doesn't. At x = 10 the small square is 5 pixels away, but the large one lies right
  // under the pointer and wins. The query at -64 is the corner pixel of the canvas, where part of
  // the area around the pointer lies outside.
  it("finds the nearest object from the first query on, within ten pixels", () => {
    const [below, above, edge] = [
      createObject(square(20)),
      createObject(square(5), [0, 0, 1]),
      createObject(square(4), [-62, -62, 0]),
    ];
    const { hit, selector, createQuery } = createPicker(renderer, [above, below, edge]);
    const found = [
      [0, 0],
      [10, 0],
      [28, 0],
      [31, 0],
      [-64, -64],
      [-200, 0],
    ].map(([x, y]) => hit(x, y).getFirstAddedObject());
    expect(found).toEqual([above, below, below, null, edge, null]);
    // Unlike hit, this also returns the square that is covered by the other.
    expect(selector.hitBetween(createQuery(0, 0)).getObjects()).toEqual(new Set([above, below]));
  });

  describe("with a clipping plane", () => {
    // A plane removes what lies on the side its local z axis points to. A quarter turn about y
    // points that axis along x, so the half with x above 0 goes.
    const CUTS_RIGHT = new Quaternion().setFromAxisAngle(new Vector3(0, 1, 0), Math.PI / 2);
    const CUTS_ABOVE = new Quaternion();
    // A half turn about x, after which a square shows its back to the camera.
    const FLIPPED = new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), Math.PI);

    // Replaces the flat material with a PBR one and sets a name, which the tests compare.
    function createSolid(name: string, ...[geometry, position]: Parameters<typeof createObject>) {
      const object = createObject(geometry, position);
      object.name = name;
      object.setActiveMaterial(null, new MaterialPBR());
      return object;
    }

    // The plane goes through the origin until a test moves it. With null as its target it isn't
    // tied to a single object.
    function cut(target: Plugin | null, direction: Quaternion): ClippingPlane {
      const plane = new ClippingPlane();
      plane.setActiveMaterial(null, new MaterialPBR());
      plane.settings.targetSelection = target;
      plane.changeQuaternion(direction);
      return plane;
    }

    // At x = 12 the front square is cut away. At (-12, 40) the flipped square is still there, but
    // its back faces the camera. Both leave the large square at z = 0, which neither plane has for
    // a target.
    it("finds what lies behind the parts that are cut away, and behind the backs that aren't drawn", () => {
      const [front, flipped, back] = [
        createSolid("front", square(20), [0, 0, 5]),
        createSolid("flipped", square(20), [0, 40, 5]),
        createSolid("back", square(60)),
      ];
      flipped.changeQuaternion(FLIPPED);
      const planes = [front, flipped].map((target) => cut(target, CUTS_RIGHT));
      const { hit } = createPicker(renderer, [front, flipped, back, ...planes]);
      const find = (x: number, y: number) => hit(x, y).getFirstAddedObject()?.name;
      expect([find(-12, 0), find(12, 0), find(-12, 40)]).toEqual(["front", "back", "back"]);
    });

    // The inner box lies wholly below the plane at z = 0, so it shows only if the solid gets no
    // cap. The post stands above the plane with the flat material of createObject, and is found in
    // front of the cap.
    it("finds a solid at its cap, which hides what is in it", () => {
      const [solid, inner, post] = [
        createSolid("solid", box(60)),
        createSolid("inner", box(10), [0, 0, -15]),
        createObject(square(5), [20, 0, 1]),
      ];
      post.name = "post";
      const plane = cut(null, CUTS_ABOVE);
      const { hit } = createPicker(renderer, [inner, solid, post, plane]);
      const find = (x: number, y: number) => hit(x, y).getFirstAddedObject()?.name;
      // WebGL 1 draws no caps.
      expect([find(0, 0), find(0, 20), find(20, 0)]).toEqual(
        version === 2 ? ["solid", "solid", "post"] : ["inner", undefined, "post"],
      );
      // The cap hides the inner box but belongs to no face, so a face query finds nothing there.
      // Without a cap it gets through to a face of the inner box.
      expect(hit(0, 0, { mask: only("face") }).isEmpty()).toBe(version === 2);
      // A plane with an opacity of 0 shows no cap, so WebGL 2 now gives what WebGL 1 gave above.
      (plane.getActiveMaterial() as MaterialPBR).opacityExp.cachedValue = 0;
      expect([find(0, 0), find(0, 20)]).toEqual(["inner", undefined]);
    });

    // Counts the clear calls of one query with a single solid and of one with five. Equal counts
    // mean that the cost of clearing goes with the planes and not with the solids they cut.
    it("clears no more for many cut solids than for one", () => {
      const clear = vi.spyOn(renderer.webGL.gl, "clear");
      const solids = [-40, -20, 0, 20, 40].map((x) => createSolid(`${x}`, box(10), [x, 0, 0]));
      const counts = [solids.slice(0, 1), solids].map((objects) => {
        clear.mockClear();
        const { hit } = createPicker(renderer, [...objects, cut(null, CUTS_ABOVE)]);
        expect(hit(-40, 0).getFirstAddedObject()).toBe(version === 2 ? solids[0] : null);
        return clear.mock.calls.length;
      });
      // Comes before the comparison, so that a failure there doesn't leave the spy on the shared
      // renderer.
      clear.mockRestore();
      expect(counts[1]).toBe(counts[0]);
    });

    it("finds the nearest of two caps", () => {
      const [outer, inner] = [createSolid("outer", box(60)), createSolid("inner", box(20))];
      const planes = [outer, inner].map((solid) => cut(solid, CUTS_ABOVE));
      // Puts the outer cap at z = 20, nearer to the camera than the inner one at z = 0.
      planes[0].changePosition(new Vector3(0, 0, 20));
      const { hit } = createPicker(renderer, [outer, inner, ...planes]);
      expect(hit(0, 0).getFirstAddedObject()?.name).toBe(version === 2 ? "outer" : undefined);
    });

    // Both squares lie below the plane, so neither is cut. The wall turns its back to the camera,
    // as an opened solid would, but the front of the floor behind it means that nothing is open
    // there.
    it("looks past a wall that shows no cap, as there is a floor behind it", () => {
      const wall = createSolid("wall", square(20), [0, 0, -5]);
      const floor = createSolid("floor", square(40), [0, 0, -9]);
      wall.changeQuaternion(FLIPPED);
      const { hit } = createPicker(renderer, [wall, floor, cut(null, CUTS_ABOVE)]);
      expect(hit(0, 0).getFirstAddedObject()?.name).toBe("floor");
    });

    // Both squares lose their right half to the plane. The shaded one draws its edges, and drawn
    // edges aren't cut, so its edge at x = 20 is still found while that of the other is gone.
    it("finds no edges that are cut away, unless they are drawn", () => {
      const hidden = createSolid("hidden", polygonSquare(20));
      const drawn = createSolid("drawn", polygonSquare(20), [0, 40, 0]);
      drawn.setViewType(ViewType.SHADED);
      const { hit } = createPicker(renderer, [hidden, drawn, cut(null, CUTS_RIGHT)]);
      const find = (x: number, y: number) => hit(x, y, { mask: only("edge") }).getEdges().size;
      expect([find(-20, 0), find(20, 0), find(20, 40)]).toEqual([1, 0, 1]);
    });
  });

  // Squares 2 units wide stand 4 apart in rows of 20. Object 255 is in column 15 of row 12, at
  // (20, 8), and 256 is its neighbour at (24, 8), where the index first needs a second byte.
  it("distinguishes more objects than one byte can", () => {
    const objects = Array.from({ length: 300 }, (_, i) =>
      createObject(square(1), [(i % 20) * 4 - 40, Math.floor(i / 20) * 4 - 40, 0]),
    );
    const { hit } = createPicker(renderer, objects);
    for (const i of [0, 254, 255, 256, 299])
      expect(hit((i % 20) * 4 - 40, Math.floor(i / 20) * 4 - 40).getFirstAddedObject()).toBe(objects[i]);
  });

  // Mirroring reverses the winding, and with a single-sided material a wrong winding would cull
  // the square. The morph target moves the other square to x = 40, but only WebGL 2 applies it, so
  // WebGL 1 finds it at 0.
  it("picks mirrored and morphed meshes where they show, and locked ones only on request", () => {
    const [mirrored, morphed] = [
      createObject(square(5), [0, 40, 0]),
      createObject(withMorphTarget(square(5), 40)),
    ];
    mirrored.changeScale(new Vector3(-1, 1, 1));
    mirrored.setLocked(true);
    mirrored.getActiveMaterial()!.doubleSided = false;
    morphed.morphWeights = [1];
    const { hit } = createPicker(renderer, [mirrored, morphed]);
    expect(hit(0, 40).isEmpty()).toBe(true);
    expect(hit(0, 40, { ignoreLocks: true }).getFirstAddedObject()).toBe(mirrored);
    expect(hit(version === 2 ? 40 : 0, 0).getFirstAddedObject()).toBe(morphed);
  });

  // The first hover finds nothing, as no frame has been read yet. Two hovers with a frame between
  // them have asked for one render.
  it("resolves a hover from the last read-out, with the objects that were drawn then", () => {
    const objects = [createObject(square(5)), createObject(square(5), [40, 0, 0])];
    const [first] = objects;
    const { hit, runFrame, selector, requestRender } = createPicker(renderer, objects);
    const hover = () => hit(0, 0, { synchronous: false }).getFirstAddedObject();
    expect(hover()).toBe(null);
    runFrame();
    expect(hover()).toBe(first);
    expect(requestRender.mock.calls).toEqual([[0]]);
    // In a scene collected after this, the first index stands for the other square. The read-out
    // keeps its own copy of the targets, so the old pixels still lead to the right object.
    objects.reverse();
    hover();
    selector.getScene();
    expect(hover()).toBe(first);
  });

  it("prefers a gizmo's handle, even a hidden one, and doesn't take an object's handle for it", () => {
    const [handle, ownHandle] = [new Selectable(), new Selectable()];
    // Places a square at z = -50, below the large one at z = 0. Owner and gizmo share the
    // sub-index 103, so the number alone can't tell their handles apart.
    const addSquare = (scene: Parameters<Plugin["collectRenderTasks"]>[0], x: number, fields: object) =>
      scene.addMeshTask({
        ...beginMeshTask(new Matrix4().makeTranslation(x, 0, -50), square(2)),
        facesMaterial: flat([1, 0, 0]),
        selectionSubindex: 103,
        ...fields,
      });
    const gizmo: PickableGizmo = {
      // The handle reaches from x = 6 to 10, so a pointer at 0 finds it only by searching around.
      // An excluded handle adds no task and isn't drawn.
      collectRenderTasks: (scene, _, excluded) =>
        !excluded?.isInSelection(handle) && addSquare(scene, 8, { isGizmo: true, selectPriority: 10 }),
      getSelectableByIndex: (index) => (index === 103 ? handle : null),
    };
    const owner = new TestObject();
    owner.collectRenderTasks = (scene) => addSquare(scene, -50, { objectID: owner.databaseId });
    owner.getSelectableByIndex = () => ownHandle;
    const { hit } = createPicker(renderer, [createObject(square(20)), owner]);
    expect([...hit(0, 0, { gizmo }).getSubObjects()]).toEqual([handle]);
    expect(hit(0, 0, { gizmo, mask: only("face") }).getFirstAddedSubObject()).toBe(handle);
    const excluded = new Selection();
    excluded.addSubObject(handle);
    // The pointer is on the diagonal of the square, and faces of triangle arrays don't end the
    // search, so both triangles are collected.
    expect(hit(0, 0, { gizmo, excluded, mask: only("face") }).getFaces().size).toBe(2);
    expect(hit(-50, 0, { gizmo }).getFirstAddedObject()).toBe(owner);
    const part = hit(-50, 0, { gizmo, mask: only("subobject") });
    expect([part.object === owner, part.getFirstAddedSubObject() === ownHandle]).toEqual([true, true]);
  });

  it("finds the vertices, edges and faces of a polygon mesh, but not excluded ones", () => {
    const mesh = polygonSquare(30);
    const object = createObject(mesh, [10, 0, 0]);
    object.setViewType(ViewType.SHADED);
    const { hit } = createPicker(renderer, [object]);
    const mask = only("vertex", "edge", "face");
    // The corner is at (40, 30) in the scene, 3 pixels off on each axis. The result is (30, 30),
    // as the object stands at x = 10, and it must be the mesh's own vertex and no copy.
    const vertex = hit(37, 27, { mask }).getFirstAddedVertex();
    expect([vertex?.toArray(), mesh.verticesSet.has(vertex!)]).toEqual([[30, 30, 0], true]);
    // The right edge at x = 40 is 4 pixels away, but its ends are 30 pixels off, too far to snap
    // to a vertex.
    expect(hit(36, 0, { mask }).getFirstAddedEdge()?.getCenter().toArray()).toEqual([30, 0, 0]);
    const onFace = hit(36, 0, { mask: only("face") });
    expect([onFace.object === object, mesh.facesSet.has(onFace.getFirstAddedFace()!)]).toEqual([true, true]);
    expect(hit(10, 0, { mask, excluded: onFace, synchronous: false }).isEmpty()).toBe(true);
  });

  it("makes the elements of a triangle array in its object's space", () => {
    const object = new TestObject();
    const task = {
      facesMaterial: flat([1, 1, 1]),
      edgesMaterial: new MaterialLine(),
      objectID: object.databaseId,
    };
    // The offset is in the task's matrix and not in the object's, so it has to show up in the
    // elements: corners at -30 and 30 become -20 and 40.
    object.collectRenderTasks = (scene) =>
      scene.addMeshTask({ ...beginMeshTask(new Matrix4().makeTranslation(10, 0, 0), square(30)), ...task });
    const { hit } = createPicker(renderer, [object]);
    expect(
      hit(30, -15, { mask: only("face") })
        .getFirstAddedFace()
        ?.vertices.map(({ x, y }) => [x, y]),
    ).toEqual([
      [-20, -30],
      [40, -30],
      [40, 30],
    ]);
    expect(
      hit(-17, 27, { mask: only("vertex") })
        .getFirstAddedVertex()
        ?.toArray(),
    ).toEqual([-20, 30, 0]);
    // The pointer is 3 pixels outside the square. The ends of the edge are 30 pixels away, so the
    // edge itself is returned although vertices are allowed too.
    expect(
      hit(43, 0, { mask: only("vertex", "edge") })
        .getFirstAddedEdge()
        ?.getCenter()
        .toArray(),
    ).toEqual([40, 0, 0]);
  });

  it("finds splat clouds and their points in front of the camera", () => {
    // Four points as x, y, z. The last, at z = 900, is behind the camera at z = 500, so the query
    // at the middle must not find it.
    const positions = new Float32Array([-30, -30, 0, 30, 30, 0, 33, 30, 0, 0, 0, 900]);
    const cloud = Object.assign(new TestObject(), {
      type: sceneObjects.GAUSSIAN_SPLAT,
      getSplatData: () => ({ numSplats: 4, positions }),
      getBBox: (box: Box3) => box.setFromArray(positions),
    });
    const { hit } = createPicker(renderer, [cloud]);
    // The first query is about 7 pixels from the point at (30, 30). The last is 3 pixels from the
    // one at (33, 30), but outside the bounding box, which ends at x = 33.
    expect([hit(25, 25), hit(0, 0), hit(36, 30)].map((found) => found.getObjects().size)).toEqual([1, 0, 0]);
    // Point 2 is about 2.2 pixels away and point 1 about 2.8, so the nearer one is returned.
    expect([...hit(32, 28, { mask: only("splatPoint"), activeObject: cloud }).getSplatPoints()]).toEqual([2]);
  });
});
