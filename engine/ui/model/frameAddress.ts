/**
 * The address that a frame may load out of a text that a scene brings: one of the web, else none. Others, such as
 * "javascript:" ones, would run in the page itself.
 */
export function toFrameAddress(text: string): string {
  const address = text.trim().replace(/^\/\//, "https://");
  return URL.canParse(address) && /^https?:$/.test(new URL(address).protocol) ? address : "";
}
