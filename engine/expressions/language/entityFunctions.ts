import { ObjectNode } from "../../core/model/objectNode";
import { QeltTime } from "../../core/qeltTime";
import { isValidUuid4 } from "../../core/uuid";
import { type Cell, DataSet } from "../dataSet";
import { type EntityObject, type EXPRESSION_ENTITY_TYPE, ExpressionEntity } from "../expressionEntity";
import { type ExpressionValue, isList } from "../expressionValue";
import {
  EXP_TYPE,
  EXPRESSION_SEMANTIC_ERROR,
  type ExpressionContext,
  ExpressionNode,
  LiteralExpressionNode,
} from "./expressionNode";
import { FUNC, FunctionExpressionNode } from "./functionNodes";
import { IdentifierExpressionNode } from "./operatorNodes";

/** Returns a scene's objects of one kind as they are now. */
export type EntityGetter = () => readonly EntityObject[];
/** In the order in which a name is looked up. */
export type EntityGetters = ReadonlyMap<EXPRESSION_ENTITY_TYPE, EntityGetter>;

/** The functions that editors propose where an entity is wanted. */
export const SELECTOR_FUNCS: readonly FUNC[] = [
  FUNC.OBJ,
  FUNC.UI,
  FUNC.MAT,
  FUNC.VAR,
  FUNC.PARENT_OF,
  FUNC.CHILDREN_OF,
];

/** The first object of that id or, when the token is no id, of that name. */
export function getLoByNameOrId(token: string, los: readonly EntityObject[]): EntityObject | undefined {
  return isValidUuid4(token)
    ? los.find((lo) => lo.databaseId === token)
    : los.find((lo) => lo.getName?.() === token);
}

/** Resolves a value to an entity: the value itself, or the first entity of any kind with that name or id. */
export function getEntityByKey(key: ExpressionValue, getters: EntityGetters): ExpressionEntity | null {
  if (key instanceof ExpressionEntity) return key;
  if (typeof key !== "string" || key === "") return null;
  for (const getAll of getters.values()) {
    const lo = getLoByNameOrId(key, getAll());
    if (lo !== undefined) return new ExpressionEntity(lo);
  }
  return null;
}

function quote(text: unknown): string {
  return `"${text}"`;
}

/** Finds one item of one kind by its name or id. */
abstract class EntityFuncExpressionNode extends FunctionExpressionNode<EntityGetter | undefined> {
  /** The kind's name in error messages. */
  protected abstract readonly label: string;

  override getLintForArgIdx(argIdx: number): readonly string[] {
    return argIdx === 0 ? this.getAll().map((lo) => quote(lo.getName?.())) : [];
  }

  protected compute([token]: readonly ExpressionValue[]): ExpressionValue {
    const lo = getLoByNameOrId(token as string, this.getAll());
    if (lo !== undefined) return new ExpressionEntity(lo);
    this.addError(`No ${this.label} found with the given Name or Id.`);
    return null;
  }

  private getAll(): readonly EntityObject[] {
    return this.source?.() ?? [];
  }
}

export class ObjFuncExpressionNode extends EntityFuncExpressionNode {
  readonly name = FUNC.OBJ;
  protected readonly label = "3D Object";
}

export class MatFuncExpressionNode extends EntityFuncExpressionNode {
  readonly name = FUNC.MAT;
  protected readonly label = "Material";
}

export class UIFuncExpressionNode extends EntityFuncExpressionNode {
  readonly name = FUNC.UI;
  protected readonly label = "UI";
}

export class VarFuncExpressionNode extends EntityFuncExpressionNode {
  readonly name = FUNC.VAR;
  protected readonly label = "Variable";
}

/** A function of an entity, or of each entity of a list. */
abstract class EntitiesFuncExpressionNode extends FunctionExpressionNode<EntityGetters> {
  protected abstract computeFor(
    entity: ExpressionEntity | null,
    values: readonly ExpressionValue[],
  ): ExpressionValue;

  override getLintForArgIdx(argIdx: number): readonly string[] {
    return argIdx === 0 ? SELECTOR_FUNCS : [];
  }

