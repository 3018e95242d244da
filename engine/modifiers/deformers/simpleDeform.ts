import { Box3, type Matrix4 } from "../../core/math";
import {
  type BakedShape,
  type FlattenedGeometryBake,
  GeometryBake,
  groupGeometryBake,
} from "../../core/model/geometryBake";
import { type Recorder, runEdit } from "../../core/undoRedo";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MeshObject } from "../../scene/meshes/meshObject";
import type { Plugin } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import type { RenderCollector } from "../../scene/sceneServices";
import {
  attachHandle,
  beginHandleTask,
  copyHandle,
  isHandleShown,
  rememberHandle,
  setHandleMatrix,
} from "../handles";
import { Modifier } from "../modifier";
import type { ModifierSettings } from "../modifierSettings";
import { createPiece, getLeafGeometry, leafToPiece, type Piece } from "../piece";
import { DeformedMesh } from "./deformedMesh";
import { SelectableHelperDeformableBox } from "./selectableHelperDeformableBox";
import { SimpleDeformLimits } from "./simpleDeformEnums";

export type SimpleDeformSettings = ModifierSettings & { limits: SimpleDeformLimits };

/**
 * The base of the deformers: it shows deformed copies of its children's meshes. A cage places and sizes the deformation.
 * Skinned meshes are deformed, and drawn, in their rest pose.
 */
export abstract class SimpleDeform<
  Settings extends SimpleDeformSettings = SimpleDeformSettings,
> extends Modifier<Settings, QeltBufferGeometry> {
  readonly helperObject = attachHandle(this, new SelectableHelperDeformableBox());
  /** The limits with which the cage itself is deformed, whatever the settings say. */
  protected readonly helperBoxLimits: SimpleDeformLimits = SimpleDeformLimits.unlimited;
  /** Whether the kind only moves positions, and gets new normals from the faces. */
  protected readonly smoothsNormals: boolean = false;
  /** By geometry instance id. */
  private deformedMeshes = new Map<string, DeformedMesh>();
  /** Deformed when it is drawn, which viewers never do. */
  private deformedHelper: DeformedMesh | null = null;
  private helperNeedsUpdate = true;

  /** Changes the positions, and the normals unless they are smoothed. */
  protected abstract deform(geometry: QeltBufferGeometry, limits: SimpleDeformLimits): void;

  /** Deforms, in place, a geometry that is in the deformer's space. */
  simpleDeform(geometry: QeltBufferGeometry, smoothThreshold = 40, isDeformingHelperBox = false): void {
    this.deform(geometry, isDeformingHelperBox ? this.helperBoxLimits : this.settings.limits);
    if (this.smoothsNormals) geometry.computeSmoothNormals(smoothThreshold);
    geometry.markTransformed();
  }

  override init(undoredo: Recorder): void {
    const restore = rememberHandle(this.helperObject);
    let fitCage = () => {
      this.resetBBox();
      fitCage = rememberHandle(this.helperObject); // by a redo, a mesh that is built late may have changed
    };
    runEdit(undoredo, () => fitCage(), restore);
    super.init(undoredo);
  }

  override copy(other: SimpleDeform<Settings>): void {
    super.copy(other);
    copyHandle(this.helperObject, other.helperObject);
  }

  // The result

  protected bakeChild(child: Plugin, ignoreVisibility: boolean): GeometryBake[] {
    return child.getBakedBufferGeometries({ ignoreVisibility, ignoreHiddenTransformation: true });
  }

  protected computePieces(): readonly Piece[] {
    const former = this.deformedMeshes;
    this.deformedMeshes = new Map();
    this.helperNeedsUpdate = true;
    const unchanged = this.getLeaves().map(leafToPiece);
    if (!this.canCopy(unchanged)) return unchanged;
    const deform = (geometry: QeltBufferGeometry) => this.simpleDeform(geometry);
    return [...this.childToFlattenedBakedGeometries].flatMap(([child, leaves]) => {
      const smoothThreshold = child instanceof MeshObject ? child.getSmoothThreshold() : 0;
      return leaves.map((leaf) => {
        const mesh = this.getDeformedMesh(leaf, former);
        if (this.smoothsNormals) mesh.deformVertices(leaf.matrix, deform, smoothThreshold);
        else mesh.deformCorners(leaf.matrix, deform);
        return createPiece(leaf.original, mesh.geometry, leaf.matrix);
      });
    });
  }

  /** A leaf keeps its copy, and with it its buffers on the GPU, for as long as its mesh stays the same. */
  private getDeformedMesh(leaf: FlattenedGeometryBake, former: Map<string, DeformedMesh>): DeformedMesh {
    const id = leaf.original.getGeometryInstanceId();
    const source = getLeafGeometry(leaf);
    const kept = former.get(id);
    const mesh = kept?.isCopyOf(source) ? kept : new DeformedMesh(source);
    former.delete(id);
    this.deformedMeshes.set(id, mesh);
    return mesh;
  }

  protected override projectPieces(): void {
    for (const mesh of this.deformedMeshes.values()) mesh.needsFullCopy = true;
    super.projectPieces();
  }

  /** The children's trees. Leaves that share a mesh are each deformed in their own way, so they go by their order. */
  override createBakedGeometries({ enforceClone }: BakeSettings): GeometryBake<BakedShape>[] {
    const trees = this.copyChildTrees({});
    GeometryBake.flatten(trees).forEach(({ original }, i) => {
      const { geometry } = this.pieces[i];
      original.vGeometry = enforceClone ? geometry.clone() : geometry;
    });
    return groupGeometryBake(trees, this);
  }

  // The cage

  override getModificator(): SelectableHelperDeformableBox {
    return this.helperObject;
  }

  getHelperBoxLocalMatrix(): Matrix4 {
    return this.helperObject.getLocalMatrix();
  }

  setHelperBoxLocalMatrix(matrix: Matrix4): void {
    setHandleMatrix(this.helperObject, matrix);
  }

  /** Fits the cage to the undeformed children. */
  resetBBox(): void {
    this.updateOrigGeometries();
    const box = new Box3();
    for (const leaf of this.getLeaves()) getLeafGeometry(leaf).getBoundaryBox(box, leaf.matrix);
    this.helperObject.resetToBBox(box);
  }

  /** The cage as it is drawn, in its own space. */
  get deformedHelperObjectGeometry(): QeltBufferGeometry {
    this.deformedHelper ??= new DeformedMesh(this.helperObject.getGeometry());
    if (this.helperNeedsUpdate) {
      this.deformedHelper.deformCorners(this.getHelperBoxLocalMatrix(), (cage) =>
        this.simpleDeform(cage, 0, true),
      );
      this.helperNeedsUpdate = false;
    }
    return this.deformedHelper.geometry;
  }

  protected override drawHandles(scene: RenderCollector, worldMatrix: Matrix4): void {
    const isActive = !scene.options?.renderModeActive && scene.options?.activeObject === this;
    if (!isActive && !isHandleShown(this, scene)) return;
    scene.addMeshTask(
      beginHandleTask(this, scene, {
        worldMatrix: this.getHelperBoxLocalMatrix().premultiply(worldMatrix),
        geometry: this.deformedHelperObjectGeometry,
        material: this.helperObject.edgesMaterial,
      }),
    );
  }
}
