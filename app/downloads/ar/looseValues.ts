/** Parsers for loosely typed settings, as users and older editors stored them. */

export function readNonEmptyString(value: unknown): string | undefined {
  if (typeof value !== "string") return undefined;
  const text = value.trim();
  // The group is optional, so the pattern matches empty text too: "", " null " and "Undefined" all
  // count as unset.
  return /^(?:null|undefined)?$/i.test(text) ? undefined : text;
}

export function parseBooleanish(value: unknown): boolean | undefined {
  // Other types go on unchanged and are compared strictly, so 2, null or an object gives undefined
  // and not a truthy guess.
  const text = typeof value === "string" ? value.trim().toLowerCase() : value;
  if (text === true || text === 1 || text === "true" || text === "1") return true;
  if (text === false || text === 0 || text === "false" || text === "0") return false;
  return undefined;
}

export function parseNumberish(value: unknown): number | undefined {
  // parseFloat reads the leading number, so "120px" gives 120; text without one gives NaN, which
  // the check below turns into undefined.
  const number = typeof value === "string" ? Number.parseFloat(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : undefined;
}

/** The properties that may hold an image URL, the most likely first. */
const IMAGE_MEMBERS = [
  "url",
  "src",
  "path",
  "href",
  "image",
  "imageUrl",
  "imageURL",
  "asset",
  "icon",
  "svg",
  "png",
  "jpg",
  "jpeg",
  "webp",
  "avif",
  "value",
];

/** The image reference in a value or in one of its properties. */
export function extractButtonImage(value: unknown): string | undefined {
  const text = readNonEmptyString(value);
  // Ends here for usable text and for whatever cannot have properties; in the second case the
  // result is undefined.
  if (text !== undefined || typeof value !== "object" || value === null) return text;
  for (const name of IMAGE_MEMBERS) {
    // Goes one level deep: a property counts only if it is text itself, so an object under "image"
    // is not followed.
    const image = readNonEmptyString((value as Readonly<Record<string, unknown>>)[name]);
    if (image !== undefined) return image;
  }
  if (!Array.isArray(value)) return undefined;
  // Entries are tried in order with the same rules, nested arrays included, and the first hit
  // wins.
  for (const element of value) {
    const image = extractButtonImage(element);
    if (image !== undefined) return image;
  }
  return undefined;
}

export function isLikelyArButtonImagePath(text: string): boolean {
  const path = text.trim().toLowerCase();
  // Has to come before the checks below, which would accept a model such as "/ar/data/chair.glb"
  // for its folder.
  if (/\.(?:usdz|glb|gltf)$/.test(path)) return false;
  return (
    path.includes("/ar/data/") ||
    path.startsWith("data:image/") ||
    /\.(?:svg|png|jpe?g|gif|webp|avif)$/.test(path)
  );
}

/** Searches a value recursively, last entries first. */
export function extractButtonImageDeep(value: unknown): string | undefined {
  const stack = [value];
  const seen = new Set<unknown>();
  while (stack.length > 0) {
    const next = stack.pop();
    // Keeps an object that contains itself from being searched forever, and repeated values from
    // being searched twice.
    if (seen.has(next)) continue;
    seen.add(next);
    const text = readNonEmptyString(next);
    // The search meets all sorts of settings, such as an alignment of "top-left", so here text
    // must also look like an image.
    if (text !== undefined && isLikelyArButtonImagePath(text)) return text;
    if (typeof next === "object" && next !== null) {
      for (const inner of Object.values(next)) stack.push(inner);
    }
  }
  return undefined;
}
