/*
 * Turns mesh tasks, lights, sprites, selections and clipping planes into flat arrays that a
 * renderer can walk pass by pass. Most add methods take a record from a pool, fill it from their
 * input and push it to the list that its material or kind selects; some records go to a second
 * list as well. PBR items are also remembered together, because cutting waits until `process`, so
 * planes and meshes can be added in any order. Arrays and pools made by the two private factories
 * register themselves, which lets `reset` recycle them in one go. Records taken from a frame
 * should therefore not be kept past the next `reset`.
 */
import type { Matrix4, Vector3 } from "../../core/math";
import { AlphaMode } from "../../materials/materialEnums";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import { MaterialGrid } from "../../materials/materialGrid";
import type { MaterialLine } from "../../materials/materialLine";
import { MaterialMatcap } from "../../materials/materialMatcap";
import { MaterialPBR } from "../../materials/materialPbr";
import { type Light, LightType } from "../../scene/lights/light";
import type { MeshTask } from "../../scene/meshTask";
import type {
  GaussianSplatTask,
  SelectionTask,
  ShadowLevels,
  SpriteLine,
  SpritePoint,
} from "../../scene/renderTasks";
import {
  CapGeometries,
  cutTargets,
  type NonMaterialClippingPlane,
  RenderClippingPlane,
} from "./clippingPlanes";
import { RenderDirectionalLight, RenderShadowsDirectionalLight } from "./lights/renderDirectionalLight";
import type { RenderLight } from "./lights/renderLight";
import { RenderRectangleLight, RenderShadowsRectangleLight } from "./lights/renderRectangleLight";
import { RenderShadowsSphereLight, RenderSphereLight } from "./lights/renderSphereLight";
import { RenderShadowsSpotLight, RenderSpotLight } from "./lights/renderSpotLight";
import { emptyList, Pool } from "./pool";
import {
  type BaseRenderTrianglesItem,
  RenderBakedShadowCatcherItem,
  RenderBBoxItem,
  RenderItemSelection,
  RenderLinesItem,
  type RenderMeshItem,
  RenderTrianglesItemFlatColor,
  RenderTrianglesItemGrid,
  RenderTrianglesItemMatcap,
  RenderTrianglesItemPBR,
  type RenderUV1Data,
  RenderVerticesItem,
  RenderVisibilityTest,
} from "./renderItems";
import type { ItemScene } from "./renderScene";

type Task = Readonly<MeshTask>;

export interface RenderUV1Library {
  /**
   * Null and undefined are treated alike by `process`: both leave the item with null.
   */
  getUV1Data(geometryInstanceId: string, tryBaseId: boolean): RenderUV1Data | null | undefined;
}

/**
 * Spread after the task's own properties, so these four values win over whatever the task asks
 * for.
 */
const SHADOW_ONLY = { highlight: null, ssr: false, castShadow: false, jointMatrices: null };

/** Whether a material lets through what lies behind it, whatever its alpha mode. */
export function isSeeThrough(material: MaterialPBR): boolean {
  // An opacity texture counts even at opacity 1, since the texture may lower it in places. Opacity
  // 1 with no texture but a refract of 0.2 counts too.
  const hasGaps = material.opacity !== 1 || material.opacityConfig.texture !== null || material.refract !== 0;
  return hasGaps && !material.shadowCatcher;
}

/**
 * ADDITIVE is transparent even at opacity 1, and BLEND only if something shows through. In the
 * remaining modes a material with opacity 0.5 still counts as opaque. A shadow catcher in BLEND
 * mode counts as opaque as well, because `isSeeThrough` excludes it.
 */
function isTransparent(material: MaterialPBR): boolean {
  const { alphaMode } = material;
  return alphaMode === AlphaMode.BLEND ? isSeeThrough(material) : alphaMode === AlphaMode.ADDITIVE;
}

/**
 * The drawing work of one frame: pooled items, filed into lists by the pass that draws them. It touches no GPU. A frame
 * goes `reset`, add, `process`; the renderer then sorts the lists and attaches its data to the items.
 */
