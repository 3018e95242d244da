import { Matrix4, Vector3, Vector4 } from "../../core/math";
import { clamp } from "../../core/math/scalars";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { Uniform } from "../gl/uniform";
import type { PlacedMesh } from "./meshUniforms";

/**
 * How much nearer a decal is drawn than the layer below: by this share of its distance or, in a parallel view, of
 * twice the view's height. From afar, the depth buffer can't tell the gap between the two.
 */
const LAYER_LIFT = 1 / 8192;
/**
 * So many layers are lifted that far. Dozens would cover what stands in front of them, such as a handle, so each further
 * one gets only the depth that a buffer of 24 bits reliably tells apart.
 */
const WHOLE_LIFTS = 4;
const LEAST_LIFT = 4 / 2 ** 23;

const toLocal = new Matrix4();
const localEye = new Vector4();
const [yRow, zRow] = [new Vector3(), new Vector3()];

/** Sets the uniform of the `decalLift` chunk. A layer's lift follows from the view alone, so all passes get one depth. */
class DecalLift {
  private readonly viewProj = new Matrix4().multiplyScalar(Number.NaN);
  private readonly toWorld = new Matrix4();
  /** Homogeneous: a direction in parallel views. */
  private readonly eye = new Vector4();
  /** What lifts one layer, in clip space. */
  private layerLift = 0;

  /** For a mesh, which needn't be a decal. */
  liftMesh(uDecalLift: Uniform, mesh: PlacedMesh, viewProj: Matrix4): void {
    const { decalLayer = 0, jointMatrices } = mesh;
    // From behind, a decal lies beyond its surface.
    const isReversed = decalLayer > 0 && jointMatrices === null && this.showsBack(mesh, viewProj);
    this.liftToLayer(uDecalLift, isReversed ? -decalLayer : decalLayer, viewProj);
  }

  /** For whatever is to be as near as the decals of a layer. */
  liftToLayer(uDecalLift: Uniform, layer: number, viewProj: Matrix4): void {
    if (layer === 0) {
      uDecalLift.set(0);
      return;
    }
    this.follow(viewProj);
    const wholeLifts = clamp(layer, -WHOLE_LIFTS, WHOLE_LIFTS);
    uDecalLift.set(wholeLifts * this.layerLift, (layer - wholeLifts) * LEAST_LIFT);
  }

  /** Whether a flat decal turns its back to the viewer. */
  private showsBack({ geometry, worldMatrix }: PlacedMesh, viewProj: Matrix4): boolean {
    const { min, max } = geometry.getBBox();
    const up = geometry instanceof QeltBufferGeometry && geometry.normals?.[2];
    if (!up || max.z - min.z > 0.001 * (max.x - min.x)) return false;
    this.follow(viewProj);
    const { z, w } = localEye.copy(this.eye).applyMatrix4(toLocal.copy(worldMatrix).invert());
    return up * (z - w * min.z) < 0;
  }

  private follow(viewProj: Matrix4): void {
    if (viewProj.equals(this.viewProj)) return;
    this.viewProj.copy(viewProj);
    this.toWorld.copy(viewProj).invert();
    this.eye.set(0, 0, -1, 0).applyMatrix4(this.toWorld);
    this.layerLift = LAYER_LIFT * this.getDepthOfEye();
  }

  /** What moving a point all the way to the eye or, in a parallel view, by twice its height takes from its depth. */
  private getDepthOfEye(): number {
    const { elements: e } = this.viewProj;
    const isPerspective = e[3] !== 0 || e[7] !== 0 || e[11] !== 0;
    if (!isPerspective)
      return (4 * zRow.set(e[2], e[6], e[10]).length()) / yRow.set(e[1], e[5], e[9]).length();
    const { elements: toWorld } = this.toWorld;
    return 2 / (toWorld[15] - toWorld[11]); // twice the distance of the near plane
  }
}

export const decalLift = new DecalLift();
