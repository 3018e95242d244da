import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { type BakedShape, GeometryBake } from "../../core/model/geometryBake";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { withFields } from "../../core/settings/fields";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { Plugin } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { copyAsPolygons, MAX_RESULT_FACES } from "../mesh/polygonCopies";
import { ModifierSettings } from "../modifierSettings";
import { createPiece, getLeafGeometry, type Piece } from "../piece";
import { type ClonedTree, Cloner, createClonePiece } from "./cloner";

const UP = new Vector3(0, 0, 1);

export class ObjectClonerSettings extends withFields(ModifierSettings, {
  /** Puts a clone on every vertex. */
  vertices: true,
  /** Puts a clone on the centre of every face. */
  faces: false,
  /** Scales the clones; 0 counts as 1. */
  size: 1,
  baseObjectVisible: true,
}) {}

/** Scatters its other children over the surface of the first one, the base object, with their z axes along its normals. */
export class ObjectCloner extends Cloner<ObjectClonerSettings> {
  override type: string = sceneObjects.OBJECT_CLONER;
  private cachedFirstChild: Plugin | null = null;
  private basePieces: readonly Piece[] = [];
  /** Copies of the base object's meshes, moved into the cloner's space. */
  private firstChildBakedGeometries: readonly StructuredGeometry[] = [];

  constructor(
    settings = new ObjectClonerSettings(),
    name: string = sceneObjectsUiNames.OBJECT_CLONER,
    id?: string,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  // Reading the children

  override hasStoredBake(): boolean {
    return true;
  }

  /** Children that became the base object, or ceased to be it, are read again. */
  override updateOrigGeometries(ignoreVisibility = false): void {
    const [first] = this.children;
    if (first && first !== this.cachedFirstChild) {
      this.childrenThatNeedUpdate.add(first);
      if (this.cachedFirstChild) this.childrenThatNeedUpdate.add(this.cachedFirstChild);
    }
    super.updateOrigGeometries(ignoreVisibility);
  }

  protected override takeChild(child: Plugin, ignoreVisibility: boolean): void {
    if (child !== this.children[0]) {
      super.takeChild(child, ignoreVisibility);
      return;
    }
    super.forgetChild(child);
    const leaves = GeometryBake.flatten(child.getBakedGeometries({ ignoreVisibility }));
    this.cachedFirstChild = child;
    const canCopy = this.limitPolygons();
    const surfaces: StructuredGeometry[] = [];
    this.basePieces = this.limitClones(leaves, MAX_RESULT_FACES).map((leaf, i) => {
      const mesh = getLeafGeometry(leaf);
      if (canCopy(mesh)) surfaces.push(copyAsPolygons(mesh).applyMatrix(leaf.matrix));
      return createPiece(leaf.original, mesh, leaf.matrix, `:${i}`);
    });
    this.firstChildBakedGeometries = surfaces;
  }

  protected override forgetChild(child: Plugin): void {
    super.forgetChild(child);
    if (child !== this.cachedFirstChild) return;
    this.cachedFirstChild = null;
    this.basePieces = this.firstChildBakedGeometries = [];
  }

  // Computing

  /** A cloned child keeps its rotation and scale, but not its position. */
  protected *getCloneMatrices(origMatrix: Matrix4): Iterable<Matrix4> {
    const inPlace = origMatrix.clone().setPosition(0, 0, 0);
    for (const surface of this.firstChildBakedGeometries) {
      for (const matrix of this.getPositionsAndOrientations(surface)) {
        yield matrix.multiply(inPlace);
      }
    }
  }

  private *getPositionsAndOrientations({ verticesSet, facesSet }: StructuredGeometry): Iterable<Matrix4> {
    const { vertices, faces, size } = this.settings;
    const scale = new Vector3().setScalar(size || 1);
    const place = (position: Vector3, normal: Vector3) =>
      new Matrix4().compose(position, new Quaternion().setFromUnitVectors(UP, normal), scale);
    if (vertices) for (const vertex of verticesSet) yield place(vertex, vertex.getSurfaceNormal());
    if (faces) for (const face of facesSet) yield place(face.getCenter(), face.getNormal());
  }

  protected override computePieces(): readonly Piece[] {
    return (this.settings.baseObjectVisible ? this.basePieces : []).concat(super.computePieces());
  }

  /** All meshes of one clone, then those of the next. */
  protected override getClonePieces({ leaves, matrices }: ClonedTree): Piece[] {
    return matrices.flatMap((matrix, i) => leaves.map((leaf) => createClonePiece(leaf, matrix, i)));
  }

  /** The base object is baked as it is, not as the polygons that it was read as. */
  protected override bakeTrees(settings: BakeSettings): GeometryBake<BakedShape>[] {
    const [first] = this.children;
    const base = first && this.settings.baseObjectVisible ? first.getBakedGeometries(settings) : [];
    return base.concat(super.bakeTrees(settings));
  }
}