export class GlRenderScene implements ItemScene {
  // What `reset` empties.
  private readonly lists: unknown[][] = [];
  /**
   * This and `lists` have to stay above the other fields. Initializers run in the order of
   * declaration, and the calls of `list` and `pool` below push into these two arrays.
   */
  private readonly pools: Pool<unknown>[] = [];

  /**
   * The array is shared by reference with `lists` and `pbrLists`, so it may be filled and emptied
   * but not replaced by another.
   */
  readonly opaqueTrianglePBR = this.list<RenderTrianglesItemPBR>();
  readonly opaqueTrianglePBRSSS = this.list<RenderTrianglesItemPBR>();
  readonly transparentTrianglePBR = this.list<RenderTrianglesItemPBR>();
  readonly transparentTrianglePBRSSS = this.list<RenderTrianglesItemPBR>();
  /** Each of these is in one of the four lists above too. */
  readonly refractionTrianglePBR = this.list<RenderTrianglesItemPBR>();
  /**
   * These items stay out of `pbrItems`, which is what keeps them from the clipping planes.
   */
  readonly opaqueTriangleBakedShadowCatchers = this.list<RenderBakedShadowCatcherItem>();

  // By the material of their caps.
  readonly opaqueClippingPlanesPBR = this.list<RenderClippingPlane>();
  readonly opaqueClippingPlanesPBRSSS = this.list<RenderClippingPlane>();
  readonly transparentClippingPlanesPBR = this.list<RenderClippingPlane>();
  readonly transparentClippingPlanesPBRSSS = this.list<RenderClippingPlane>();
  /**
   * Planes in here are in one of the four lists above too. `clippingPlaneLists` leaves this list
   * out, so that flattening it meets each plane once.
   */
  readonly refractionClippingPlanesPBR = this.list<RenderClippingPlane>();

  readonly opaqueTriangleMatcap = this.list<RenderTrianglesItemMatcap>();
  readonly transparentTriangleMatcap = this.list<RenderTrianglesItemMatcap>();
  readonly opaqueTriangleFlatColor = this.list<RenderTrianglesItemFlatColor>();
  readonly transparentTriangleFlatColor = this.list<RenderTrianglesItemFlatColor>();
  /**
   * Grids have no opaque counterpart; they are filed here whatever their opacity.
   */
  readonly transparentTriangleGrid = this.list<RenderTrianglesItemGrid>();

  readonly opaqueLines = this.list<RenderLinesItem>();
  readonly opaqueDashedLines = this.list<RenderLinesItem>();
  readonly transparentLines = this.list<RenderLinesItem>();
  readonly transparentDashedLines = this.list<RenderLinesItem>();
  readonly opaqueBBoxes = this.list<RenderBBoxItem>();
  readonly opaqueDashedBBoxes = this.list<RenderBBoxItem>();
  readonly transparentBBoxes = this.list<RenderBBoxItem>();
  readonly transparentDashedBBoxes = this.list<RenderBBoxItem>();
  readonly opaqueVertices = this.list<RenderVerticesItem>();

  // Also in the lists of their kinds. The viewer rescales their world matrices before they are drawn.
  readonly constantScreenSizeTriangleItems = this.list<BaseRenderTrianglesItem>();
  readonly constantScreenSizeLineItems = this.list<RenderLinesItem>();
  readonly constantScreenSizeBBoxItems = this.list<RenderBBoxItem>();

  readonly selectionsFaces = this.list<RenderItemSelection>();
  readonly selectionsEdges = this.list<RenderItemSelection>();
  readonly selectionsVertices = this.list<RenderItemSelection>();

  readonly rectangleLights = this.list<RenderRectangleLight>();
  readonly sphereLights = this.list<RenderSphereLight>();
  readonly spotLights = this.list<RenderSpotLight>();
  readonly directionalLights = this.list<RenderDirectionalLight>();
  readonly shadowsRectangleLights = this.list<RenderShadowsRectangleLight>();
  readonly shadowsSphereLights = this.list<RenderShadowsSphereLight>();
  readonly shadowsSpotLights = this.list<RenderShadowsSpotLight>();
  readonly shadowsDirectionalLights = this.list<RenderShadowsDirectionalLight>();

