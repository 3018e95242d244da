/*
 * Describes one test as a type, a reference and data that depends on the type; whether it holds is
 * decided elsewhere. The setters and copy compare first and then go through assign, which replaces
 * all three fields and emits once. Changes cascade downwards: a new type resets the reference and
 * the data, a new reference resets the data, and new data resets nothing. Callers should therefore
 * set type, object and data in this order.
 */
import { differsInKeys } from "../../core/values/plainValues";
import { Expression } from "../../expressions/expression";
import { EXPRESSION_ENTITY_TYPE } from "../../expressions/expressionEntity";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import type { ConditionData } from "./additionalData";
import {
  conditionObjectDefaults,
  DEFAULT_CONDITION_TYPE,
  getAllowedReference,
  getDefaultConditionAdditionalData,
  getObjectDefaults,
} from "./interactionDefaults";
import { InteractionElement } from "./interactionElement";
import type { InteractionConditionType } from "./interactionTypes";
import { isSameReference, type ObjectReference, type ObjectTest } from "./objectReference";

export class InteractionCondition extends InteractionElement {
  static readonly entityType = EXPRESSION_ENTITY_TYPE.CONDITION;

  private pType: InteractionConditionType;
  private pObject: ObjectReference;
  private pData: ConditionData;

  /** Takes the reference as given, whether or not the type allows its kind. */
  constructor(
    type?: InteractionConditionType | null,
    object?: ObjectReference | null,
    additionalData?: ConditionData | null,
  ) {
    super();
    this.pType = type ?? DEFAULT_CONDITION_TYPE;
    this.pObject = { ...(object ?? getObjectDefaults(conditionObjectDefaults, this.pType).object) };
    this.pData = { ...(additionalData ?? getDefaultConditionAdditionalData(this.pType)) };
    // Reaches a formula only if the constructor was given one together with the type EXPRESSION.
    this.setContext({ self: this });
  }

  get type(): InteractionConditionType {
    return this.pType;
  }

  /** Resets the reference and the additional data. */
  set type(value: InteractionConditionType | null | undefined) {
    const type = value ?? DEFAULT_CONDITION_TYPE;
    if (type !== this.pType) this.assign(type, getObjectDefaults(conditionObjectDefaults, type).object);
  }

  get object(): ObjectReference {
    return { ...this.pObject };
  }

  /** A kind that the type doesn't allow gives the default reference. Resets the additional data. */
  set object(value: ObjectReference | null | undefined) {
    const object = getAllowedReference(getObjectDefaults(conditionObjectDefaults, this.pType), value);
    if (!isSameReference(object, this.pObject)) this.assign(this.pType, object);
  }

  get additionalData(): ConditionData {
    return { ...this.pData };
  }

  set additionalData(value: ConditionData | null | undefined) {
    const data = value ?? getDefaultConditionAdditionalData(this.pType);
    // Passes the present type and reference along, so only the data changes.
    if (differsInKeys(this.pData, data).length > 0) this.assign(this.pType, this.pObject, data);
  }

  getExpressions(): Expression[] {
    const { data } = this.pObject;
    // For this type the formula is the reference's data and not part of the additional data. The
    // instanceof check leaves out a reference that holds no formula yet.
    return this.pType === "EXPRESSION" && data instanceof Expression ? [data] : [];
  }

  /**
   * Writes into the formula itself, so clones that share it see the new context too.
   */
  setContext(context: ExpressionContext): this {
    for (const expression of this.getExpressions()) expression.context = context;
    return this;
  }

  /** The clone shares the formula, whose context stays as it is. */
  clone(): InteractionCondition {
    const clone = new InteractionCondition();
    // Neither step touches the formula's context: the new condition starts with a default type
    // that has no formula, and assign doesn't set contexts.
    clone.copy(this);
    return clone;
  }

  copy(other: InteractionCondition): void {
    if (!this.equals(other)) this.assign(other.pType, other.pObject, other.pData);
  }

  equals(other: InteractionCondition): boolean {
    return (
      this.pType === other.pType &&
      isSameReference(this.pObject, other.pObject) &&
      differsInKeys(this.pData, other.pData).length === 0
    );
  }

  isValid(test: ObjectTest): boolean {
    const { type, data } = this.pObject;
    // These four kinds pass without a test. For others the test gets the data even when it is
    // undefined, so it has to handle that.
    return type === "SELF" || type === "VOID" || type === "ALL" || type === "ANY" || test(data);
  }

  /**
   * Leaving out the data gives the defaults of the type, which is how the type and object setters
   * reset it. The event goes out after all three fields are set, so listeners don't see a new type
   * with old data.
   */
  private assign(
    type: InteractionConditionType,
    object: ObjectReference,
    data = getDefaultConditionAdditionalData(type),
  ): void {
    this.pType = type;
    this.pObject = { ...object };
    this.pData = { ...data };
    this.signal?.emit();
  }
}
