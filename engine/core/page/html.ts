const ENTITIES: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
};

/** Builds markup from a template literal, escaping the inserted values. */
export function html(template: TemplateStringsArray, ...values: readonly unknown[]): string {
  return String.raw(
    { raw: template },
    ...values.map((value) => String(value).replace(/[&<>"']/g, (c) => ENTITIES[c])),
  );
}