  readonly spritePoints = this.list<SpritePoint>();
  readonly roundSpritePoints = this.list<SpritePoint>();
  readonly spriteLines = this.list<SpriteLine>();
  readonly visibilityTests = this.list<RenderVisibilityTest>();
  readonly gaussianSplats = this.list<GaussianSplatTask>();
  /** Each once, in the order of first use. */
  readonly subsurfaceMaterials = this.list<MaterialPBR>();
  /**
   * Set by a PBR mesh that catches shadows in BLEND mode, or by any baked shadow catcher.
   */
  shadowCatcher = false;
  bakePreview = false;
  /** The highest `decalLayer` of its meshes. */
  topDecalLayer = 0;
  /**
   * Not emptied between frames, only aged, so planes whose scale stays the same reuse their quad.
   * A quad is dropped by the 50th `reset` after its last use.
   */
  readonly capGeometries = new CapGeometries();

  /** All that clipping planes can cut, in the order of adding. */
  private readonly pbrItems = this.list<RenderTrianglesItemPBR>();
  /**
   * Held back until `process`, because how many caps such a plane needs depends on the materials
   * of the items it turns out to cut.
   */
  private readonly nonMaterialClippingPlanes = this.list<NonMaterialClippingPlane>();

  // Each in the order opaque, opaque with subsurface scattering, transparent, transparent with it.
  readonly pbrLists = [
    this.opaqueTrianglePBR,
    this.opaqueTrianglePBRSSS,
    this.transparentTrianglePBR,
    this.transparentTrianglePBRSSS,
  ] as const;
  /**
   * `classify` returns an index into this array and into `pbrLists`, so both must keep the same
   * order.
   */
  readonly clippingPlaneLists = [
    this.opaqueClippingPlanesPBR,
    this.opaqueClippingPlanesPBRSSS,
    this.transparentClippingPlanesPBR,
    this.transparentClippingPlanesPBRSSS,
  ] as const;
  // Each in the order opaque, opaque and dashed, transparent, transparent and dashed.
  readonly lineLists = [
    this.opaqueLines,
    this.opaqueDashedLines,
    this.transparentLines,
    this.transparentDashedLines,
  ] as const;
  readonly bboxLists = [
    this.opaqueBBoxes,
    this.opaqueDashedBBoxes,
    this.transparentBBoxes,
    this.transparentDashedBBoxes,
  ] as const;

  private readonly trianglePBRPool = this.pool(RenderTrianglesItemPBR);
  private readonly bakedShadowCatcherPool = this.pool(RenderBakedShadowCatcherItem);
  private readonly triangleMatcapPool = this.pool(RenderTrianglesItemMatcap);
  private readonly triangleFlatColorPool = this.pool(RenderTrianglesItemFlatColor);
  private readonly triangleGridPool = this.pool(RenderTrianglesItemGrid);
  private readonly linePool = this.pool(RenderLinesItem);
  private readonly vertexPool = this.pool(RenderVerticesItem);
  private readonly bboxPool = this.pool(RenderBBoxItem);
  private readonly selectionPool = this.pool(RenderItemSelection);
  private readonly visibilityTestPool = this.pool(RenderVisibilityTest);
  /**
   * The type argument fixes what the pooled planes cut; at run time this is the plain class.
   */
  private readonly clippingPlanePool = this.pool(RenderClippingPlane<RenderTrianglesItemPBR>);

  /** Where each kind of light goes, without and with a shadow. The other kinds light nothing. */
  private readonly lightLists: Partial<Record<LightType, LightList[]>> = {
    [LightType.RECTANGLE]: [
      { pool: this.pool(RenderRectangleLight), list: this.rectangleLights },
      { pool: this.pool(RenderShadowsRectangleLight), list: this.shadowsRectangleLights },
    ],
    [LightType.SPHERE]: [
      { pool: this.pool(RenderSphereLight), list: this.sphereLights },
      { pool: this.pool(RenderShadowsSphereLight), list: this.shadowsSphereLights },
    ],
    [LightType.SPOT]: [
      { pool: this.pool(RenderSpotLight), list: this.spotLights },
      { pool: this.pool(RenderShadowsSpotLight), list: this.shadowsSpotLights },
    ],
    [LightType.DIRECTIONAL]: [
      { pool: this.pool(RenderDirectionalLight), list: this.directionalLights },
      { pool: this.pool(RenderShadowsDirectionalLight), list: this.shadowsDirectionalLights },
    ],
  };

