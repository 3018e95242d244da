/*
 * Places a vector drawing in the scene and measures, bakes and draws one mesh for each of its
 * layers. The layers come from the drawing in the settings, are made on first use, and are kept
 * until the drawing is replaced. Measuring, baking and drawing read the same layers and place them
 * by the same chain: the layer's own position, then the additional matrix, then the matrix of the
 * object. The drawing may be shared, so the object listens to its signal and has to let go of it
 * on release.
 */
import { type Box3, Matrix4 } from "../../core/math";
import { GeometryBake } from "../../core/model/geometryBake";
import { sceneObjects } from "../../core/model/sceneObjects";
import { Signal } from "../../core/signal";
import { MeshObject } from "../../scene/meshes/meshObject";
import { ViewType } from "../../scene/meshes/viewType";
import type { PluginError } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import { readLocalMatrix } from "../../scene/plugin/pluginMatrices";
import { hasReflections } from "../../scene/reflections";
import type { ReflectionSelection, RenderCollector } from "../../scene/sceneServices";
import { beginObjectTask, reuseMatrix } from "../objectTasks";
import type { SVGNode } from "./createNodes";
import { SVGGeometry } from "./svgGeometry";
import {
  SVGObjectSettings,
  type SVGObjectSettingsChange,
  SVGObjectSettingsChangeType,
} from "./svgObjectSettings";
import type { SVGShapes } from "./svgShapes";

/**
 * Scratch for collectRenderTasks, shared by all instances. Each call overwrites both, so their
 * values mean nothing after it.
 */
const world = new Matrix4();
const product = new Matrix4();

/** A vector drawing as layers of flat or extruded meshes, one for each fill and stroke. They are built on first use. */
export class SVGObject extends MeshObject<SVGObjectSettings> {
  override type: string = sceneObjects.SVG_OBJECT;
  override readonly sigError = new Signal<PluginError>();
  /** Lifts the drawing off what it is placed on. */
  readonly offsetInZ = 0.2;
  /** Places the layers in the object's space. Pivot edits go here. */
  readonly additionalMatrix = new Matrix4();
  private shapes: SVGGeometry | null = null;
  /** The one whose changes are followed. */
  private drawing: SVGShapes | null = null;
  /**
   * Indexed like the leaves. The matrix of the last pass is handed back to reuseMatrix on the next
   * one.
   */
  private readonly drawnMatrices: Matrix4[] = [];

  constructor(settings = new SVGObjectSettings(), id?: string | null, instanceId?: string | null) {
    super("SVG Object", settings, id, instanceId);
    // While the base constructor runs, onSettingsNewInstance returns early because the fields
    // don't exist yet. This call is what connects the object to its first drawing.
    this.load();
  }

  /** The clone shares the settings. */
  clone(): SVGObject {
    const clone = new SVGObject(this.settings);
    clone.copy(this);
    return clone;
  }

  override copy(other: SVGObject): void {
    super.copy(other);
    this.additionalMatrix.copy(other.additionalMatrix);
    this.setSettings(other.getSettings());
  }

  /** Each layer has its own. */
  override canHaveMaterial(): boolean {
    return false;
  }

  setSmoothThreshold(): void {}

  /**
   * Premultiplying makes the new edit act after the stored ones: a scale by 2 on top of a shift by
   * 3 leaves a shift by 6.
   */
  override applyMatrixOnSubObjects(matrix: Matrix4): void {
    this.additionalMatrix.premultiply(matrix);
  }

  // Building the layers

  /** Null without a drawing. */
  getCurrentSVGObjectForm(): SVGGeometry | null {
    const { data } = this.settings;
    // Without data the field stays null, so a later call tries again.
    this.shapes ??= data && new SVGGeometry(this, data);
    return this.shapes;
  }

  /** Drops the layers; the next use builds them anew. */
  load(): void {
    this.shapes = null;
    this.follow(this.settings.data);
  }

  private follow(drawing: SVGShapes | null): void {
    // Disconnecting before the switch keeps this object connected to one drawing at most, also
    // when load follows the same drawing again.
    this.drawing?.sigChange.disconnect(this.onDrawingChange, this);
    this.drawing = drawing;
    drawing?.sigChange.connect(this.onDrawingChange, this);
  }

  private onDrawingChange(): void {
    // The texture resolution lies in the shared drawing and not in a settings field, so it is
    // passed on here as a settings change of this object.
    this.emitChange(PluginChangeType.SETTINGS);
  }

  override release(): void {
    super.release();
    // The drawing can outlive this object, and its signal would go on calling the handler.
    this.follow(null);
  }

  override async waitTillReady(): Promise<void> {
    await this.getCurrentSVGObjectForm()?.load();
  }

