/*
 * Adds a radius to the settings that local lights share, kept as an expression whose default each
 * subclass passes in.
 */
import { withFields } from "../../core/settings/fields";
import type { TypedExpression } from "../../expressions/typedExpression";
import { createNumberExpression, LightSettings, LOCAL_LIGHT_FIELDS } from "./lightSettings";

/** The settings of a light whose source is round. */
export abstract class RoundLightSettings extends withFields(LightSettings, LOCAL_LIGHT_FIELDS) {
  readonly radiusExpression: TypedExpression<number>;

  constructor(radius: number, id?: string | null) {
    super(id);
    // Registration goes through a method of the base class, so it has to follow the call to super.
    this.radiusExpression = this.addExpression(createNumberExpression(radius));
  }

  get radius(): number {
    return this.radiusExpression.value;
  }

  set radius(radius: number) {
    this.radiusExpression.cachedValue = radius;
  }
}
