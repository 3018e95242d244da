// User input, as parts of expressions. Template strings may hold expressions between "${" and "}", and the
// language has no escape sequences.

import { sanitizeNumericExpressionInput } from "../core/values/numericInput";
import { type ExpressionValue, isList } from "./expressionValue";

/** Wraps a string in a template string. */
export function wrapTemplateExp(text: string): string {
  return `\`${text}\``;
}

/** The content of a template string; any other string, or a missing one, is returned unchanged. */
export function unwrapTemplateExp<Text extends string | null | undefined>(text: Text): Text | string {
  return text?.startsWith("`") && text.endsWith("`") ? text.slice(1, -1) : text;
}

/** Returns an expression that evaluates to exactly this string. */
export function toTextLiteral(text: string): string {
  if (!text.includes('"')) return `"${text}"`;
  const quoted = text.replace(/`|\$\{/g, (mark) => (mark === "`" ? `\${"\`"}` : `\${"$"}{`));
  return wrapTemplateExp(quoted);
}

/** An expression with exactly this value, which may stand for a name in any formula; null where there is none. */
export function toLiteral(value: ExpressionValue): string | null {
  if (typeof value === "string") return toTextLiteral(value);
  if (typeof value === "boolean") return String(value);
  if (typeof value === "number" && Number.isFinite(value)) {
    const digits = sanitizeNumericExpressionInput(value);
    return value < 0 ? `(${digits})` : digits;
  }
  const items = isList(value) ? value.map(toLiteral) : [null];
  return items.includes(null) ? null : `[${items.join(", ")}]`;
}
