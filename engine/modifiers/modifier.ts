import { type Box3, Matrix4 } from "../core/math";
import {
  type BakedShape,
  FlattenedGeometryBake,
  GeometryBake,
  groupGeometryBake,
} from "../core/model/geometryBake";
import type { WebAssemblyModuleHolder } from "../core/page/wasmModules";
import { CollectChildrenThatNeedUpdate } from "../scene/groups/collectChildrenThatNeedUpdate";
import type { Selectable } from "../scene/handles/selectable";
import type { MeshObject } from "../scene/meshes/meshObject";
import type { Plugin } from "../scene/plugin/plugin";
import type { BakeSettings } from "../scene/plugin/pluginBakes";
import { PluginChangeType } from "../scene/plugin/pluginEnums";
import { getMatrixBelow } from "../scene/plugin/pluginMatrices";
import type { ReflectionSelection, RenderCollector } from "../scene/sceneServices";
import { canCopyPieces, dropExcessClones, MAX_COPIED_FACES } from "./copyLimit";
import { moveHandle } from "./handles";
import { countPolygons, MAX_COPIED_POLYGONS, MAX_RESULT_FACES } from "./mesh/polygonCopies";
import type { ModifierSettings } from "./modifierSettings";
import { bakePiece, type Piece, showsOwnMesh } from "./piece";
import { PieceDrawer } from "./pieceDrawer";

interface LoadHooks<Module> {
  onLoad?(module: Module): void;
  onError(error: unknown): void;
}

const product = new Matrix4();

/**
 * The base of deformers, cloners and mesh modifiers. A kind says how it reads a child (`bakeChild`) and what it makes of
 * the leaves that were read (`computePieces`); the pieces are drawn, measured, projected and baked here.
 *
 * `Shape` is the form in which the kind reads the meshes. Every kind's constructor takes its settings first.
 */
export abstract class Modifier<
  Settings extends ModifierSettings = ModifierSettings,
  Shape extends BakedShape = BakedShape,
