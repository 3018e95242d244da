/** How many elements a drawing may have with all copies. More block the page for seconds. */
const MAX_ELEMENTS = 500_000;
/** What can hold a drawing that isn't seen here: declared text, escapes, and URLs with data other than pixels and fonts. */
const HIDING_PLACE =
  /<!ENTITY|\\|\0|data:(?!image\/(?:png|jpe?g|gif|webp|avif)|font|application\/(?:x-)?font)/i;

/**
 * Whether the browser can show an SVG image in time. Copies may hold copies, so a kilobyte can stop the page for ever.
 * Images from the web are judged by the worst that so many copies could make.
 */
export function isQuickDrawing(svg: string): boolean {
  const text = svg
    .replace(/&#(?:x([\da-f]{1,6})|(\d{1,7}));/gi, (_, hex, decimal) =>
      String.fromCharCode(hex ? Number.parseInt(hex, 16) : Number(decimal)),
    )
    .replace(/[\t\n\r]/g, ""); // URLs leave them out
  const copies = svg.match(/[<:]use[\s/>]/g)?.length ?? 0;
  const elements = svg.split("<").length;
  return !HIDING_PLACE.test(text) && elements * 3 ** (copies / 3) <= MAX_ELEMENTS;
}

/** Whether an image element may load a URL. Only data URLs can be judged; others are. */
export function isQuickImageUrl(url: string): boolean {
  if (!URL.canParse(url)) return true;
  const { protocol, href, hash } = new URL(url); // without the white space that URLs leave out
  const comma = href.indexOf(",");
  const type = href.slice(protocol.length, comma);
  if (protocol !== "data:" || !/^\s*image\/svg/i.test(type)) return true;
  const data = href
    .slice(comma + 1, href.length - hash.length)
    .replace(/%([\da-f]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));
  try {
    return isQuickDrawing(/;\s*base64\s*$/i.test(type) ? atob(data) : data);
  } catch {
    return false;
  }
}
