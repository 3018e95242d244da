/** Opens the browser's file picker. Resolves to no files when the user closes it. */
export function pickFiles(extensions: readonly string[], { multiple = false } = {}): Promise<File[]> {
  const input = document.createElement("input");
  input.type = "file";
  input.multiple = multiple;
  input.accept = extensions.map((extension) => `.${extension}`).join(",");
  input.hidden = true;
  document.body.append(input); // iOS reports no choice of an input outside the page
  return new Promise<File[]>((resolve) => {
    input.addEventListener("change", () => resolve([...(input.files ?? [])]));
    input.addEventListener("cancel", () => resolve([]));
    input.click();
  }).finally(() => input.remove());
}