  protected compute(values: readonly ExpressionValue[]): ExpressionValue {
    const [target] = values;
    const computeFor = (key: ExpressionValue) => this.computeFor(getEntityByKey(key, this.source), values);
    return isList(target) ? target.map(computeFor) : computeFor(target);
  }
}

/** A property of an entity. */
export class GetFuncExpressionNode extends EntitiesFuncExpressionNode {
  readonly name = FUNC.GET;

  override getLintForArgIdx(argIdx: number): readonly string[] {
    if (argIdx !== 1) return super.getLintForArgIdx(argIdx);
    const target = this.args[0]?.value;
    const entity = getEntityByKey(isList(target) ? target[0] : target, this.source);
    return entity?.lo?.derivationKeys?.map(quote) ?? [];
  }

  protected computeFor(
    entity: ExpressionEntity | null,
    [, key]: readonly ExpressionValue[],
  ): ExpressionValue {
    if (entity === null || entity.lo === null) return undefined;
    try {
      if (entity.lo.deriveValueForExpression === undefined) throw new Error("Method not implemented.");
      return entity.lo.deriveValueForExpression(key as string) as ExpressionValue;
    } catch (error) {
      this.addError(`Error in accessing '${entity.type}' property. ${error}`);
      return undefined;
    }
  }
}

/** A step in the object tree. The resulting entities inherit the type of the starting one. */
abstract class TreeFuncExpressionNode extends EntitiesFuncExpressionNode {
  /** The word for an entity in error messages. */
  protected abstract readonly entityLabel: string;
  /** The end of the error message for items that are in no tree. */
  protected abstract readonly outsideTree: string;
  protected abstract step(node: ObjectNode, type: EXPRESSION_ENTITY_TYPE | null): ExpressionValue;

  protected computeFor(entity: ExpressionEntity | null): ExpressionValue {
    if (entity === null || entity.lo === null) {
      this.addError(`Error: The first argument of '${this.name}' must be a valid '${this.entityLabel}'.`);
    } else if (entity.lo instanceof ObjectNode) {
      return this.step(entity.lo, entity.type);
    } else {
      this.addError(
        `Error: The specified entity does not support the '${this.name}' method and cannot have ${this.outsideTree}. Please provide an entity that supports parent-child relationships.`,
      );
    }
    return undefined;
  }
}

export class ParentOfFuncExpressionNode extends TreeFuncExpressionNode {
  readonly name = FUNC.PARENT_OF;
  protected readonly entityLabel = "Entity";
  protected readonly outsideTree = "a parent";

  protected step(node: ObjectNode, type: EXPRESSION_ENTITY_TYPE | null): ExpressionValue {
    return new ExpressionEntity(node.getParent(), type);
  }
}

export class ChildrenOfFuncExpressionNode extends TreeFuncExpressionNode {
  readonly name = FUNC.CHILDREN_OF;
  protected readonly entityLabel = "ExpressionEntity";
  protected readonly outsideTree = "children";

  protected step(node: ObjectNode, type: EXPRESSION_ENTITY_TYPE | null): ExpressionValue {
    return node.getChildren().map((child) => new ExpressionEntity(child, type));
  }
}

/** The object that owns the expression. */
export class SelfFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.SELF;

  protected compute(): ExpressionValue {
    return new ExpressionEntity(this.context.self);
  }
}

/** The object that triggered the running interaction. */
export class TriggerFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.TRIGGER;

  protected compute(): ExpressionValue {
    if (this.context.trigger) return new ExpressionEntity(this.context.trigger);
    this.addError("No trigger found!");
    return null;
  }
}

/** The length of the last frame, in seconds. */
export class GetDeltaTimeFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.DELTA_TIME;

  protected compute(): ExpressionValue {
    return QeltTime.deltaTime;
  }
}

