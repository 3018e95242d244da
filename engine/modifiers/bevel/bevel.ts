import type { BakedShape, FlattenedGeometryBake, GeometryBake } from "../../core/model/geometryBake";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { withFields } from "../../core/settings/fields";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { getWeldDistance, isCollapsed, weld } from "../../geometry/polygonMesh/welding/weld";
import { MeshObject } from "../../scene/meshes/meshObject";
import type { Plugin } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { Selection } from "../../scene/selection/selection";
import { SelectionMask } from "../../scene/selection/selectionMask";
import { assertFaceCount, copyAsSurface, MAX_RESULT_FACES } from "../mesh/polygonCopies";
import { Modifier } from "../modifier";
import { ModifierSettings } from "../modifierSettings";
import { createPiece, getLeafGeometry, leafToPiece, type Piece, showsOwnMesh } from "../piece";
import { BevelAlgorithm } from "./bevelAlgorithm";
import { BevelSettings } from "./bevelSettings";
import { selectEdgesByAngle } from "./selectEdgesByAngle";

export class BevelPluginSettings extends withFields(ModifierSettings, {
  /** The largest interior angle, in degrees, at which an edge is beveled. */
  selectionAngle: 100,
  /** Each strip is 2^segments faces wide. */
  segments: 1,
  /** In the modifier's space, whatever the scale of a child. */
  amount: 1,
  amountLimits: true,
}) {}

/** Each step has four times the faces at a corner. More than this counts as this, and stays in the settings as it is. */
const MAX_SEGMENTS = 6;

/** Rounds the sharp edges of its children. */
export class Bevel extends Modifier<BevelPluginSettings> {
  override type: string = sceneObjects.BEVEL;
  /** The results that have been cleaned for baking. */
  private cleanedPieces: readonly Piece[] | null = null;

  constructor(
    settings = new BevelPluginSettings(),
    name: string = sceneObjectsUiNames.BEVEL,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  override canModifyChildren(): boolean {
    return true;
  }

  override hasStoredBake(): boolean {
    return this.pieces.length > 0;
  }

  protected override forgetChild(child: Plugin): void {
    super.forgetChild(child);
    this.pieces = [];
  }

  protected bakeChild(child: Plugin, ignoreVisibility: boolean): GeometryBake<BakedShape>[] {
    return child.getBakedGeometries({ ignoreVisibility });
  }

  protected computePieces(): Piece[] {
    const canCopy = this.limitPolygons();
    return [...this.childToFlattenedBakedGeometries].flatMap(([child, leaves]) =>
      this.limitClones(leaves, MAX_RESULT_FACES).map((leaf) => {
        if (!canCopy(getLeafGeometry(leaf))) return leafToPiece(leaf);
        const mesh = this.bevelLeaf(leaf);
        if (child instanceof MeshObject) mesh.computeSmoothNormals(child.getSmoothThreshold());
        return createPiece(leaf.original, mesh);
      }),
    );
  }

  /** A mesh on which the algorithm fails stays as it is. */
  private bevelLeaf(leaf: FlattenedGeometryBake<BakedShape>): StructuredGeometry {
    const copyMesh = () => copyAsSurface(getLeafGeometry(leaf)).applyMatrix(leaf.matrix);
    try {
      return bevelMesh(copyMesh(), this.settings);
    } catch (error) {
      this.logFailure(error);
      return copyMesh();
    }
  }

  /** Nodes that have reached their limits leave faces without area. The drawn meshes lose them too. */
  override createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    if (this.cleanedPieces !== this.pieces) {
      this.cleanedPieces = this.pieces;
      for (const piece of this.pieces)
        if (!showsOwnMesh(piece)) removeCollapsedFaces(piece.geometry as StructuredGeometry);
    }
    return super.createBakedGeometries(settings);
  }
}

function bevelMesh(mesh: StructuredGeometry, settings: BevelPluginSettings): StructuredGeometry {
  const selection = new Selection();
  selection.addEdges(selectEdgesByAngle(mesh, settings.selectionAngle));
  const { processedSelection } = BevelAlgorithm.validateSelection(selection);
  const options = new BevelSettings();
  options.segments = Math.max(0, Math.min(MAX_SEGMENTS, Math.round(settings.segments))) || 0;
  options.moveLimitsOn = settings.amountLimits;
  assertFaceCount(estimateNewFaces(processedSelection, 2 ** options.segments));

  const algorithm = new BevelAlgorithm();
  algorithm.init(mesh, processedSelection, new SelectionMask(false, true, false, false, false), options);
  algorithm.updateWithAmount(settings.amount);
  for (const { x, y, z } of mesh.verticesSet) {
    if (!Number.isFinite(x + y + z)) throw new Error("Beveler: the mesh is too degenerate to be beveled");
  }
  return mesh;
}

function estimateNewFaces(selection: Selection, steps: number): number {
  const edges = selection.getEdges();
  let count = edges.size * steps;
  for (const vertex of selection.getVertices()) {
    const strips = vertex.edges.filter((edge) => edges.has(edge)).length;
    if (strips > 2) count += strips * (steps / 2) ** 2;
  }
  return count;
}

/** Welding dissolves the faces without area, but for slivers along a line. Those stay where they keep the mesh closed. */
function removeCollapsedFaces(mesh: StructuredGeometry): void {
  const weldDistance = getWeldDistance(mesh.getBoundaryBox());
  weld(mesh, null, undefined, weldDistance);
  for (const face of [...mesh.facesSet]) {
    const isLoose = face.edges.some((edge) => !edge.isManifold());
    if (isLoose && isCollapsed(face, weldDistance)) mesh.removeFace(null, face);
  }
}