  /**
   * Pools and lists are recycled together: a list that kept its entries would show records that
   * are being refilled for the next frame.
   */
  reset(): void {
    for (const pool of this.pools) pool.reset();
    for (const list of this.lists) emptyList(list);
    // Plain values are not covered by the registries, so a new per-frame flag or number has to be
    // restored here by hand.
    this.shadowCatcher = this.bakePreview = false;
    this.topDecalLayer = 0;
    this.capGeometries.age();
  }

  // Meshes

  addTriangleItem(task: Task): void {
    // A task without a face material matches none of the classes below and ends in the throw.
    const material = task.facesMaterial;
    if (material instanceof MaterialPBR) {
      this.addPBRItem(task, material);
    } else if (material instanceof MaterialMatcap) {
      // Only an opacity of exactly 1 is opaque; 0.99 already goes to the transparent list.
      const list = material.opacity === 1 ? this.opaqueTriangleMatcap : this.transparentTriangleMatcap;
      this.file(list, this.triangleMatcapPool.get().init(task, material), task);
    } else if (material instanceof MaterialFlatColor) {
      // A fading material is drawn as transparent even while its opacity is 1.
      const isOpaque = material.opacity === 1 && !material.fading;
      const list = isOpaque ? this.opaqueTriangleFlatColor : this.transparentTriangleFlatColor;
      this.file(list, this.triangleFlatColorPool.get().init(task, material), task);
    } else if (material instanceof MaterialGrid) {
      this.file(this.transparentTriangleGrid, this.triangleGridPool.get().init(task, material), task);
    } else {
      throw new Error("Unknown material type");
    }
  }

  private addPBRItem(task: Task, material: MaterialPBR): void {
    const item = this.trianglePBRPool.get().init(task, material);
    // Every PBR item is recorded here, whichever pass it lands in, as `process` needs them all for
    // cutting and for the second UV set.
    this.pbrItems.push(item);
    // `classify` also writes the subsurface index of the item, so this call does more than pick a
    // list.
    this.file(this.pbrLists[this.classify(item)], item, task);
    if (material.refract !== 0) this.refractionTrianglePBR.push(item);
    this.shadowCatcher ||= material.shadowCatcher && material.alphaMode === AlphaMode.BLEND;
    this.bakePreview ||= task.bakePreview;
    // Starts from 0 in each frame, so negative layers never lower it.
    this.topDecalLayer = Math.max(this.topDecalLayer, item.decalLayer);
  }

  /** Gives the item its subsurface index, and returns the place of its list among the four. */
  private classify(item: RenderTrianglesItemPBR): number {
    const { material } = item;
    // For other materials the index is not written, and the sum below uses the one the item
    // arrived with. It has to be 0 for them to land in a list without subsurface scattering.
    if (material.subsurface > 0) {
      const materials = this.subsurfaceMaterials;
      // Indices start at 1, and 0 stands for no subsurface scattering. With two materials listed,
      // the second gives 1 + 1 = 2. A new one gives -1 + 1 = 0, which is falsy, so it is pushed,
      // and `push` returns the new length, 3, as its index.
      item.subsurfaceIndex = materials.indexOf(material) + 1 || materials.push(material);
    }
    // A transparent material with subsurface index 3 gives 2 + 1 = 3, the last list; an opaque one
    // without gives 0, the first.
    return (isTransparent(material) ? 2 : 0) + (item.subsurfaceIndex > 0 ? 1 : 0);
  }

  private file<Item extends BaseRenderTrianglesItem>(list: Item[], item: Item, task: Task): void {
    list.push(item);
    // The same object is in both lists, so rescaling it through this one also changes what its
    // pass draws.
    if (task.constantScreenSize) this.constantScreenSizeTriangleItems.push(item);
  }

