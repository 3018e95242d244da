/*
 * Implements the built-in functions of the expression language as tree nodes that share one
 * evaluation path. `evalDef` evaluates the arguments, checks their number and then their types
 * against `SIGNATURES`, and only then hands the plain values to the `compute` of the concrete
 * class. A `compute` that rejects its input adds an error and returns null; the base class then
 * replaces that null with the semantic error value. EVAL also relies on static counters, since the
 * strings it evaluates build trees of their own.
 */
import { convertHSBToRGB, convertHSLToRGB } from "../../core/math/colorMath";
import { clamp01 } from "../../core/math/scalars";
import { type ExpressionValue, isList, toText } from "../expressionValue";
import { EXP_TYPE, type ExpressionContext, ExpressionNode } from "./expressionNode";
import { MAX_DEPTH } from "./parser";

/** The built-in functions, in the order in which editors propose them. */
export const FUNC = {
  ROUND: "ROUND",
  RAND: "RAND",
  LEN: "LEN",
  IF: "IF",
  EVAL: "EVAL",
  NUMBER: "NUMBER",
  DOT: "DOT",
  CROSS: "CROSS",
  MAGNITUDE: "MAGNITUDE",
  NORMALIZE: "NORMALIZE",
  LERP: "LERP",
  RGB: "RGB",
  HSL: "HSL",
  HSB: "HSB",
  GET: "GET",
  OBJ: "OBJ",
  MAT: "MAT",
  UI: "UI",
  VAR: "VAR",
  SELF: "SELF",
  TRIGGER: "TRIGGER",
  PARENT_OF: "PARENT_OF",
  CHILDREN_OF: "CHILDREN_OF",
  DELTA_TIME: "DELTA_TIME",
  XLOOKUP: "XLOOKUP",
} as const;
export type FUNC = (typeof FUNC)[keyof typeof FUNC];

/** The type of each argument, as `typeof` names it. */
export type Signature = readonly ("any" | "number" | "string" | "object")[];

/** All signatures of one function are of the same length; a function without any takes no arguments. */
const SIGNATURES: Readonly<Record<FUNC, readonly Signature[]>> = {
  ROUND: [["any", "number"]],
  RAND: [],
  LEN: [["any"]],
  IF: [["any", "any", "any"]],
  EVAL: [["string"], ["object"]],
  NUMBER: [["any"]],
  DOT: [["any", "any"]],
  CROSS: [["any", "any"]],
  MAGNITUDE: [["any"]],
  NORMALIZE: [["any"]],
  LERP: [["any", "any", "number"]],
  RGB: [["number", "number", "number"]],
  HSL: [["number", "number", "number"]],
  HSB: [["number", "number", "number"]],
  GET: [
    ["object", "string"],
    ["string", "string"],
  ],
  OBJ: [["string"]],
  MAT: [["string"]],
  UI: [["string"]],
  VAR: [["string"]],
  SELF: [],
  TRIGGER: [],
  PARENT_OF: [["object"], ["string"]],
  CHILDREN_OF: [["object"], ["string"]],
  DELTA_TIME: [],
  XLOOKUP: [
    ["object", "string", "string", "string"],
    ["object", "string", "object", "object"],
    ["object", "number", "object", "object"],
  ],
};

/**
 * `clone` creates the concrete class through this type, so a subclass has to keep these five
 * constructor parameters in this order.
 */
type Constructor<Source> = new (
  start: number,
  end: number,
  args: readonly ExpressionNode[],
  context: ExpressionContext,
  source: Source,
) => FunctionExpressionNode<Source>;

/** A call of a built-in function. `Source` is what the function reads besides its arguments. */
export abstract class FunctionExpressionNode<Source = void> extends ExpressionNode {
  abstract readonly name: FUNC;

  constructor(
    start: number,
    end: number,
    protected args: readonly ExpressionNode[],
    context: ExpressionContext,
    protected readonly source: Source,
  ) {
    super(start, end, EXP_TYPE.FUNCTION, context);
    // From here on, a successful evaluation of an argument evaluates this call again, which is how
    // a changed variable reaches the root.
    this.follow(args);
  }

  /** Returns the value, or adds errors. Runs only when the arguments passed all checks. */
  protected abstract compute(values: readonly ExpressionValue[]): ExpressionValue;

  getChildren(): readonly ExpressionNode[] {
    return [...this.args];
  }