  override onSettingsChange(change: SVGObjectSettingsChange): void {
    // New data makes the old layers useless. Other changes go to the layers only if they exist;
    // they don't cause a build.
    if (change.type === SVGObjectSettingsChangeType.DATA) this.load();
    else this.shapes?.onSettingsChange(change);
  }

  override onSettingsNewInstance(): void {
    if (this.additionalMatrix) this.load(); // not yet there while the base class is constructed
  }

  hasShapesWithTreeStructure(): boolean {
    return this.shapes?.hasTreeStructure() ?? false;
  }

  // Measuring, baking and drawing

  getBBox(box: Box3, matrix = new Matrix4()): Box3 {
    for (const { selectable } of this.getCurrentSVGObjectForm()?.leaves ?? []) {
      selectable.bGeometry?.getBoundaryBox(
        box,
        selectable.getLocalMatrix().premultiply(this.additionalMatrix).premultiply(matrix),
      );
    }
    return box;
  }

  /**
   * Doesn't build the layers: until something has used them, the answer is false.
   */
  override isBakable(): boolean {
    return Boolean(this.shapes?.getNodes().length);
  }

  override createBakedGeometries(settings: BakeSettings): GeometryBake[] {
    const nodes = this.getCurrentSVGObjectForm()?.getNodes() ?? [];
    if (nodes.length === 0) return [];
    // Both matrices are requested anew for each node, because bakeNode multiplies a layer's height
    // into them in place.
    const children = nodes.map((node) =>
      this.bakeNode(node, settings, this.getLocalMatrix(), this.getHiddenLocalMatrix()),
    );
    return [new GeometryBake(this, this.name, null, this.databaseId).adopt(children)];
  }

  private bakeNode(
    { name, children, selectable }: SVGNode,
    settings: BakeSettings,
    base: Matrix4,
    hidden: Matrix4 | null,
  ): GeometryBake {
    const mesh = selectable?.bGeometry;
    if (!mesh) {
      // The group's bake carries base and hidden, so its children start from the identity. That
      // way the object's placement enters the tree once.
      const bakes = children.map((child) => this.bakeNode(child, settings, new Matrix4(), null));
      return new GeometryBake(this, name, null, "", base, hidden).adopt(bakes);
    }
    const { additionalMatrix } = this;
    const { enforceClone, bakeSubobjectTransformation } = settings;
    const isCopy = enforceClone || bakeSubobjectTransformation;
    // applyMatrix edits a geometry in place, so the drawn mesh is cloned before it.
    const geometry = isCopy ? mesh.clone() : selectable.transformCache.getGeometry(mesh, additionalMatrix);
    // This bakes in the shift of the additional matrix too, so the lift below leaves it out. With
    // a scale by 2, a shift by 3 and a layer at height 0.5, the geometry takes z to 2z + 3 and the
    // lift adds 1, which equals 2(z + 0.5) + 3.
    if (isCopy) geometry.applyMatrix(additionalMatrix);
    // The geometry has the additional matrix applied, so the layer's height is turned and scaled by it too.
    const lift = new Matrix4().makeTranslation(
      selectable.getPosition().applyMatrix4(additionalMatrix.clone().setPosition(0, 0, 0)),
    );
    // Once the lift is in the vertices it must leave the matrix, or it would count twice.
    if (bakeSubobjectTransformation) {
      geometry.applyMatrix(lift);
      lift.identity();
    }
    return new GeometryBake(
      this,
      name,
      geometry,
      mesh.getDatabaseId(),
      base.multiply(lift),
      hidden?.multiply(lift),
      selectable,
    );
  }

  override collectRenderTasks(
    scene: RenderCollector,
    parentTransformation: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    if (!this.isEffectivelyVisible()) return;
    const leaves = this.getCurrentSVGObjectForm()?.leaves ?? [];
    const { drawnMatrices, currentViewType } = this;
    const showsPaint = currentViewType === ViewType.TEXTURED || currentViewType === ViewType.BAKE_PREVIEW;
    world.multiplyMatrices(parentTransformation, readLocalMatrix(this)).multiply(this.additionalMatrix);
    for (let i = 0; i < leaves.length; i++) {
      const { selectable } = leaves[i];
      // A skipped layer still uses up its index, so the matrices of the others stay matched to
      // their layers.
      if (!selectable.bGeometry) continue;
      drawnMatrices[i] = reuseMatrix(
        drawnMatrices[i],
        product.makeTranslation(selectable.position).premultiply(world),
      );
      const task = beginObjectTask(this, scene.options, drawnMatrices[i], selectable.bGeometry);
      // In other view types the task keeps the material that beginObjectTask left in it.
      if (showsPaint) task.facesMaterial = selectable.getActiveMaterial();
      task.ssr = hasReflections(this, ssr);
      scene.addMeshTask(task);
    }
  }
}