  /** Clipping planes never cut the item. */
  addBakedShadowCatcherItem(task: Task, material: MaterialPBR, levels: ShadowLevels): void {
    // The spread makes a new task object, so the caller's task keeps its highlight, joints and
    // flags.
    const item = this.bakedShadowCatcherPool.get().init({ ...task, ...SHADOW_ONLY }, material);
    item.blackPoint = levels.blackPoint;
    item.whitePoint = levels.whitePoint;
    this.file(this.opaqueTriangleBakedShadowCatchers, item, task);
    // Unconditional here, whereas `addPBRItem` looks at the material and its alpha mode first.
    this.shadowCatcher = true;
    this.bakePreview ||= task.bakePreview;
  }

  addLineItem(task: Task): void {
    const item = place(this.linePool.get(), task);
    // The cast checks nothing. Callers must only add tasks that have an edge material, since
    // `classifyLines` reads it right away.
    item.material = task.edgesMaterial as MaterialLine;
    item.displayEdgeTopologyInfo = task.displayEdgeTopologyInfo;
    this.lineLists[classifyLines(item.material)].push(item);
    if (task.constantScreenSize) this.constantScreenSizeLineItems.push(item);
  }

  addBBoxItem(task: Task): void {
    const item = place(this.bboxPool.get(), task);
    // As with lines, the task must have a box material by now.
    item.material = task.bboxMaterial as MaterialLine;
    this.bboxLists[classifyLines(item.material)].push(item);
    if (task.constantScreenSize) this.constantScreenSizeBBoxItems.push(item);
  }

  addVertexItem(task: Task): void {
    // Vertices have a single list, so no material is consulted here.
    this.opaqueVertices.push(place(this.vertexPool.get(), task));
  }

  // Everything else

  addSelectionItem(task: SelectionTask): void {
    const { selection } = task;
    // Mesh vertices and splat points share one item: 2 vertices and 3 splat points make a count of
    // 5 and a single entry.
    const pointCount = selection.getVertices().size + selection.getSplatPoints().size;
    // One task can yield up to three items, each with its own pooled record, though all refer to
    // the same selection. An empty selection adds nothing.
    if (selection.getFaces().size > 0) this.selectionsFaces.push(this.createSelectionItem(task));
    if (selection.getEdges().size > 0) this.selectionsEdges.push(this.createSelectionItem(task));
    if (pointCount > 0) this.selectionsVertices.push(this.createSelectionItem(task));
  }

  private createSelectionItem(task: SelectionTask): RenderItemSelection {
    const item = this.selectionPool.get();
    // A pooled record may still hold the matrix of an earlier use, so the case without a parent
    // has to write the identity.
    if (task.parentTransform) item.worldMatrix.copy(task.parentTransform);
    else item.worldMatrix.identity();
    item.selection = task.selection;
    item.color = task.color;
    item.sourceGeometryRevision = task.parentGeometry?.getRevision() ?? 0;
    return item;
  }

  addLight(light: Light, forceDisableShadows: boolean): void {
    const castsShadow = light.settings.shadow.casting && !forceDisableShadows;
    // Index 1 is the variant with a shadow. A kind of light without an entry gives undefined and
    // returns before a record is taken from any pool.
    const destination = this.lightLists[light.getLightType()]?.[castsShadow ? 1 : 0];
    if (destination === undefined) return;
    const record = destination.pool.get();
    record.update(light);
    destination.list.push(record);
  }

  addSpritePoint(sprite: SpritePoint): void {
    // Sprites are not pooled: the list holds the caller's own object, so changes made to it before
    // drawing are seen.
    (sprite.round ? this.roundSpritePoints : this.spritePoints).push(sprite);
  }

  addSpriteLine(sprite: SpriteLine): void {
    this.spriteLines.push(sprite);
  }

  addVisibilityTest(position: Vector3, callback: (isVisible: boolean) => void): void {
    const test = this.visibilityTestPool.get();
    test.position = position;
    test.callback = callback;
    this.visibilityTests.push(test);
  }

  addClippingPlane(worldMatrix: Matrix4, material: MaterialPBR | null, objectsIds: readonly string[] | null) {
    // The matrix is kept by reference and only read in `process`, so the caller must leave it
    // unchanged until then.
    if (material === null) this.nonMaterialClippingPlanes.push({ worldMatrix, objectsIds });
    else this.addClippingPlaneInternal(worldMatrix, material).objectsIds = objectsIds;
  }