  /** Whether an offset into the input is inside the parentheses. */
  isPosInsideArgList(pos: number): boolean {
    // Assumes that the parenthesis directly follows the name: for ROUND starting at 0, the first
    // offset inside is 6.
    return this.start + this.name.length + 1 <= pos && pos <= this.end - 1;
  }

  /** What an editor may suggest for an argument: function names and quoted strings. */
  getLintForArgIdx(_argIdx: number): readonly string[] | null {
    return null;
  }

  /** The fewest and the most arguments that the function takes. */
  getArgCountRange(): { readonly min: number; readonly max: number } {
    // The first signature speaks for all of them: XLOOKUP has three and gives 4 and 4, while SELF
    // has none and gives 0 and 0.
    const count = SIGNATURES[this.name][0]?.length ?? 0;
    return { min: count, max: count };
  }

  /** The signatures that fit the current values of the arguments. */
  getPossibleArgTypes(): Set<Signature> {
    // Compares by `typeof`, so lists, entities and null all count as "object". Only the arguments
    // present are tested, so an incomplete call still matches every signature that begins with
    // these types.
    const fits = (signature: Signature) =>
      this.args.every(({ value }, i) => signature[i] === "any" || signature[i] === typeof value);
    return new Set(SIGNATURES[this.name].filter(fits));
  }

  equals(other: ExpressionNode): boolean {
    return (
      other instanceof FunctionExpressionNode &&
      this.name === other.name &&
      this.args.every((arg, i) => i < other.args.length && arg.equals(other.args[i]))
    );
  }

  copy(other: FunctionExpressionNode<Source>): this {
    this.args = other.args;
    this.follow(this.args);
    return this;
  }

  clone(): FunctionExpressionNode<Source> {
    const { start, end, args, context, source } = this;
    return new (this.constructor as Constructor<Source>)(start, end, [...args], context, source);
  }

  protected evalDef(): void {
    // The result is ignored on purpose: a wrong number of arguments is then reported together with
    // the errors of the arguments themselves.
    this.evalChildren();
    if (this.args.length === 0) {
      if (SIGNATURES[this.name].length > 0) {
        this.addError(`${this.name}: This function cannot be called without arguments.`);
      }
    } else {
      this.checkNumberOfArgs();
      // A failed argument holds the semantic error string as its value, so checking types after an
      // error would compare against "string" and add a misleading message.
      if (!this.hasErrors()) this.checkTypesOfArgs();
    }
    // `compute` may still add errors here; `eval` looks for them afterwards and overwrites the
    // result.
    if (!this.hasErrors()) this.setBoundedResult(this.compute(this.args.map(({ value }) => value)));
  }

  private checkNumberOfArgs(): void {
    const signatures = SIGNATURES[this.name];
    const given = this.args.length;
    // A function without signatures gets here only when it was given arguments, as in SELF(1),
    // where 1 differs from 0.
    const expected = signatures.length === 0 ? 0 : signatures[0].length;
    if (given === expected) return;
    const detail =
      signatures.length === 1
        ? `Recieved ${given} but ${expected} is expected.`
        : `This function expects ${expected}-${expected} arguments`;
    this.addError(`${this.name}: Insufficient number of arguments! ${detail}`);
  }

  private checkTypesOfArgs(): void {
    // One matching overload is enough. XLOOKUP with a number as its key, for example, passes only
    // if both ranges are of type "object", because the overload with string ranges wants a string
    // key.
    if (this.getPossibleArgTypes().size > 0) return;
    const given = JSON.stringify(this.args.map(({ value }) => typeof value));
    const signatures = JSON.stringify(SIGNATURES[this.name]);
    this.addError(
      `${this.name}: No overload can be found with the specified types: ${given}. Choose from the following: ${signatures}`,
    );
  }
}

type Vector = readonly number[];

/**
 * An empty list passes as well, so MAGNITUDE of an empty list is 0 and not an error.
 */
export function isVector(value: ExpressionValue): value is Vector {
  return isList(value) && value.every((element) => typeof element === "number");
}

/**
 * Expects `b` to be at least as long as `a`; a missing element would turn the sum into NaN.
 * Callers either compare the lengths first or pass the same vector twice.
 */
function dot(a: Vector, b: Vector): number {
  return a.reduce((sum, element, i) => sum + element * b[i], 0);
}

