import { Matrix4, Quaternion, Vector3 } from "../../../core/math";
import { type BakedShape, GeometryBake, groupGeometryBake } from "../../../core/model/geometryBake";
import { sceneObjects, sceneObjectsUiNames } from "../../../core/model/sceneObjects";
import { field, withFields } from "../../../core/settings/fields";
import type { StructuredGeometry } from "../../../geometry/polygonMesh/structuredGeometry";
import { Vertex } from "../../../geometry/polygonMesh/vertex";
import { MaterialLine } from "../../../materials/materialLine";
import type { Plugin } from "../../../scene/plugin/plugin";
import type { BakeSettings } from "../../../scene/plugin/pluginBakes";
import type { RenderCollector } from "../../../scene/sceneServices";
import { MAX_CLONED_PIECES } from "../../cloners/cloner";
import { attachHandle, beginHandleTask, copyHandle, isHandleShown, setHandleMatrix } from "../../handles";
import { Modifier } from "../../modifier";
import { ModifierSettings } from "../../modifierSettings";
import { bakePiece, createPiece, getLeafGeometry, leafToPiece, type Piece } from "../../piece";
import { copyAsPolygons, MAX_RESULT_FACES } from "../polygonCopies";
import { cutAndMerge } from "./cutAndMerge";
import { PLANE_SIZE, SelectableHelperPlaneBasic, type SymmetryAxis } from "./helperPlane";

export class SymmetrySettings extends withFields(ModifierSettings, {
  /** Anything that is no axis counts as "x". */
  axis: field<SymmetryAxis>("x", { limit: (axis) => (axis === "y" || axis === "z" ? axis : "x") }),
  /** Keeps only what lies behind the plane, and welds it to its mirror image. */
  cutAndMerge: false,
}) {}

/** Ends the instance id of a mirror image. */
const MIRRORED = ":M";

/** `turn` takes +Z onto the axis; `flip` is the half turn that reverses it. */
const AXES: Readonly<Record<SymmetryAxis, { readonly turn: Matrix4; readonly flip: Quaternion }>> = {
  x: { turn: new Matrix4().makeRotationY(Math.PI / 2), flip: new Quaternion(0, 0, 1, 0) },
  y: { turn: new Matrix4().makeRotationX(-Math.PI / 2), flip: new Quaternion(1, 0, 0, 0) },
  z: { turn: new Matrix4(), flip: new Quaternion(0, 1, 0, 0) },
};

/** Shows its children together with their mirror images. */
export class Symmetry extends Modifier<SymmetrySettings> {
  override type: string = sceneObjects.SYMMETRY;
  readonly helperPlane = attachHandle(this, new SelectableHelperPlaneBasic());
  symmetryMatrix = new Matrix4();
  /** While there is a projection, the projected copies, which are both drawn and baked. */
  private projectedTrees: GeometryBake<BakedShape>[] | null = null;
  /** Nested mirrors double their meshes at every level. Passing on none keeps the levels above cheap. */
  private isOverLimit = false;
  private ownArrow: StructuredGeometry | null = null;
  private ownLineMaterial: MaterialLine | null = null;