/** Finds a key in one range of a data set and returns the value at the same index in another. */
export class XLookupFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.XLOOKUP;

  protected compute([, key, lookupRange, targetRange]: readonly ExpressionValue[]): ExpressionValue {
    const [table] = this.args;
    if (!(table instanceof IdentifierExpressionNode && table.identifier instanceof DataSet)) {
      this.addError("First argument is not a valid Dataset!");
      return null;
    }
    const lookup = this.resolveRange("Lookup", lookupRange, table.identifier);
    const target = this.resolveRange("Target", targetRange, table.identifier);
    if (this.hasErrors()) return null;
    if (lookup.length !== target.length) {
      this.addError(
        `${this.name}: Lookup range length (${lookup.length}) does not match target range length (${target.length}).`,
      );
      return null;
    }
    return target[lookup.indexOf(key)] ?? EXPRESSION_SEMANTIC_ERROR;
  }

  private resolveRange(label: string, range: ExpressionValue, dataSet: DataSet): readonly ExpressionValue[] {
    if (isList(range)) return range;
    if (typeof range !== "string") {
      this.addError(`"${label}" must be an array or a string column reference.`);
      return [];
    }
    const { start, end, context } = this;
    const reference = new LiteralExpressionNode(start, end, range, context);
    const index = new DataSetIndexExpressionNode(start, end, dataSet, reference, false, context);
    index.eval();
    this.addErrors(index.getErrors());
    if (isList(index.value)) return index.value;
    this.addError(`"${label}" did not resolve to a valid array.`);
    return [];
  }
}

/** Spreadsheet reference: a column, a row or both and, after a colon, the same for the end of a range. */
const REFERENCE = /^([A-Z]*)(\d*)(?::([A-Z]*)(\d*))?$/;

/** A cell, a column, a row or a range of a data set. */
export class DataSetIndexExpressionNode extends ExpressionNode {
  constructor(
    start: number,
    end: number,
    private dataSet: DataSet,
    private readonly index: ExpressionNode,
    private readonly allowDefaults: boolean,
    context: ExpressionContext,
  ) {
    super(start, end, EXP_TYPE.DATA_SET_INDEX, context);
    this.follow(this.getChildren());
  }

  getChildren(): readonly ExpressionNode[] {
    return [this.index];
  }

  override getIdentifiers(): EntityObject[] {
    return [...super.getIdentifiers(), this.dataSet];
  }

  equals(other: ExpressionNode): boolean {
    return (
      other instanceof DataSetIndexExpressionNode &&
      this.dataSet === other.dataSet &&
      this.index.equals(other.index)
    );
  }

  copy(other: DataSetIndexExpressionNode): this {
    this.dataSet = other.dataSet;
    this.index.copy(other.index);
    return this;
  }

  clone(): DataSetIndexExpressionNode {
    const { start, end, dataSet, index, allowDefaults, context } = this;
    return new DataSetIndexExpressionNode(start, end, dataSet, index.clone(), allowDefaults, context);
  }

  protected evalDef(): void {
    this.evalChildren();
    const index = this.index.value;
    if (index === null && !this.allowDefaults) this.addError('index is "null"');
    if (this.hasErrors()) return;
    if (typeof index === "string") this.result = this.read(index);
    else if (typeof index === "number") this.result = this.dataSet.getColumn(index);
    else this.addError("index must be string");
  }

  private read(reference: string): Cell | Cell[] | null {
    const match = REFERENCE.exec(reference);
    if (match === null) {
      this.addError("index is invalid");
      return null;
    }
    const [column, row] = [letterToNumber(match[1]), toPosition(match[2])];
    const [lastColumn, lastRow] = [letterToNumber(match[3]), toPosition(match[4])];
    if (lastColumn === null && lastRow === null) {
      if (column !== null && row !== null) return this.dataSet.getItem(column, row);
      if (column !== null) return this.dataSet.getColumn(column);
      if (row !== null) return this.dataSet.getRow(row);
    } else if (column !== null && row !== null && lastColumn !== null && lastRow !== null) {
      return this.dataSet.getRange(column, row, lastColumn + 1, lastRow + 1);
    }
    this.addError("index has invalid format");
    return null;
  }
}

function toPosition(row: string | undefined): number | null {
  return row ? Number(row) - 1 : null;
}

/** The position of a column: A is 0, Z 25, AA 26; null without letters. */
function letterToNumber(letters: string | undefined): number | null {
  if (!letters) return null;
  let number = 0;
  for (const letter of letters) number = number * 26 + Number.parseInt(letter, 36) - 9;
  return number - 1;
}
