import { EXPRESSION_ENTITY_TYPE } from "../expressionEntity";
import { ExpressionInterpreter } from "../language/interpreter";
import type { Variable } from "../variable";

/** Returns a function that lets expressions read the variables of a scene that has nothing else. */
export function readVariables(variables: readonly Variable[]) {
  const interpreter = new ExpressionInterpreter();
  interpreter.setAllLosGetterCbMap(new Map([[EXPRESSION_ENTITY_TYPE.VARIABLE, () => variables]]));
  return <Formula extends { interpreter: ExpressionInterpreter }>(formula: Formula): Formula => {
    formula.interpreter = interpreter;
    return formula;
  };
}
