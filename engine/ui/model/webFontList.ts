/*
 * Fetches the families of the web-font service and reduces each to four fields, with its file URLs
 * on https. `loadGoogleFontsList` logs a failure and throws it again, so callers still have to
 * handle the rejection.
 */
import { deployment } from "../../core/platform/deployment";

/** A family of the list. */
export interface WebFontFamily {
  readonly family: string;
  readonly category: string;
  readonly variants: readonly string[];
  /** The URLs of the font files by variant. */
  readonly files: Readonly<Record<string, string>>;
}

async function fetchFamilies(): Promise<readonly WebFontFamily[]> {
  const { url, key } = deployment.webFontService;
  if (key === "") throw new Error("The web-font service has no key");
  // Encodes the key, so that `a&b` is sent as `a%26b` and doesn't start another parameter.
  const query = new URLSearchParams({ sort: "popularity", key });
  const response = await fetch(`${url}/webfonts/v1/webfonts?${query}`, {
    cache: "no-cache",
    referrerPolicy: "no-referrer",
  });
  // `fetch` resolves for error statuses too; without this check their body would be read as a
  // list.
  if (response.status >= 400) {
    throw new Error(`HTTP ${response.status}: ${response.statusText || "Request failed"}`);
  }
  const { items } = (await response.json()) as { items: readonly WebFontFamily[] };
  return items;
}

function toHttps(files: WebFontFamily["files"]): WebFontFamily["files"] {
  return Object.fromEntries(
    Object.entries(files).map(([variant, url]) => [variant, url.replace(/^http:/i, "https:")]),
  );
}

/** The families of the web-font service, the most popular first. */
export async function loadGoogleFontsList(): Promise<WebFontFamily[]> {
  try {
    // Awaited inside the `try`, so that a failed request reaches the `catch`.
    return (await fetchFamilies()).map(({ family, category, variants, files }) => ({
      family,
      category,
      variants,
      files: toHttps(files),
    }));
  } catch (error) {
    console.error("Error while trying to load GoogleFonts!", error);
    throw error;
  }
}
