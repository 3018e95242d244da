import { Expression } from "../expressions/expression";
import { EXPRESSION_ENTITY_TYPE } from "../expressions/expressionEntity";
import type { EntityGetter } from "../expressions/language/entityFunctions";
import { FUNC } from "../expressions/language/functionNodes";
import { ExpressionInterpreter } from "../expressions/language/interpreter";
import type { Token } from "../expressions/language/tokenizer";
import { getLintByOffset, type Lint, type Suggestion } from "./editor/lintData";
import { getLintOutput, getParenthesisPairSum, type LintChoice, type LintOutput } from "./editor/lintOutput";
import type { SceneLibrary } from "./sceneLibrary";

export interface LintData extends Lint {
  getOutput(choice: Omit<LintChoice, "data">): LintOutput;
}

/** What holds formulas. */
export interface ExpressionOwner {
  getExpressions(): readonly Expression[];
  /** Declared by owners that create expressions later, which get the interpreter too. */
  setInterpreter?(interpreter: ExpressionInterpreter): unknown;
}

/** Exposes a scene to the expression language, and to editors that complete expressions. */
export class ExpressionHelper {
  /** Evaluates the formulas of the scene. */
  readonly interpreter = new ExpressionInterpreter();

  constructor(private readonly library: SceneLibrary) {}

  /** Gives the interpreter the scene's names, and to all that has formulas and joins the scene the interpreter. */
  bindInterpreter(): void {
    const { library } = this;
    const { background } = library.rendererSettings;
    for (const owner of [library.groundPlane, background, background.imageOptions]) this.adopt(owner);
    library.uiLibrary.sigUIAdded.connect(this.adopt, this);
    library.materials.sigMaterialAdded.connect(this.adopt, this);
    library.interactions.sigInteractionAdded.connect(this.adopt, this);
    library.transformationStates.sigTransformationStateAdded.connect(this.adopt, this);
    this.interpreter.setAllLosGetterCbMap(
      new Map<EXPRESSION_ENTITY_TYPE, EntityGetter>([
        [EXPRESSION_ENTITY_TYPE.OBJECT_3D, () => library.getAllRecursive()],
        [EXPRESSION_ENTITY_TYPE.UI, () => library.uiLibrary.getAllRecursive()],
        [EXPRESSION_ENTITY_TYPE.MATERIAL, () => library.materials.getAll()],
        [EXPRESSION_ENTITY_TYPE.VARIABLE, () => library.variableLibrary.getAll()],
        [EXPRESSION_ENTITY_TYPE.DATASET, () => library.dataSetLibrary.getAll()],
      ]),
    );
  }

  /** The owner's formulas resolve names in this scene from their next interpretation. */
  adopt(owner: ExpressionOwner): void {
    if (owner.setInterpreter) owner.setInterpreter(this.interpreter);
    else for (const expression of owner.getExpressions()) expression.setInterpreter(this.interpreter);
  }

  /** Returns what to suggest for the caret at a character offset. */
  getLintData(expression = new Expression({ input: "0" }), offset = 0): LintData {
    expression.interpreter = this.interpreter;
    expression.sigChange.freeze();
    try {
      expression.interpret();
    } finally {
      expression.sigChange.unfreeze();
    }
    const lint = getLintByOffset(expression, offset);
    const data: LintData = {
      ...lint,
      refs: lint.type === "global" ? this.getGlobalRefs() : lint.refs,
      getOutput: (choice) => this.getLintOutput({ ...choice, data }),
    };
    return data;
  }

  getLintOutput(choice: LintChoice): LintOutput {
    return getLintOutput(choice);
  }

  /** The suggestions outside of any function's arguments. */
  getGlobalRefs(): Suggestion[] {
    const entities = (
      type: Suggestion["type"],
      all: readonly { getName(): string; readonly databaseId: string }[],
    ) =>
      all.map((entity) => ({
        label: entity.getName().replaceAll(" ", ""),
        type,
        databaseId: entity.databaseId,
      }));
    const words = (type: Suggestion["type"], all: readonly string[]) =>
      all.map((label) => ({ label, type, databaseId: label }));
    return [
      ...entities("variable", this.library.variableLibrary.getAll()),
      ...entities("dataset", this.library.dataSetLibrary.getAll()),
      ...words("function", Object.values(FUNC)),
      ...words("keyword", ["true", "false"]),
    ];
  }

  getParenthesisPairSum(tokens: readonly Token[]): number {
    return getParenthesisPairSum(tokens);
  }
}
