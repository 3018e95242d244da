import { Matrix4, Vector3 } from "../../core/math";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { Selectable } from "../handles/selectable";
import type { Plugin } from "../plugin/plugin";

/** How far the triangle stands above the handle's position. */
const TRIANGLE_OFFSET = 0.05;

/** A triangle that points up from the origin, without UVs and polygons. */
export function createTriangleBG(): QeltBufferGeometry {
  const geometry = new QeltBufferGeometry();
  geometry.vertices = new Float32Array([0.5, 0, 0, -0.5, 0, 0, 0, 1, 0]);
  geometry.normals = new Float32Array([0, 0, 1, 0, 0, 1, 0, 0, 1]);
  geometry.tangents = new Float32Array([1, 0, 0, 1, 1, 0, 0, 1, 1, 0, 0, 1]);
  return geometry;
}

/** The triangle on a camera's frame. Picking it on a selected camera selects the handle instead of the camera. */
export class SelectableHelperCameraTriangle extends Selectable {
  private geometry = new QeltBufferGeometry();

  constructor(protected override readonly parentObject: Plugin) {
    super();
    this.createGeometry();
  }

  override setParentObject(_parent: Plugin | null): void {}

  override isCameraHandle(): boolean {
    return true;
  }

  /** The geometry itself. */
  getGeometry(): QeltBufferGeometry {
    return this.geometry;
  }

  createGeometry(): void {
    this.geometry = createTriangleBG();
    this.geometry.applyMatrix(
      new Matrix4().makeTranslation(0, TRIANGLE_OFFSET, 0).scale(new Vector3(0.25, 0.25, 1)),
    );
  }
}
