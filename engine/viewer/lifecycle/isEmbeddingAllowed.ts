/** Whether the embedding page's host is on a project's allow list; an empty list allows all. Logs a refusal. */
export function isEmbeddingAllowed(domains: readonly string[]): boolean {
  if (domains.length === 0) return true;
  const host = getEmbeddingHost();
  if (host !== null && domains.includes(host)) return true;
  const reason =
    host === null ? "Domain cannot be accessed." : `"${host}" is not specified as a whitelisted domain.`;
  console.error(`Failed to load whitelisted project! ${reason}`);
  return false;
}

/** A page that isn't framed is its own parent. */
function getEmbeddingHost(): string | null {
  try {
    return window.parent.location.hostname;
  } catch {
    console.warn("Error accessing 'window.parent.location'. Trying 'document.referrer' instead");
  }
  try {
    return document.referrer ? new URL(document.referrer).hostname : null;
  } catch (error) {
    console.error("Error parsing document.referrer:", error);
    return null;
  }
}