  constructor(
    settings = new SymmetrySettings(),
    name: string = sceneObjectsUiNames.SYMMETRY,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  override copy(other: Symmetry): void {
    copyHandle(this.helperPlane, other.helperPlane);
    super.copy(other);
  }

  override canModifyChildren(): boolean {
    return this.settings.cutAndMerge;
  }

  override isGenerative(): boolean {
    return true;
  }

  override isRenderInsteadOfChildren(): boolean {
    return false;
  }

  // The plane

  override getModificator(): SelectableHelperPlaneBasic {
    return this.helperPlane;
  }

  getHelperPlaneLocalMatrix(): Matrix4 {
    return this.helperPlane.getLocalMatrix();
  }

  setHelperPlaneLocalMatrix(matrix: Matrix4): void {
    setHandleMatrix(this.helperPlane, matrix);
  }

  /** Keeps the other side. The half turn is about an axis of the modifier, not of the plane. */
  flipHelperPlaneNormal(): void {
    this.helperPlane.setOrientation(
      this.helperPlane.getQuaternion().premultiply(AXES[this.settings.axis].flip),
    );
  }

  resetPlane(): void {
    this.updateOrigGeometries();
    this.setHelperPlaneLocalMatrix(new Matrix4().scale(new Vector3().setScalar(PLANE_SIZE)));
  }

  axisToRotation(): Matrix4 {
    return AXES[this.settings.axis].turn.clone();
  }

  /** The square with an arrow along its normal, to the side that is cut away. */
  get helperPlaneGeometryArrowUp(): StructuredGeometry {
    if (!this.ownArrow) {
      this.ownArrow = copyAsPolygons(this.helperPlane.getGeometry());
      const unit = 0.05 * PLANE_SIZE;
      const tip = new Vertex(0, 0, 5 * unit);
      for (const end of [new Vertex(), new Vertex(unit, 0, 4 * unit), new Vertex(-unit, 0, 4 * unit)]) {
        this.ownArrow.addEdgeFromVertices(null, end, tip);
      }
    }
    return this.ownArrow;
  }

  /** The guide shows the axis at the modifier's origin, wherever the handle is. */
  protected override drawHandles(scene: RenderCollector, worldMatrix: Matrix4): void {
    if (!isHandleShown(this, scene)) return;
    this.ownLineMaterial ??= new MaterialLine(this.helperPlane.edgesColor);
    const lines = {
      worldMatrix: this.axisToRotation().premultiply(worldMatrix),
      geometry: this.settings.cutAndMerge ? this.helperPlaneGeometryArrowUp : this.helperPlane.getGeometry(),
      material: this.ownLineMaterial,
    };
    scene.addMeshTask(beginHandleTask(this, scene, lines));
  }

  // Result

  protected bakeChild(child: Plugin, ignoreVisibility: boolean): GeometryBake<BakedShape>[] {
    return child.getBakedGeometries({ ignoreVisibility, ignoreHiddenTransformation: true });
  }

  /** A plain mirror copies nothing: each of the children's meshes is drawn twice. */
  protected computePieces(): Piece[] {
    const { axis } = this.settings;
    this.projectedTrees = null;
    this.symmetryMatrix = this.helperPlane.getReflectionMatrix(axis);
    const mirror = { plane: this.helperPlane.createMirrorPlane(axis), reflection: this.symmetryMatrix };
    const leaves = this.getLeaves();
    this.isOverLimit = !this.settings.cutAndMerge && 2 * leaves.length > MAX_CLONED_PIECES;
    if (this.isOverLimit) {
      this.logFailure(`More than ${MAX_CLONED_PIECES} mirrored meshes: none is shown.`);
      return [];
    }
    const canCopy = this.limitPolygons();
    return (this.settings.cutAndMerge ? this.limitClones(leaves, MAX_RESULT_FACES) : leaves).flatMap(
      (leaf) => {
        const { original, matrix } = leaf;
        const geometry = getLeafGeometry(leaf);
        if (!this.settings.cutAndMerge) {
          const mirrored = matrix.clone().premultiply(mirror.reflection);
          return [createPiece(original, geometry, mirrored, MIRRORED), leafToPiece(leaf)];
        }
        if (!canCopy(geometry)) return leafToPiece(leaf);
        const merged = cutAndMerge(geometry, matrix, mirror);
        return merged ? createPiece(original, merged, matrix) : [];
      },
    );
  }

  protected override projectPieces(): void {
    if (!this.canCopy(this.pieces)) return;
    const ids = this.pieces.map(({ id }) => id);
    this.projectedTrees = this.bakeTrees({ enforceClone: true });
    this.pieces = GeometryBake.flatten(this.projectedTrees).map(leafToPiece);
    // Cut meshes are baked under the modifier's id, but each keeps its unwrapped UVs under its own.
    const getKey = (piece: Piece, i: number) => (this.settings.cutAndMerge ? ids[i] : piece.id);
    this.applyUVProjection(
      this.pieces.map((piece, i) => ({ g: piece.geometry, id: getKey(piece, i), m: piece.matrix })),
    );
  }

  override createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    return groupGeometryBake(this.bakeTrees(settings), this);
  }

  private bakeTrees(settings: BakeSettings): GeometryBake<BakedShape>[] {
    if (this.isOverLimit) return [];
    if (this.settings.cutAndMerge) return this.pieces.map((piece) => bakePiece(piece, settings, this));
    if (this.projectedTrees) return this.projectedTrees.map((tree) => tree.clone(settings.enforceClone));
    return this.copyChildTrees(settings).flatMap((tree) => {
      const image = tree
        .clone(settings.enforceClone)
        .setInstanceIdExtension(tree.instanceIdExtension + MIRRORED);
      image.matrix.premultiply(this.symmetryMatrix);
      return [tree, image];
    });
  }
}
