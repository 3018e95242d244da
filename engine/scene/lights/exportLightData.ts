import { type Quaternion, type Vector2, Vector3 } from "../../core/math";
import { ExportObjectData } from "../plugin/exportObjectData";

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
