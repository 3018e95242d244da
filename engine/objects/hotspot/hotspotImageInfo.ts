/*
 * Turns an image file into a record with its size, an id and an object URL to show it by. The
 * file's MIME type decides how it is measured: JSON states its own size, an SVG is parsed, and
 * anything else is loaded as an image. Only an SVG also keeps its parsed element.
 */
import { arrayBufferToObject } from "../../core/files/binary";
import { readSvgFileAsSVGElement } from "../../core/files/svgFile";
import { getViewPortSizeInUserUnits } from "../../core/files/svgSize";
import { getUuidV4String } from "../../core/uuid";
import { loadImageFromUrl } from "../../textures/image/pixelBuffers";
import { createOwnedObjectUrl } from "../../textures/ownedObjectUrl";
import { FALLBACK_MARKER_SIZE, type MarkerSize } from "./hotspotSettings";

/** A marker image file with its size. */
export class HotspotImageInfo {
  readonly id: string;
  readonly src: string;
  readonly type: string;

  constructor(
    readonly blob: Blob,
    readonly name: string,
    readonly dimensions: MarkerSize = FALLBACK_MARKER_SIZE,
    /** As it was parsed: sanitise it before inserting it into a page. */
    readonly svgElement: SVGSVGElement | null = null,
    id?: string | null,
  ) {
    // An empty id is replaced as well, not just a missing one.
    this.id = id || getUuidV4String();
    this.src = createOwnedObjectUrl(this, blob);
    this.type = blob.type;
  }

  /**
   * The clone shares the immutable blob but gets a new id, its own URL and a deep copy of the
   * drawing.
   */
  clone(): HotspotImageInfo {
    const svg = this.svgElement?.cloneNode(true) as SVGSVGElement | undefined;
    return new HotspotImageInfo(this.blob, this.name, { ...this.dimensions }, svg);
  }
}

/** Measures a vector animation, an SVG or a raster image. Rejects when the file can't be decoded. */
export async function getImageInfo(file: Blob, name: string, id?: string | null): Promise<HotspotImageInfo> {
  if (file.type === "application/json") {
    const { w, h } = arrayBufferToObject(await file.arrayBuffer()) as MarkerSize;
    return new HotspotImageInfo(file, name, { w, h }, null, id);
  }
  if (file.type === "image/svg+xml") {
    const svg = await readSvgFileAsSVGElement(file);
    if (svg === null) throw new Error(`The file of "${name}" holds no SVG drawing`);
    const { width, height } = getViewPortSizeInUserUnits(svg);
    // Without a view box an SVG's content doesn't scale with its element. A drawing of 64 by 32
    // gets "0 0 64 32". This changes the parsed element, not the file.
    if (!svg.hasAttribute("viewBox")) svg.setAttribute("viewBox", `0 0 ${width} ${height}`);
    return new HotspotImageInfo(file, name, { w: width, h: height }, svg, id);
  }
  const url = URL.createObjectURL(file);
  // This URL serves only for measuring and is released even when loading fails. The record creates
  // its own.
  const image = await loadImageFromUrl(url, name).finally(() => URL.revokeObjectURL(url));
  return new HotspotImageInfo(file, name, { w: image.width, h: image.height }, null, id);
}
