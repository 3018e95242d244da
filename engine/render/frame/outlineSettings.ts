import { Matrix4, type Vector4 } from "../../core/math";
import type { Geometry } from "../../geometry/geometry";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { GeometryBuffer } from "../resources/geometryBuffer";
import type { RenderClippingPlane } from "../scene/clippingPlanes";
import type { RenderDataPBR } from "./renderData";

/** One mesh of an outline layer. */
export class SelectionRenderItem {
  readonly worldMatrix = new Matrix4();
  jointMatrices: readonly Matrix4[] | null = null;
  worldMatrixDeterminant = 1;
  constantScreenSize = false;
  morphWeights: readonly number[] | null = null;
  /** Only where it has an opacity texture, whose cut-outs the outline follows. */
  material: MaterialPBR | null = null;
  doubleSided = false;
  /** Those that cut the mesh in this frame. */
  clippingPlanes: readonly RenderClippingPlane[] = [];

  // Set by the renderer. Of the data, it fills the colour and opacity fields and `morph`.
  geometryBuffer!: GeometryBuffer;
  data!: RenderDataPBR;

  constructor(public geometry: Geometry) {}
}

/** The meshes that share one outline. */
export class OutlineSettings {
  constructor(
    readonly outlineColor: Vector4,
    readonly outlineWeight: number,
    readonly triangleItems: SelectionRenderItem[],
    readonly lineItems: SelectionRenderItem[],
    /** Fills the meshes with the colour instead. */
    readonly overlay: boolean,
  ) {}
}
