const SAFE_PROTOCOLS = ["http:", "https:", "mailto:", "tel:"];

/** Opens a URL from a project in a new browsing context. Other schemes, such as "javascript:", are refused. */
export function openLink(url: string): void {
  const target = URL.canParse(url, location.href) ? new URL(url, location.href) : null;
  if (target && SAFE_PROTOCOLS.includes(target.protocol)) window.open(target.href, "_blank", "noopener");
  else console.warn("Refused to open the link", url);
}
