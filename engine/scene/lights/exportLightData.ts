import { Matrix4, type Quaternion, type Vector2, Vector3 } from "../../core/math";
import { ExportObjectData } from "../plugin/exportObjectData";
import { getLightRotation } from "../removeScale";

/** The angles from the axis to the edge of the full light and of all light, in degrees. */
export interface ExportSpot {
  readonly innerConeAngle: number;
  readonly outerConeAngle: number;
}

export interface ExportRectangle {
  readonly size: Vector2;
}

export interface ExportTube {
  readonly length: number;
  readonly thickness: number;
}

export interface ExportHemisphere {
  readonly colorUp: Vector3;
  readonly colorDown: Vector3;
  readonly intensityUp: number;
  readonly intensityDown: number;
}

/**
 * A light that shines along its negative z axis. Only the values of its own kind are there; writers also know tubes and
 * hemispheres, which no light of a scene is.
 */
export class ExportLightData extends ExportObjectData {
  readonly color: Vector3;
  /** From the space of the light's position and its keys, which has no scale, to that of the parent record. */
  private readonly toParent = new Matrix4();

  constructor(
    boundLightId: string,
    name: string,
    public type: "directional" | "point" | "spot" | "rectangle",
    color = new Vector3(1, 1, 1),
    /** From 0 to 100, as users set it. */
    public intensity = 1,
    public range: number | null = null,
    public spot: ExportSpot | null = null,
    readonly tube: ExportTube | null = null,
    readonly rectangle: ExportRectangle | null = null,
    readonly hemisphere: ExportHemisphere | null = null,
    position?: Vector3,
    orientation?: Quaternion,
    scale?: Vector3,
    parent?: number,
  ) {
    super(boundLightId, name, position, orientation, scale, parent);
    this.color = color.clone();
  }

  place(toParent: Matrix4): void {
    this.toParent.copy(toParent);
    this.setMatrix(this.getMatrix().premultiply(toParent));
  }

  override setMatrix(matrix: Matrix4): void {
    this.position.setFromMatrixPosition(matrix);
    this.quaternion.copy(getLightRotation(matrix));
  }

  /** What the keys of the light are in a file, tangents included. */
  placeKeys(path: string, values: readonly number[]): readonly number[] {
    if (path === "translation")
      return values.flatMap((_, i) =>
        i % 3 === 0 ? new Vector3().fromArray(values, i).applyMatrix4(this.toParent).toArray() : [],
      );
    const isMirrored = path === "rotation" && this.toParent.determinant() < 0;
    return isMirrored ? values.map((value, i) => (i % 4 === 1 || i % 4 === 2 ? -value : value)) : values;
  }

  /** The clone is a root. */
  clone(): ExportLightData {
    const { boundLoId, name, type, color, intensity, range, spot, tube, rectangle, hemisphere } = this;
    const values = [color, intensity, range, spot, tube, rectangle, hemisphere] as const;
    return new ExportLightData(boundLoId, name, type, ...values).copy(this);
  }

  /** The values of tubes, rectangles and hemispheres stay. */
  copy(source: ExportLightData): this {
    this.type = source.type;
    this.color.copy(source.color);
    this.intensity = source.intensity;
    this.range = source.range;
    this.spot = source.spot;
    return this.copyNameAndTransform(source);
  }

  override isEmpty(): boolean {
    return false;
  }
}

/** The export fields specific to a kind of light. */
export type ExportLightValues = Pick<ExportLightData, "type"> &
  Partial<Pick<ExportLightData, "range" | "spot" | "rectangle">>;
