import { Matrix4 } from "../core/math";
import type { CollectChildrenThatNeedUpdate } from "../scene/groups/collectChildrenThatNeedUpdate";
import { beginMeshTask } from "../scene/meshTask";
import { getSelectionBelow } from "../scene/reflections";
import type { ReflectionSelection, RenderScene } from "../scene/sceneServices";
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
  private readonly placements = new WeakMap<RenderScene, Placement>();

  constructor(private readonly host: CollectChildrenThatNeedUpdate) {}

  draw(
    scene: RenderScene,
    pieces: readonly Piece[],
    hostMatrix: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    const { host } = this;
    const { options } = scene;
    const matrices = this.place(scene, pieces, hostMatrix);
    const reflecting = getSelectionBelow(host, ssr);
    const edgesMaterial = host.getEdgeMaterial(options?.xray);
    const bboxMaterial = host.getBBoxEdgeMaterial();
    for (let i = 0; i < pieces.length; i++) {
      const { source, geometry, id } = pieces[i];
      const task = beginMeshTask(matrices[i], geometry);
      task.geometryInstanceId = id;
      task.facesMaterial = host.getRenderingMaterial(options?.xray, source.getMaterial());
      task.edgesMaterial = edgesMaterial;
      task.bboxMaterial = bboxMaterial;
      task.bakePreview = host.isBakePreviewEnabled();
      task.ssr = reflecting === null || host.isSsrEnabled(source.originalLo, host, reflecting);
      task.objectID = host.getSelectID(options, source.originalLo);
      task.active = options?.activeObject === host;
      task.highlight = host.highlightColor;
      scene.addMeshTask(task);
    }
  }

  private place(scene: RenderScene, pieces: readonly Piece[], hostMatrix: Matrix4): Matrix4[] {
    let placement = this.placements.get(scene);
    if (!placement) {
      placement = { pieces: null, hostMatrix: new Matrix4(), matrices: [] };
      this.placements.set(scene, placement);
    }
    const { matrices } = placement;
    if (placement.pieces === pieces && placement.hostMatrix.equals(hostMatrix)) return matrices;
    placement.pieces = pieces;
    placement.hostMatrix.copy(hostMatrix);
    while (matrices.length < pieces.length) matrices.push(new Matrix4());
    for (let i = 0; i < pieces.length; i++) matrices[i].multiplyMatrices(hostMatrix, pieces[i].matrix);
    return matrices;
  }
}
