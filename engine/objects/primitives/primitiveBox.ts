/*
 * Provides the box primitive: its settings and the object that turns them into a mesh. The three
 * dimensions live in one vector of expressions, which can be read as numbers or written as numbers
 * or formulas. A settings change makes the base class discard its mesh, and the next access to the
 * geometry calls the builder method here again.
 */
import { Vector3 } from "../../core/math";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { copied, part } from "../../core/settings/fields";
import { ExpressionVector3 } from "../../expressions/expressionVector3";
import { createBox } from "../../geometry/builders/box";
import { toSize } from "../../geometry/builders/shapeParameters";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { lift, PrimitivePluginBaseClass } from "./primitivePluginBaseClass";
import {
  definePrimitiveSettings,
  getRoundnessOptions,
  keepIfEqual,
  PrimitiveSettingsChangeType,
  ROUNDNESS_RADIUS,
} from "./primitiveSettings";

/**
 * Assigning `roundnessRadius` the value it already has keeps a formula: one that yields 4 survives
 * an assignment of 4, while 5 replaces it. Changed dimensions are reported as SIZE, the other
 * fields here as DEFAULT.
 */
export class BoxSettings extends definePrimitiveSettings({
  values: {
    boxDimensionsExpression: part(() => new ExpressionVector3({ inputs: ["100", "100", "100"] })),
    boxSegments: copied(new Vector3(1, 1, 1)),
    roundnessEnabled: true,
    roundnessRadiusSegments: 4,
  },
  formulas: { roundnessRadius: keepIfEqual(ROUNDNESS_RADIUS) },
  changeTypes: { boxDimensionsExpression: PrimitiveSettingsChangeType.SIZE },
}) {
  get boxDimensions(): Vector3 {
    return this.boxDimensionsExpression.toVector3();
  }

  set boxDimensions(dimensions: Readonly<Vector3>) {
    this.boxDimensionsExpression.copy(dimensions);
  }

  /**
   * Takes formulas as text, in the order width, depth, height.
   */
  set boxDimensionsInput([x, y, z]: readonly string[]) {
    this.boxDimensionsExpression.set(x, y, z);
  }

  set roundnessRadiusInput(input: string) {
    this.roundnessRadiusExpression.input = input;
  }
}

/** A box that stands on its origin. */
export class PrimitiveBox extends PrimitivePluginBaseClass<BoxSettings> {
  override type: string = sceneObjects.PRIMITIVE_BOX;

  /**
   * `clone` passes the settings alone, so the later parameters must stay optional.
   */
  constructor(
    settings = new BoxSettings(),
    name: string = sceneObjectsUiNames.PRIMITIVE_BOX,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, name, id, instanceId);
  }

  protected buildGeometry(): QeltBufferGeometry {
    const { settings } = this;
    const { boxDimensions, boxSegments } = settings;
    const box = createBox({
      width: boxDimensions.x,
      depth: boxDimensions.y,
      height: boxDimensions.z,
      widthSegments: boxSegments.x,
      depthSegments: boxSegments.y,
      heightSegments: boxSegments.z,
      ...getRoundnessOptions(settings),
      createUVs: true,
    });
    // The builder centres the box, so half the height brings its base to z = 0: a box from -50 to
    // 50 then spans 0 to 100.
    return lift(box, toSize(boxDimensions.z) / 2);
  }
}