> extends CollectChildrenThatNeedUpdate<Settings> {
  /** The leaves of each child's baked trees, in the order in which the children were first read. */
  readonly childToFlattenedBakedGeometries = new Map<Plugin, readonly FlattenedGeometryBake<Shape>[]>();
  needsUpdate = false;
  /** The result. It is replaced, never changed: the drawer keeps world matrices for as long as the array stays. */
  pieces: readonly Piece[] = [];
  private readonly drawer = new PieceDrawer(this);
  private readonly loggedFailures = new Set<string>();
  private loading: Promise<void> | null = null;

  /** The meshes of the trees may be the child's own, unless copies are asked for. */
  protected abstract bakeChild(child: Plugin, ignoreVisibility: boolean): GeometryBake<Shape>[];
  /** Returning `this.pieces` keeps the former result. */
  protected abstract computePieces(): readonly Piece[];

  /** The clone shares the settings. */
  clone(): this {
    const clone = new (this.constructor as new (settings: Settings) => this)(this.settings);
    clone.copy(this);
    return clone;
  }

  override copy(other: MeshObject<Settings>): void {
    super.copy(other);
    // A clone has them already, and its original would report a change.
    if (other.settings !== this.settings) this.setSettings(other.settings);
  }

  override canHaveMaterial(): boolean {
    return false;
  }

  override canHaveTextureProjection(): boolean {
    return true;
  }

  override canBeTurnedOff(): boolean {
    return true;
  }

  override isBakable(): boolean {
    return true;
  }

  setSmoothThreshold(_value: number): void {}

  override applyMatrixOnSubObjects(matrix: Matrix4): void {
    super.applyMatrixOnSubObjects(matrix);
    if (this.comments.length > 0) this.applyMatrixOnComments(matrix);
    const handle = this.getModificator();
    if (handle) moveHandle(handle, matrix);
  }

  /** The handle that places the effect: a cage, an axis or a mirror plane. Most kinds have none. */
  getModificator(): Selectable | null {
    return null;
  }

  override hasModificators(): boolean {
    return this.getModificator() !== null;
  }

  override getSelectableByIndex(index: number): Selectable | null {
    return index === 0 ? this.getModificator() : null;
  }

  // Reading the children

  override hasStoredBake(): boolean {
    return this.childToFlattenedBakedGeometries.size > 0;
  }

  /** While the modifier is hidden, the queue waits: its children would seem to be hidden themselves. */
  updateOrigGeometries(ignoreVisibility = false): void {
    const queue = this.childrenThatNeedUpdate;
    if (queue.size === 0 || !(ignoreVisibility || this.isEffectivelyVisible())) return;
    for (const child of queue) this.takeChild(child, ignoreVisibility);
    this.firstShowBakeComplete = true; // every child was queued when it was attached: none has to be read a second time
    this.needsUpdate = true;
    if (!ignoreVisibility) queue.clear();
  }

  protected takeChild(child: Plugin, ignoreVisibility: boolean): void {
    const leaves = GeometryBake.flatten(this.bakeChild(child, ignoreVisibility));
    this.childToFlattenedBakedGeometries.set(child, leaves);
  }

  protected forgetChild(child: Plugin): void {
    this.childToFlattenedBakedGeometries.delete(child);
  }

  override unsetChildren(children: readonly Plugin[] = this.children): void {
    for (const child of children) this.forgetChild(child);
    this.needsUpdate = true;
    super.unsetChildren(children);
  }

  /** The leaves of all children. */
  protected getLeaves(): FlattenedGeometryBake<Shape>[] {
    return [...this.childToFlattenedBakedGeometries.values()].flat();
  }

  // Computing

  override onSettingsChange(): void {
    this.needsUpdate = true;
  }

  /** The children are read again, since copies of their meshes may have the UVs of the former projection. */
  override onUpdateUVProjection(): void {
    for (const child of this.children) this.childrenThatNeedUpdate.add(child);
    this.updateOrigGeometries();
    this.needsUpdate = true;
    this.updateOperationResult();
  }

  updateOperationResult(): void {
    if (!this.needsUpdate) return;
    this.needsUpdate = false;
    const pieces = this.computePieces();
    if (pieces === this.pieces) return;
    this.pieces = pieces; // before the projection, whose listeners may ask for the result
    if (this.hasAnyUVProjection()) this.projectPieces();
  }

  /** Projects in the modifier's space and in place, all but the children's own meshes. */
  protected projectPieces(): void {
    const made = this.pieces.filter((piece) => !showsOwnMesh(piece));
    this.applyUVProjection(made.map(({ geometry, id, matrix }) => ({ g: geometry, id, m: matrix })));
  }

  /** Whether every piece may get a mesh of its own. A refusal is logged. */
  protected canCopy(pieces: readonly Piece[]): boolean {
    if (canCopyPieces(pieces)) return true;
    this.logFailure("Too many meshes or faces: they are shown unchanged.");
    return false;
  }

  /** For kinds that can't show a leaf without copying it: a cloner below may have made any number of them. */
  protected limitClones<Leaf extends FlattenedGeometryBake<BakedShape>>(
    leaves: readonly Leaf[],
    maxFaces = MAX_COPIED_FACES,
  ): Leaf[] {
    const kept = dropExcessClones(leaves, maxFaces);
    if (kept.length < leaves.length)
      this.logFailure(`More than ${maxFaces} cloned faces: the rest are left out.`);
    return kept;
  }

  /** For kinds that copy meshes as polygons: returns a check whether the next mesh may be copied too. */
  protected limitPolygons(maxPolygons = MAX_COPIED_POLYGONS): (geometry: BakedShape) => boolean {
    let copied = 0;
    return (geometry) => {
      const { polygons } = countPolygons(geometry);
      const canCopy = polygons <= MAX_RESULT_FACES && copied + polygons <= maxPolygons;
      if (canCopy) copied += polygons;
      else this.logFailure("Too many polygons: meshes are shown unchanged.");
      return canCopy;
    };
  }

  /** Logs a failure that the modifier recovered from. It would recur with every step of a slider, so it is logged once. */
  protected logFailure(error: unknown, level: "error" | "warn" = "error"): void {
    if (this.loggedFailures.has(String(error))) return;
    this.loggedFailures.add(String(error));
    console[level](`${this.getName()}:`, error);
  }

  /** Resolves once the kind's modules have loaded, or failed to. */
  protected async loadModules(): Promise<void> {}

  /** Waits for a module, once however often it is called meanwhile, and then has the result computed again. */
  protected loadModule<Module>(
    holder: WebAssemblyModuleHolder<Module>,
    hooks: LoadHooks<Module>,
  ): Promise<void> {
    this.loading ??= holder.get().then(
      (module) => {
        this.loading = null;
        hooks.onLoad?.(module);
        this.invalidate();
      },
      (error) => {
        this.loading = null;
        hooks.onError(error);
      },
    );
    return this.loading;
  }

  /** Marks the result stale for a reason that nothing else has emitted. */
  protected invalidate(): void {
    this.needsUpdate = true;
    this.emitChange(PluginChangeType.DEFAULT);
  }

  /** Also waits for what the result is made of, such as a boolean or a text further down. */
  override async waitTillReady(ignoreVisibility = false): Promise<void> {
    await Promise.all(
      this.getChildrenAndThisRecursive().map((object) => {
        if (object instanceof Modifier) return object.loadModules();
        return object instanceof CollectChildrenThatNeedUpdate
          ? null
          : object.waitTillReady(ignoreVisibility);
      }),
    );
    await super.waitTillReady(ignoreVisibility);
  }

  // Output

  collectRenderTasksInternal(
    scene: RenderCollector,
    parentMatrix: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    const worldMatrix = getMatrixBelow(parentMatrix, this);
    this.drawer.draw(scene, this.pieces, worldMatrix, ssr);
    this.drawHandles(scene, worldMatrix);
  }

  protected drawHandles(_scene: RenderCollector, _worldMatrix: Matrix4): void {}

  collectGeometryInstanceIdsInternal(ids: Set<string>): void {
    for (const { id } of this.pieces) ids.add(id);
  }

  getBBoxInternal(bbox: Box3, matrix: Matrix4): Box3 {
    for (const piece of this.pieces) {
      piece.geometry.getBoundaryBox(bbox, product.multiplyMatrices(matrix, piece.matrix));
    }
    return bbox;
  }

  /** By default the pieces, all directly below one root. */
  createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    return groupGeometryBake(
      this.pieces.map((piece) => bakePiece(piece, settings)),
      this,
    );
  }

  /** For kinds that keep the children's trees: copies of these, with each geometry replaced by its result. */
  protected copyChildTrees(
    { enforceClone }: BakeSettings,
    getResult: (geometry: Shape) => BakedShape | undefined = (geometry) => geometry,
  ): GeometryBake<BakedShape>[] {
    return GeometryBake.convert<Shape, BakedShape>(
      FlattenedGeometryBake.getOrigTree(this.getLeaves()),
      (geometry) => {
        const result = (geometry && getResult(geometry)) ?? null;
        return enforceClone && result ? result.clone() : result;
      },
    );
  }
}
