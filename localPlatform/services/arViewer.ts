import type { PlatformRequest, PlatformResponse } from "../http";
import { html } from "../pages/html";
import { page } from "../pages/page";
import type { Platform } from "../platform";

const FORMATS = [
  { folder: "ios", extension: "usdz", label: "iPhone or iPad (USDZ)" },
  { folder: "android", extension: "glb", label: "Android (GLB)" },
];

/** The page that a viewer's QR code opens. It links the AR files of a project, or of one of its configurations. */
export function showArFiles({ staticFiles }: Platform, { url }: PlatformRequest): PlatformResponse {
  const query = url.searchParams;
  const model = query.get("model") ?? "";
  const name = [query.get("published") || model, query.get("identifier")].filter(Boolean).join("_");
  const links = FORMATS.flatMap(({ folder, extension, label }) => {
    const segments = [model, folder, `${name}.${extension}`];
    if (!staticFiles.isFile("ar", segments.join("/"))) return [];
    return [
      html`<a class="button" href="/ar/data/${segments.map(encodeURIComponent).join("/")}">${label}</a>`,
    ];
  });
  if (links.length === 0) {
    const words = html`<h1>Nothing to show in AR</h1><p>No AR files have been uploaded for this project.</p>`;
    return page("No AR files", words, { status: 404 });
  }
  return page(
    "Augmented reality",
    html`<h1>See it in your room</h1><p>Open the file for your device.</p><div class="stack">${links}</div>`,
  );
}
