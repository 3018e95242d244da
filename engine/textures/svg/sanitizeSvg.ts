import createDOMPurify, { type DOMPurify } from "dompurify";

/**
 * CSS functions whose URL isn't a part of the drawing or data, those with several URLs, and the
 * import of other sheets.
 */
const EXTERNAL_URL = /\b(?:image-set\([^;{}]*|(?:url|src|image)\(\s*["']?(?!["'\s#]|data:)[^)]*\)?)/gi;
const IMPORT = /@import\b(?:"[^"]*"|'[^']*'|[^;"'])*;?/gi;

function removeExternalUrls(css: string): string {
  // A backslash can spell any letter of a function. Removing a part must not join its neighbours into one either.
  return css.replaceAll("\\", "").replace(EXTERNAL_URL, "none").replace(IMPORT, " ");
}

function removeOutsideLinks(element: Element): void {
  if (element.localName === "style") element.textContent = removeExternalUrls(element.textContent);
  for (const attribute of [...element.attributes]) {
    const { localName, value } = attribute;
    if (localName === "href" && !/^(?:#|data:)/.test(value)) element.removeAttributeNode(attribute);
    else if (value.includes("(")) attribute.value = removeExternalUrls(value);
  }
}

let purifier: DOMPurify | null = null;

function getPurifier(): DOMPurify {
  if (purifier === null) {
    purifier = createDOMPurify(window); // an instance of its own, for the hook
    purifier.addHook("afterSanitizeAttributes", removeOutsideLinks);
  }
  return purifier;
}

/** A copy of an SVG that is safe to insert into the page: it runs nothing and loads nothing. */
export function sanitizeSvg(svg: SVGSVGElement): SVGSVGElement {
  const fragment = getPurifier().sanitize(svg, {
    USE_PROFILES: { svg: true, svgFilters: true },
    ADD_TAGS: ["use"],
    SANITIZE_DOM: false, // it would drop ids that are only dangerous on forms and frames
    RETURN_DOM_FRAGMENT: true,
  });
  const copy = fragment?.querySelector("svg");
  if (!copy) throw new Error("The drawing holds nothing that is safe to show");
  copy.remove();
  return copy;
}
