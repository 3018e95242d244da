/**
 * Returns the URL that a frame may load for a string from a scene: a web URL, or none. Others, such as
 * "javascript:" ones, would run in the page itself.
 */
export function toFrameUrl(text: string): string {
  const url = text.trim().replace(/^\/\//, "https://");
  return URL.canParse(url) && /^https?:$/.test(new URL(url).protocol) ? url : "";
}