  /**
   * Serves planes with a material of their own as well as those that `cutTargets` asks for, one
   * per material, during `process`.
   */
  private addClippingPlaneInternal(worldMatrix: Matrix4, material: MaterialPBR): RenderClippingPlane {
    const plane = this.clippingPlanePool.get().init(worldMatrix, material, this.capGeometries);
    // Clears the targets left from an earlier use of the record. `addClippingPlane` overwrites
    // this with its ids; for planes made during `process` it stays null and is not consulted, as
    // their items are handed to them directly.
    plane.objectsIds = null;
    // The cap is classified like a mesh, so its material can also enter `subsurfaceMaterials` and
    // receive an index there.
    this.clippingPlaneLists[this.classify(plane.itemPBR)].push(plane);
    if (material.refract !== 0) this.refractionClippingPlanesPBR.push(plane);
    return plane;
  }

  // Completing the frame

  /** To be called once, after the last item has been added. */
  process(uv1Library: RenderUV1Library | null = null): void {
    // Runs even without a UV library. A second run in the same frame would push the planes onto
    // their items again and add further caps for planes without a material.
    this.processClippingPlanes();
    if (uv1Library === null) return;
    // Baked shadow catchers are not among `pbrItems`, so they need their own turn.
    for (const items of [this.pbrItems, this.opaqueTriangleBakedShadowCatchers]) {
      for (const item of items) {
        // Items without an id are not looked up.
        if (item.geometryInstanceId)
          item.uv1Data = uv1Library.getUV1Data(item.geometryInstanceId, true) ?? null;
      }
    }
  }

  /** The planes that cut each geometry instance, of a completed frame. */
  getCuts(): Map<string, readonly RenderClippingPlane[]> {
    // Empty before `process`, because planes only get their objects there. Instances that no plane
    // cuts have no entry. The arrays are those of the items, not copies, and among items that
    // share an id the last one visited supplies the entry.
    const cuts = new Map<string, readonly RenderClippingPlane[]>();
    for (const { objects } of this.clippingPlaneLists.flat())
      for (const { geometryInstanceId, clippingPlanes } of objects)
        cuts.set(geometryInstanceId, clippingPlanes);
    return cuts;
  }

  private processClippingPlanes(): void {
    // `flat` builds a new array, so planes that the callback files during the cutting don't join
    // the ones being iterated. A plane without a material over items of two materials calls back
    // twice, and each new plane cuts only the items of its material.
    cutTargets(
      this.pbrItems,
      this.clippingPlaneLists.flat(),
      this.nonMaterialClippingPlanes,
      (worldMatrix, material) => this.addClippingPlaneInternal(worldMatrix, material),
    );
  }

  /**
   * Use this for each array that belongs to a frame; one created directly would keep its entries
   * across `reset`.
   */
  private list<Item>(): Item[] {
    const list: Item[] = [];
    this.lists.push(list);
    return list;
  }

  /**
   * The constructor takes no arguments, so records start blank and are filled by whoever gets
   * them.
   */
  private pool<Item>(itemConstructor: new () => Item): Pool<Item> {
    const pool = new Pool(itemConstructor);
    this.pools.push(pool);
    return pool;
  }
}

/**
 * Typed by the common base class, so the compiler doesn't notice if a pool is paired with the list
 * of another kind of light. `lightLists` has to match them.
 */
interface LightList {
  readonly pool: Pool<RenderLight>;
  readonly list: RenderLight[];
}

/**
 * Copies the matrix rather than sharing it, so rescaling an item for a constant screen size leaves
 * the task's matrix alone.
 */
function place<Item extends RenderMeshItem>(item: Item, task: Task): Item {
  item.worldMatrix.copy(task.worldMatrix);
  item.geometry = task.geometry;
  return item;
}

/**
 * Matches the order of `lineLists` and `bboxLists`: a dashed material with opacity 0.4 gives 2 + 1
 * = 3, transparent and dashed.
 */
function classifyLines(material: MaterialLine): number {
  return (material.opacity === 1 ? 0 : 2) + (material.dashed ? 1 : 0);
}
