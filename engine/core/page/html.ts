import { escapeHtml } from "../../../shared/escapeHtml";

/** Builds markup from a template literal, escaping the inserted values. */
export function html(template: TemplateStringsArray, ...values: readonly unknown[]): string {
  return String.raw({ raw: template }, ...values.map((value) => escapeHtml(String(value))));
}
