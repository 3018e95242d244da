import type { LibraryObject } from "../core/model/libraryObject";

/** The kinds of scene items that expressions can name. */
export const EXPRESSION_ENTITY_TYPE = {
  OBJECT_3D: "OBJECT_3D",
  UI: "UI",
  MATERIAL: "MATERIAL",
  TEXTURE: "TEXTURE",
  INTERACTION: "INTERACTION",
  TRIGGER: "TRIGGER",
  CONDITION: "CONDITION",
  ACTION: "ACTION",
  VARIABLE: "VARIABLE",
  DATASET: "DATASET",
} as const;
export type EXPRESSION_ENTITY_TYPE = (typeof EXPRESSION_ENTITY_TYPE)[keyof typeof EXPRESSION_ENTITY_TYPE];

/** What expressions use of a scene's objects, as far as a class offers it. */
export interface EntityObject extends LibraryObject {
  getName?(): string | null | undefined;
  /** The properties that `deriveValueForExpression` supports. */
  readonly derivationKeys?: readonly string[];
  /** Throws for a property that the class doesn't support. */
  deriveValueForExpression?(key: string): unknown;
}

/** What a class declares to be an entity; its subclasses inherit it. */
export interface EntityClass {
  readonly entityType?: EXPRESSION_ENTITY_TYPE;
}

/** The entity type of an object's class; null when neither the class nor a base of it has one. */
export function getEntityType(lo: EntityObject | null | undefined): EXPRESSION_ENTITY_TYPE | null {
  return (lo?.constructor as EntityClass | undefined)?.entityType ?? null;
}

/** A scene item as a value inside an expression. */
export class ExpressionEntity {
  readonly lo: EntityObject | null;
  readonly type: EXPRESSION_ENTITY_TYPE | null;

  constructor(lo?: EntityObject | null, type?: EXPRESSION_ENTITY_TYPE | null) {
    this.lo = lo ?? null;
    this.type = type ?? getEntityType(lo);
  }

  toString(): string {
    return this.lo?.getName?.() ?? "#Unknown Entity#";
  }
}
