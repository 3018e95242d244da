import { FrameBudget } from "../../core/limits/frameBudget";
import type { Matrix4, Vector3 } from "../../core/math";
import type { Geometry } from "../../geometry/geometry";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { Light } from "../../scene/lights/light";
import type { MeshTask } from "../../scene/meshTask";
import type {
  GaussianSplatTask,
  SelectionTask,
  ShadowLevels,
  SpriteLine,
  SpritePoint,
} from "../../scene/renderTasks";
import type { RenderSceneOptions, RenderCollector as TaskCollector } from "../../scene/sceneServices";
import { GlRenderScene } from "./glRenderScene";
import { emptyList, Pool } from "./pool";
import { RenderMeshTask, RenderSelectionTask } from "./renderTasks";

type Task = Readonly<MeshTask>;

/** Turns tasks into the items of one kind of image, and leaves out the operations that it has no use for. */
export interface ItemScene {
  reset(): void;
  addTriangleItem?(task: Task): void;
  addLineItem?(task: Task): void;
  addBBoxItem?(task: Task): void;
  addVertexItem?(task: Task): void;
  addTriangleItemSelector?(task: Task): void;
  addLineItemSelector?(task: Task): void;
  addBakedShadowCatcherItem?(task: Task, material: MaterialPBR, levels: ShadowLevels): void;
  addSelectionItem?(task: SelectionTask): void;
  addLight?: TaskCollector["addLight"];
  addSpritePoint?: TaskCollector["addSpritePoint"];
  addSpriteLine?: TaskCollector["addSpriteLine"];
  addVisibilityTest?: TaskCollector["addVisibilityTest"];
  addClippingPlane?: TaskCollector["addClippingPlane"];
  readonly gaussianSplats?: GaussianSplatTask[];
}

/**
 * Collects what the objects of a scene draw, keeps their tasks and forwards each to its item scene. Tasks and items are
 * valid until the next `init`.
 */
export class RenderScene<Items extends ItemScene = GlRenderScene> implements TaskCollector {
  options: RenderSceneOptions | null = null;
  readonly glScene: Items;
  readonly renderMeshTasks: RenderMeshTask[] = [];
  readonly renderSelectionTasks: RenderSelectionTask[] = [];
  readonly lights: Light[] = [];
  readonly spritePoints: SpritePoint[] = [];
  readonly spriteLines: SpriteLine[] = [];
  private readonly budget = new FrameBudget();
  /** The last mesh and its number of faces: clones of it follow one another. */
  private lastGeometry: Geometry | null = null;
  private lastFaceCount = 0;
  private readonly renderMeshTaskPool = new Pool(RenderMeshTask);
  private readonly renderSelectionTaskPool = new Pool(RenderSelectionTask);

  /** Without an item scene, it collects for display. */
  constructor(glScene?: Items) {
    this.glScene = glScene ?? (new GlRenderScene() as ItemScene as Items);
  }

  /** Starts a collection. */
  init(options: RenderSceneOptions | null = null): void {
    this.options = options;
    this.budget.reset();
    this.lastGeometry = null;
    this.renderMeshTaskPool.reset();
    this.renderSelectionTaskPool.reset();
    emptyList(this.renderMeshTasks);
    this.renderSelectionTasks.length = 0;
    this.lights.length = this.spritePoints.length = this.spriteLines.length = 0;
    this.glScene.reset();
  }

  addMeshTask(task: Task): void {
    if (!this.canAdd(task)) return;
    const { glScene } = this;
    this.renderMeshTasks.push(this.renderMeshTaskPool.get().init(task));
    if (task.facesMaterial) glScene.addTriangleItem?.(task);
    if (task.edgesMaterial) glScene.addLineItem?.(task);
    if (task.bboxMaterial) glScene.addBBoxItem?.(task);
    if (task.vertices) glScene.addVertexItem?.(task);
    if (task.facesMaterial) glScene.addTriangleItemSelector?.(task);
    if (task.edgesMaterial) glScene.addLineItemSelector?.(task);
  }

  addBakedShadowCatcher(task: Task, material: MaterialPBR, levels: ShadowLevels): boolean {
    if (this.glScene.addBakedShadowCatcherItem && this.canAdd(task))
      this.glScene.addBakedShadowCatcherItem(task, material, levels);
    return this.glScene.addBakedShadowCatcherItem !== undefined;
  }

  addSelectionTask(task: SelectionTask): void {
    this.renderSelectionTasks.push(this.renderSelectionTaskPool.get().init(task));
    this.glScene.addSelectionItem?.(task);
  }

  addLight(light: Light, forceDisableShadows: boolean): void {
    if (!this.budget.takeLight()) return;
    this.lights.push(light);
    const castsShadow = light.settings.shadow.casting && !forceDisableShadows && this.budget.takeShadow();
    this.glScene.addLight?.(light, !castsShadow);
  }

  addSpritePoint(sprite: SpritePoint): void {
    this.spritePoints.push(sprite);
    this.glScene.addSpritePoint?.(sprite);
  }

  addSpriteLine(sprite: SpriteLine): void {
    this.spriteLines.push(sprite);
    this.glScene.addSpriteLine?.(sprite);
  }

  addVisibilityTest(position: Vector3, callback: (isVisible: boolean) => void): void {
    this.glScene.addVisibilityTest?.(position, callback);
  }

  addClippingPlane(worldMatrix: Matrix4, material: MaterialPBR | null, objectsIds: readonly string[] | null) {
    this.glScene.addClippingPlane?.(worldMatrix, material, objectsIds);
  }

  addGaussianSplatTask(task: GaussianSplatTask): void {
    if (this.budget.takeSplats(task.splatData?.numSplats ?? 0)) this.glScene.gaussianSplats?.push(task);
  }

  private canAdd({ geometry }: Task): boolean {
    if (geometry !== this.lastGeometry) {
      this.lastGeometry = geometry;
      this.lastFaceCount = geometry.getStats().faceCount;
    }
    return this.budget.takeMesh(this.lastFaceCount);
  }
}
