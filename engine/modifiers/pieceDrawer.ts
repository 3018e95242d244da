import { Matrix4 } from "../core/math";
import type { CollectChildrenThatNeedUpdate } from "../scene/groups/collectChildrenThatNeedUpdate";
import { beginMeshTask, type MeshTask } from "../scene/meshTask";
import { getSelectionBelow } from "../scene/reflections";
import type { ReflectionSelection, RenderCollector } from "../scene/sceneServices";
import type { Piece } from "./piece";

/** The world matrices of the pieces, and what they were computed from. */
interface Placement {
  pieces: readonly Piece[] | null;
  readonly hostMatrix: Matrix4;
  readonly matrices: Matrix4[];
}

/** Adds the mesh tasks of a modifier's pieces, with the look and the ids of the modifier. It allocates nothing per frame. */
export class PieceDrawer {
  /** A scene keeps the matrices of its tasks until it is collected again, so each scene has its own. */
  private readonly placements = new WeakMap<RenderCollector, Placement>();

  constructor(private readonly host: CollectChildrenThatNeedUpdate) {}

  draw(
    scene: RenderCollector,
    pieces: readonly Piece[],
    hostMatrix: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    const { host } = this;
    const { options } = scene;
    const placement = this.getPlacement(scene);
    const { matrices } = placement;
    const isPlaced = placement.pieces === pieces && placement.hostMatrix.equals(hostMatrix);
    while (matrices.length < pieces.length) matrices.push(new Matrix4());
    const reflecting = getSelectionBelow(host, ssr);
    const edgesMaterial = host.getEdgeMaterial(options?.xray);
    const bboxMaterial = host.getBBoxEdgeMaterial();
    let task: MeshTask | undefined;
    // One loop places and adds: thousands of pieces don't stay in the processor's cache from one loop to the next.
    for (let i = 0; i < pieces.length; i++) {
      const { source, geometry, matrix, id } = pieces[i];
      if (!isPlaced) matrices[i].multiplyMatrices(hostMatrix, matrix);
      // The clones of a mesh follow one another, and differ only in their place and id.
      if (!task || source !== pieces[i - 1].source) {
        task = beginMeshTask(matrices[i], geometry);
        task.facesMaterial = host.getRenderingMaterial(options?.xray, source.getMaterial());
        task.edgesMaterial = edgesMaterial;
        task.bboxMaterial = bboxMaterial;
        task.bakePreview = host.isBakePreviewEnabled();
        task.ssr = reflecting === null || host.isSsrEnabled(source.originalLo, host, reflecting);
        task.objectID = host.getSelectID(options, source.originalLo);
        task.active = options?.activeObject === host;
        task.highlight = host.highlightColor;
        task.decalLayer = source.originalLo.decalLayer ?? 0;
      }
      task.worldMatrix = matrices[i];
      task.geometry = geometry;
      task.geometryInstanceId = id;
      scene.addMeshTask(task);
    }
    placement.pieces = pieces;
    placement.hostMatrix.copy(hostMatrix);
  }

  private getPlacement(scene: RenderCollector): Placement {
    let placement = this.placements.get(scene);
    if (!placement) {
      placement = { pieces: null, hostMatrix: new Matrix4(), matrices: [] };
      this.placements.set(scene, placement);
    }
    return placement;
  }
}
