/*
 * Describes a flat light that has a width, a height and a target. One expression holds both sides,
 * and the area, the export and the outline all read it, so they agree after a change of size.
 */
import { Matrix4, type Vector2 } from "../../core/math";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { withFields } from "../../core/settings/fields";
import { ExpressionVector2 } from "../../expressions/expressionVector2";
import type { ExportLightValues } from "./exportLightData";
import { type LightShape, LightType } from "./light";
import { LightSettings, LOCAL_LIGHT_FIELDS } from "./lightSettings";
import { SQUARE_TO_TARGET } from "./lightShapes";
import { LightWithTarget } from "./lightWithTarget";

export class RectangleLightSettings extends withFields(LightSettings, LOCAL_LIGHT_FIELDS) {
  /**
   * The inputs are expression texts, width first: 200 wide and 100 high by default.
   */
  readonly sizeExpression = this.addExpression(new ExpressionVector2({ inputs: ["200", "100"] }));

  /** Width and height. */
  get size(): Vector2 {
    return this.sizeExpression.toVector2();
  }

  set size(size: Readonly<Vector2>) {
    this.sizeExpression.cacheVec2(size);
  }
}

/** A rectangle that shines from one side. */
export class RectangleLight extends LightWithTarget<RectangleLightSettings> {
  override type: string = sceneObjects.RECTANGLE_LIGHT;

  constructor(
    settings = new RectangleLightSettings(),
    name: string = sceneObjectsUiNames.RECTANGLE_LIGHT,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(LightType.RECTANGLE, name, settings, id, instanceId);
  }

  getSurfaceArea(): number {
    // On the expression, x and y are themselves expressions, hence the reads of their values
    // below; the defaults give 200 * 100 = 20000.
    const { x: width, y: height } = this.settings.sizeExpression;
    return width.value * height.value;
  }

  protected getExportValues(): ExportLightValues {
    const { maxDistance: range, size } = this.settings;
    return { type: "rectangle", range, rectangle: { size } };
  }

  protected getShapes(): LightShape[] {
    const { x: width, y: height } = this.settings.size;
    // Only x and y are scaled, by 200 and 100 with the defaults. The line to the target is a
    // separate shape, so the size does not stretch it.
    return [[SQUARE_TO_TARGET, new Matrix4().makeScale(width, height, 1)], this.getTargetLine()];
  }
}
