import type { PlatformRequest, PlatformResponse } from "../http";
import { html } from "../pages/html";
import { ICON, page } from "../pages/page";
import type { Platform } from "../platform";
import { toSignIn } from "./accounts/gates";
import { binaryUrl } from "./binaries";
import { mayOpen } from "./staticFileRights";

/** Only Apple's browser shows the file at once. */
const FORMATS = [
  {
    folder: "ios",
    extension: "usdz",
    device: /iPhone|iPad|iPod/,
    label: "iPhone or iPad (USDZ)",
    advice: "See it where it will stand.",
    action: "View in your room",
  },
  {
    folder: "android",
    extension: "glb",
    device: /Android/,
    label: "Android (GLB)",
    advice: "Open the file to see it where it will stand.",
    action: "Download the model",
  },
];

/** The script reports through the body's `data-state`. */
const EXPORTER = html`<p class="ar-wait" role="status">Preparing the model…</p>
<p class="ar-failure notice error" role="alert">The model couldn't be prepared. <a href="">Try again</a></p>
<script type="module" src="/arFiles.js"></script>`;

/** The page that a viewer's QR code opens. It links the AR files of a project, or of one of its configurations. */
export function showArFiles(platform: Platform, request: PlatformRequest): PlatformResponse {
  const query = request.url.searchParams;
  const options = { request, mayBeFramed: true }; // an iPhone opens it in the viewer's own frame
  const nothingToShow = (advice: string) =>
    page("No AR files", html`<h1>Nothing to show in AR</h1><p>${advice}</p>`, { ...options, status: 404 });
  const found = platform.library.project(query.get("model") ?? "");
  if (found === undefined || !mayOpen(platform, request, found)) {
    const mayBeMember = found !== undefined && platform.accountOf(request) === null;
    return mayBeMember ? toSignIn(request) : nothingToShow("This project isn't shared with you.");
  }
  const { id, name, picture, view, published } = found.item;
  if (view.ar?.enabled !== true) return nothingToShow("Augmented reality is switched off for this project.");
  const identifier = query.get("identifier");
  const baseName = identifier ? `${query.get("published")}_${identifier}` : id;
  const own = FORMATS.find(({ device }) => device.test(request.header("user-agent") ?? ""));
  const files = (own ? [own] : FORMATS).map((format) => {
    const path = `${id}/${format.folder}/${baseName}.${format.extension}`;
    return { ...format, path, isStored: platform.staticFiles.isFile("ar", path) };
  });
  // Only the viewer that made a configuration knows it, but anyone can export the project as it is published.
  const canExport = !identifier && published.length > 0;
  const offered = files.filter(({ isStored }) => isStored || canExport);
  if (offered.length === 0) return nothingToShow("Open the project and press its AR button again.");

  const links = offered.map(({ extension, label, path, isStored }) => {
    const isApple = extension === "usdz";
    const fragment = isApple && query.get("allowScaling") === "0" ? "#allowsContentScaling=0" : "";
    const href = isStored ? html`href="/ar/data/${path}${fragment}"` : "";
    // Safari opens AR at once only from such a link around an image.
    const [rel, image] = isApple ? [html`rel="ar"`, html`<img src="${ICON}" alt="" hidden>`] : ["", ""];
    return html`<a class="button" ${href} ${rel} download="${name}.${extension}" data-format="${extension}" data-fragment="${fragment}">${image}${own?.action ?? label}</a>`;
  });
  const showsPicture = picture && !identifier; // which may have other colours than the configuration
  return page(
    name,
    html`${showsPicture ? html`<img class="hero" src="${binaryUrl(request, picture)}" alt="">` : ""}<h1>${name}</h1>
<p>${own?.advice ?? "Open this page on your phone, or take the file for it."}</p>
<div class="stack">${links}</div>${offered.every(({ isStored }) => isStored) ? "" : EXPORTER}`,
    options,
  );
}
