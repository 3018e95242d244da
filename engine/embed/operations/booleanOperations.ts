/*
 * Reads and changes boolean operators and the operation assigned to each operand. The operator is
 * looked up in the whole library and must be of the right class, while an operand is sought among
 * the operator's direct children first. Changes are followed by a render request, which the
 * getters don't need.
 */
import { BooleanOperator } from "../../modifiers/mesh/boolean/booleanOperator";
import type { ApiContext, ObjectRequest } from "../apiContext";
import { findObject, requireObject } from "../lookups";

interface OperandRequest {
  readonly booleanNameOrId: string;
  readonly childNameOrId: string;
}

/**
 * Throws both for an unknown object and for one of another class, so callers can use the result
 * without a test.
 */
function requireOperator({ app }: ApiContext, nameOrId: string): BooleanOperator {
  const object = requireObject(app.library, nameOrId);
  if (!(object instanceof BooleanOperator)) throw new Error("Object is not a boolean operator.");
  return object;
}

/** Operands of different operators often share a name. */
const findOperand = (operator: BooleanOperator, name: string) =>
  operator.children.find((child) => child.getName() === name);

export const booleanOperations = {
  getBooleanEnabled: (context: ApiContext, { objectNameOrId }: ObjectRequest) =>
    requireOperator(context, objectNameOrId).isTurnedOn(),

  setBooleanEnabled(
    context: ApiContext,
    { objectNameOrId, enabled }: ObjectRequest<{ enabled: boolean }>,
  ): void {
    requireOperator(context, objectNameOrId).setTurnedOn(enabled);
    context.app.renderer.requestRender();
  },

  getBooleanChildOperation(context: ApiContext, { booleanNameOrId, childNameOrId }: OperandRequest) {
    const operator = requireOperator(context, booleanNameOrId);
    // A child's name goes before the library lookup. If two operators each have a "Box", a
    // library-wide search by name could return the other one's. The fallback also accepts database
    // ids.
    const child = findOperand(operator, childNameOrId) ?? findObject(context.app.library, childNameOrId);
    // Operations are looked up by database id, not by name. If no object is found, the result is
    // null and nothing is thrown, unlike in the setter.
    return child && operator.getOperatorOfChild(child.getDatabaseId());
  },

  setBooleanChildOperation(
    context: ApiContext,
    request: OperandRequest & { readonly operation: "Subtract" | "Intersection" | "Union" },
  ): void {
    const { booleanNameOrId, childNameOrId, operation } = request;
    const operator = requireOperator(context, booleanNameOrId);
    const child = findOperand(operator, childNameOrId) ?? requireObject(context.app.library, childNameOrId);
    // By now both lookups have succeeded, so a request with an unknown name changes nothing.
    operator.refreshChildrenOperator(child.getDatabaseId(), operation);
    context.app.renderer.requestRender();
  },
};