export class RoundFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.ROUND;

  protected compute([value, digits]: readonly ExpressionValue[]): ExpressionValue {
    // With 2 digits the factor is 100, so 1.234 becomes 123.4, then 123, then 1.23. Negative
    // digits round to tens and above: -1 turns 14 into 10. Halves go up, so -2.5 with 0 digits
    // gives -2.
    const factor = 10 ** (digits as number);
    const round = (number: number) => Math.round(number * factor) / factor;
    if (typeof value === "number") return round(value);
    if (isVector(value)) return value.map(round);
    this.addError(`${this.name}: Argument in position 0 must be a number or an array of numbers!`);
    return null;
  }
}

export class RandFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.RAND;

  protected compute(): ExpressionValue {
    return Math.random();
  }
}

export class LenFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.LEN;

  protected compute([value]: readonly ExpressionValue[]): ExpressionValue {
    // Strings are measured in UTF-16 units, so many emoji count as 2 or more.
    if (typeof value === "string" || isList(value)) return value.length;
    this.addError(`${this.name}: Argument in position 0 must be a string or an array!`);
    return null;
  }
}

export class IfFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.IF;

  protected compute([condition, then, otherwise]: readonly ExpressionValue[]): ExpressionValue {
    // Both branches were evaluated before this point, so an error in the branch not chosen fails
    // the call too. The condition follows JavaScript truthiness: 0, NaN, null and an empty string
    // choose the last argument, but an empty list chooses the second.
    return condition ? then : otherwise;
  }
}

/** Parses and evaluates a string. */
export type InterpretCallback = (
  text: string,
  allowDefaults: boolean,
  context: ExpressionContext,
) => ExpressionNode;

/** The maximum nesting depth of evaluated strings. */
const MAX_NESTED_TEXTS = 32;
/** The limit on the work of an expression that evaluates strings. */
const MAX_EVALUATIONS = 100_000;
/** So many characters of an evaluated string count as one evaluation. */
const CHARACTERS_PER_EVALUATION = 10;

/**
 * The value of a string parsed as an expression. Errors inside it show in the value and are not propagated. Strings
 * can refer to themselves, even several times, so depth and work are limited.
 */
export class EvalFuncExpressionNode extends FunctionExpressionNode<InterpretCallback> {
  /**
   * Shared by all EVAL nodes, because each nested string is parsed into new nodes that could not
   * see a counter kept on an instance.
   */
  private static nestedTexts = 0;

  readonly name = FUNC.EVAL;

  protected compute([value]: readonly ExpressionValue[]): ExpressionValue {
    const text = toText(value);
    // Charged before the limits are tested, so a long string is refused before it is parsed: 1,000
    // characters cost as much as 100 evaluations. The count starts again only when an outermost
    // evaluation begins, so the nodes of nested strings add to the same total.
    ExpressionNode.evaluations += text.length / CHARACTERS_PER_EVALUATION;
    if (
      EvalFuncExpressionNode.nestedTexts === MAX_NESTED_TEXTS ||
      ExpressionNode.depth > MAX_DEPTH ||
      ExpressionNode.evaluations > MAX_EVALUATIONS
    ) {
      this.addError(`${this.name}: The text is too long or leads to too many further texts!`);
      return null;
    }
    EvalFuncExpressionNode.nestedTexts++;
    // The inner tree gets a copy of the context. Setting `temporary` on the shared object would
    // make `ReaderList` drop the nodes of the outer tree as well.
    try {
      // Nothing listens to the inner tree, so changes need not find it.
      return this.source(text, false, { ...this.context, temporary: true }).value;
    } finally {
      // Has to run even when parsing throws; otherwise the count would stay raised and later EVAL
      // calls would reach the nesting limit too early.
      EvalFuncExpressionNode.nestedTexts--;
    }
  }
}

export class ToNumberFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.NUMBER;

  protected compute([value]: readonly ExpressionValue[]): ExpressionValue {
    // Text that is not numeric gives NaN and no error; null gives 0.
    return Number(value);
  }
}

/** A function of two vectors of one length. */
abstract class VectorPairFuncExpressionNode extends FunctionExpressionNode {
  /**
   * Called only with number lists of equal length, so implementations can index both without
   * checks.
   */
  protected abstract combine(a: Vector, b: Vector): ExpressionValue;

  protected compute([a, b]: readonly ExpressionValue[]): ExpressionValue {
    if (isVector(a) && isVector(b)) {
      if (a.length === b.length) return this.combine(a, b);
      this.addError(`${this.name}: Arrays must have same length!`);
      return null;
    }
    // Goes through both arguments so that one evaluation reports each wrong position.
    [a, b].forEach((value, i) => {
      if (isVector(value)) return;
      this.addError(`${this.name}: Argument in position ${i} must be an array of numbers!`);
    });
    return null;
  }
}

