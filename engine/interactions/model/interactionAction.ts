/*
 * Describes one effect: a type, the reference it acts on, data that depends on both, and a delay
 * given as an expression. The public setters compare first, then store and emit, so an equal value
 * stays silent. New data passes through storeData, which decides what to clone, and then holdData,
 * which moves the listener and the context. Setting the object resets the data, so a caller that
 * changes both has to set the object first.
 */
import { differsInKeys } from "../../core/values/plainValues";
import type { Expression } from "../../expressions/expression";
import { EXPRESSION_ENTITY_TYPE } from "../../expressions/expressionEntity";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import { TypedExpression } from "../../expressions/typedExpression";
import type { ActionData } from "./additionalData";
import {
  actionObjectDefaults,
  DEFAULT_ACTION_TYPE,
  getAllowedReference,
  getDefaultActionAdditionalData,
  getObjectDefaults,
} from "./interactionDefaults";
import { InteractionElement } from "./interactionElement";
import type { InteractionActionType } from "./interactionTypes";
import { isSameReference, type ObjectReference, type ObjectTest } from "./objectReference";

export class InteractionAction extends InteractionElement {
  static readonly entityType = EXPRESSION_ENTITY_TYPE.ACTION;

  private pType: InteractionActionType;
  private pObject: ObjectReference;
  /**
   * Starts as an empty object because the first storeData call already reads the held data.
   */
  private pData: ActionData = {};
  private readonly pDelay = new TypedExpression<number>({
    type: "number",
    input: "0",
    fallbackValue: 0,
    context: { self: this },
  });

  /** Takes the reference as given, whether or not the type allows its kind. */
  constructor(
    type?: InteractionActionType | null,
    object?: ObjectReference | null,
    additionalData?: ActionData | null,
    delayInput?: string | null,
  ) {
    super();
    // The type goes first, since the default reference and the default data are looked up by it.
    this.pType = type ?? DEFAULT_ACTION_TYPE;
    this.pObject = { ...(object ?? getObjectDefaults(actionObjectDefaults, this.pType).object) };
    this.storeData(additionalData ?? this.getDefaultData());
    if (delayInput) this.pDelay.input = delayInput;
  }

  get type(): InteractionActionType {
    return this.pType;
  }

  /** Keeps the reference and the additional data. */
  set type(value: InteractionActionType | null | undefined) {
    const type = value ?? DEFAULT_ACTION_TYPE;
    if (type === this.pType) return;
    this.pType = type;
    this.emit();
  }

  /** Sets the type without emitting a change. */
  changeType(type: InteractionActionType): void {
    this.pType = type;
  }

  get object(): ObjectReference {
    return { ...this.pObject };
  }

  /** A kind that the type doesn't allow gives the default reference. Resets the additional data. */
  set object(value: ObjectReference | null | undefined) {
    const object = getAllowedReference(getObjectDefaults(actionObjectDefaults, this.pType), value);
    if (isSameReference(object, this.pObject)) return;
    this.pObject = { ...object };
    // Has to follow the new reference, which the defaults read: a visibility action moved to a UI
    // reference gets relativeTo and autoHide, and any other kind gets `{}`.
    this.storeData(this.getDefaultData());
    this.emit();
  }

  /**
   * A shallow copy whose expressions are the held ones. Setting back `{ ...action.additionalData,
   * opacity: 1 }` therefore keeps them, as storeData recognises them.
   */
  get additionalData(): ActionData {
    return { ...this.pData };
  }

  set additionalData(value: ActionData | null | undefined) {
    // Null asks for the defaults. Where these contain an expression, it is a new object, so this
    // counts as a change even if the data was at its defaults.
    const data = value ?? this.getDefaultData();
    if (differsInKeys(this.pData, data).length === 0) return;
    this.storeData(data);
    this.emit();
  }

  /** Seconds between the interaction firing and this action running. */
  get delay(): number {
    return this.pDelay.value;
  }

  get delayExp(): TypedExpression<number> {
    return this.pDelay;
  }

  set delayExp(value: TypedExpression<number>) {
    if (this.pDelay.equals(value)) return;
    // Copies into the held expression, so whoever got it from the getter still has the current
    // one.
    this.pDelay.copy(value);
    this.emit();
  }

  /** Evaluates the delay again. */
  interpret(): void {
    this.pDelay.interpret();
  }

  getExpressions(): Expression[] {
    // Duration and expression exist only for some types, hence the filter.
    return [this.pDelay, this.pData.duration, this.pData.expression].filter(
      (expression) => expression !== undefined,
    );
  }

  setContext(context: ExpressionContext): this {
    for (const expression of this.getExpressions()) expression.context = context;
    return this;
  }

  clone(): InteractionAction {
    const clone = new InteractionAction();
    clone.copy(this);
    return clone;
  }

  /**
   * An equal action changes nothing and emits nothing. One with a duration is never equal to its
   * copy, because storeData clones the expression, so copying it twice emits twice.
   */
  copy(other: InteractionAction): void {
    if (this.equals(other)) return;
    this.pType = other.pType;
    this.pObject = other.object;
    this.storeData(other.pData);
    this.pDelay.copy(other.pDelay);
    this.emit();
  }

  /** Expressions in the additional data are compared by identity. */
  equals(other: InteractionAction): boolean {
    return (
      this.pType === other.pType &&
      isSameReference(this.pObject, other.pObject) &&
      differsInKeys(this.pData, other.pData).length === 0 &&
      this.pDelay.equals(other.pDelay)
    );
  }

  isValid(test?: ObjectTest): boolean {
    const { type, data } = this.pObject;
    // SELF, ALL and VOID need no data. Any other kind needs data, which is enough when no test is
    // given.
    return type === "SELF" || type === "ALL" || type === "VOID" || (Boolean(data) && (test?.(data) ?? true));
  }

  /** Returns a step that brings the present target and data back, with the same expressions, as other steps refer to them. */
  remember(): () => void {
    // Keeping the bare references works because the methods here replace pObject and pData and
    // don't write into them. The delay is not part of the snapshot.
    const { pType, pObject, pData } = this;
    return () => {
      this.pType = pType;
      this.pObject = pObject;
      // Going through storeData would clone expressions that are no longer held, and their
      // identity would be lost.
      this.holdData(pData);
      this.emit();
    };
  }

  private getDefaultData(): ActionData {
    return getDefaultActionAdditionalData(this.pType, this.pObject);
  }

  /** The action owns its expressions, so one that comes from outside is cloned. */
  private storeData(data: ActionData): void {
    const held = this.pData;
    const own = { ...data };
    // Only the expression already held in the same field is taken as it is.
    if (data.duration && data.duration !== held.duration) own.duration = data.duration.clone();
    if (data.expression && data.expression !== held.expression) own.expression = data.expression.clone();
    this.holdData(own);
  }

  private holdData(data: ActionData): void {
    // Disconnecting first leaves an expression that stays held connected once, and a replaced one
    // no longer makes this action emit.
    this.pData.expression?.sigChange.disconnect(this.emit, this);
    this.pData = data;
    // Follows the assignment because it walks pData. New expressions take over the context of the
    // delay, which setContext keeps up to date.
    this.setContext(this.pDelay.context);
    data.expression?.sigChange.connect(this.emit, this);
  }

  private emit(): void {
    this.signal?.emit();
  }
}
