/*
 * Works out what can be suggested at a caret position in an expression, and which argument of
 * which call the caret is in. The expression turns the offset into a syntax node; that node or the
 * call around it supplies the labels. The argument is described as a chain that runs from the
 * innermost call outwards.
 */
import type { ArgumentInfo, Expression } from "../../expressions/expression";
import { EXP_TYPE, type ExpressionNode } from "../../expressions/language/expressionNode";
import { FunctionExpressionNode } from "../../expressions/language/functionNodes";

export interface Suggestion {
  readonly label: string;
  readonly type: "variable" | "dataset" | "function" | "keyword" | "string";
  readonly databaseId: string;
}

/** The argument that the caret is in, and through `arg` the arguments of the enclosing calls. */
export interface LintArgument {
  /** Whether no argument can follow this one. */
  readonly final: boolean;
  readonly min: number;
  readonly max: number;
  readonly name: string | null;
  readonly arg?: LintArgument;
}

export interface Lint {
  readonly refs: readonly Suggestion[];
  readonly arg: LintArgument | null;
  readonly type: "contextual" | "global";
  readonly hideSuggestions: boolean;
  readonly focusedNodeType: EXP_TYPE | undefined;
}

const asCall = (node: ExpressionNode | null | undefined) =>
  node instanceof FunctionExpressionNode ? node : null;

function describeArgument(
  node: ExpressionNode | null,
  idx: number,
  outer: ArgumentInfo | undefined,
): LintArgument {
  const call = asCall(node);
  const { min, max } = call?.getArgCountRange() ?? { min: 0, max: 0 };
  // Arguments count from 0, so with a maximum of 2 the argument at 1 is final and the one at 0 is
  // not. Without a call the range is 0 to 0 and nothing is final.
  const argument = { final: !!call && idx >= max - 1, min, max, name: call?.name ?? null };
  return outer ? { ...argument, arg: describeArgument(outer.callee, outer.idx, outer.argInfo) } : argument;
}

/** Returns the suggestions of the call around the caret or, without any, a "global" result whose `refs` are empty. */
export function getLintByOffset(expression: Expression, offset: number): Lint {
  const { node = null, isCall = false, isArgs = false, argInfo } = expression.getNodeByOffset(offset) ?? {};
  const isLiteral = node?.type === EXP_TYPE.LITERAL;
  const focusedNodeType = node?.type;

  let arg: LintArgument | null = null;
  // With the caret on a call itself, its first argument is described, and the enclosing call is
  // linked only if this call is an argument too.
  if (isCall) arg = describeArgument(node, 0, isArgs ? argInfo : undefined);
  else if (isArgs && argInfo) arg = describeArgument(argInfo.callee, argInfo.idx, argInfo.argInfo);

  const idx = argInfo?.idx ?? 0;
  const labels = asCall(isCall ? node : argInfo?.callee)?.getLintForArgIdx(idx) ?? [];
  // A literal gets past the first test without an argument, so `arg` can be null in a contextual
  // result as well.
  if ((!arg && !isLiteral) || labels.length === 0 || idx === -1) {
    return {
      refs: [],
      arg: null,
      type: "global",
      hideSuggestions: isLiteral || expression.isLiteral,
      focusedNodeType,
    };
  }
  // A label that starts with a quote is a string to insert as it stands; the others are taken as
  // functions.
  const refs = labels.map(
    (label): Suggestion => ({ label, type: /^["']/.test(label) ? "string" : "function", databaseId: label }),
  );
  return { refs, arg, type: "contextual", hideSuggestions: false, focusedNodeType };
}