export class DotFuncExpressionNode extends VectorPairFuncExpressionNode {
  readonly name = FUNC.DOT;

  protected combine(a: Vector, b: Vector): ExpressionValue {
    return dot(a, b);
  }
}

export class CrossFuncExpressionNode extends VectorPairFuncExpressionNode {
  readonly name = FUNC.CROSS;

  protected combine(a: Vector, b: Vector): ExpressionValue {
    // One 2 by 2 determinant. Two dimensions need just one, so [1, 2] and [3, 4] give the number 1
    // * 4 - 2 * 3 = -2; in three, [1, 0, 0] and [0, 1, 0] give [0, 0, 1].
    const component = (i: number, j: number) => a[i] * b[j] - a[j] * b[i];
    if (a.length === 2) return component(0, 1);
    if (a.length === 3) return [component(1, 2), component(2, 0), component(0, 1)];
    this.addError(`${this.name}: Arrays must have length 2 or 3!`);
    return null;
  }
}

/** A function of one vector. */
abstract class VectorFuncExpressionNode extends FunctionExpressionNode {
  protected abstract map(vector: Vector): ExpressionValue;

  protected compute([value]: readonly ExpressionValue[]): ExpressionValue {
    if (isVector(value)) return this.map(value);
    this.addError(`${this.name}: Argument in position 0 must be an array of numbers!`);
    return null;
  }
}

export class MagnitudeFuncExpressionNode extends VectorFuncExpressionNode {
  readonly name = FUNC.MAGNITUDE;

  protected map(vector: Vector): ExpressionValue {
    return Math.sqrt(dot(vector, vector));
  }
}

export class NormalizeFuncExpressionNode extends VectorFuncExpressionNode {
  readonly name = FUNC.NORMALIZE;

  protected map(vector: Vector): ExpressionValue {
    const magnitude = Math.sqrt(dot(vector, vector));
    // [3, 4] has magnitude 5 and becomes [0.6, 0.8]. A vector of zeros gives NaN in each element,
    // as 0 / 0 does.
    return vector.map((element) => element / magnitude);
  }
}

/** Interpolates numbers and vectors; a number is broadcast to the length of a vector. */
export class LerpFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.LERP;

  protected compute([a, b, t]: readonly ExpressionValue[]): ExpressionValue {
    [a, b].forEach((value, i) => {
      if (typeof value === "number" || isVector(value)) return;
      this.addError(`${this.name}: Argument in position ${i} must be a number or an array of numbers!`);
    });
    if (this.hasErrors()) return null;
    // The cast holds because the loop above has checked the first two values and the signature
    // requires a number for the third.
    const [from, to, weight] = [a, b, t] as [number | Vector, number | Vector, number];
    // The weight is not clamped: from 10 to 20, 0.25 gives 7.5 + 5 = 12.5, and 1.5 goes past the
    // end to 25.
    const lerp = (x: number, y: number) => x * (1 - weight) + y * weight;
    if (typeof from === "number") {
      return typeof to === "number" ? lerp(from, to) : to.map((element) => lerp(from, element));
    }
    if (typeof to === "number") return from.map((element) => lerp(element, to));
    if (from.length === to.length) return from.map((element, i) => lerp(element, to[i]));
    this.addError(`${this.name}: Arrays must have same length!`);
    return null;
  }
}

export class RGBFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.RGB;

  protected compute(values: readonly ExpressionValue[]): ExpressionValue {
    // Clamps to 0 to 255 before scaling to 0 to 1, so 51 becomes 0.2 and 300 becomes 1. The
    // signature has already ensured three numbers.
    return (values as Vector).map((component) => Math.min(Math.max(component, 0), 255) / 255);
  }
}

export class HSLFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.HSL;

  protected compute(values: readonly ExpressionValue[]): ExpressionValue {
    const [hue, saturation, lightness] = values as Vector;
    // Hue is clamped and does not wrap around: 420 is treated like 360, not like 60.
    return convertHSLToRGB(clamp01(hue / 360), clamp01(saturation / 100), clamp01(lightness / 100));
  }
}

export class HSBFuncExpressionNode extends FunctionExpressionNode {
  readonly name = FUNC.HSB;

  protected compute(values: readonly ExpressionValue[]): ExpressionValue {
    const [hue, saturation, brightness] = values as Vector;
    // Unlike in HSL, the components are passed on without scaling or clamping, so their ranges are
    // left to the conversion.
    return convertHSBToRGB({ hue, saturation, brightness }, true);
  }
}
