const ENTITIES: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
};

/** Builds markup from a template; what is inserted is text and can't add markup of its own. */
export function html(template: TemplateStringsArray, ...values: readonly unknown[]): string {
  return String.raw(
    { raw: template },
    ...values.map((value) => String(value).replace(/[&<>"']/g, (c) => ENTITIES[c])),
  );
}
