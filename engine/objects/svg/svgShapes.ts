import { readSvgFileAsSVGElement } from "../../core/files/svgFile";
import { Signal } from "../../core/signal";
import { getUuidV4String } from "../../core/uuid";
import type { SVGTexture } from "../../textures/svg/svgTexture";
import type { ShapeNode } from "./svgParsing";

/** Each gradient or pattern fill has a texture. Beyond this many pixels in all, they get smaller than is asked for. */
const MAX_TEXTURE_PIXELS = 16 * 2048 ** 2;

/** An SVG file and its tree of fills and strokes, which it starts to parse at once. Objects share it. */
export class SVGShapes {
  /** Emits for a new texture resolution, which is stored with each of the objects. */
  readonly sigChange = new Signal();
  private shapes: readonly ShapeNode[] | null = [];
  private svgElement: SVGSVGElement | null = null;
  private resolution = 2048;
  private readonly loading: Promise<string[]>;

  constructor(
    private readonly svgBlob: Blob,
    readonly name: string,
    /** The name of the stored binary. */
    public id = getUuidV4String(),
  ) {
    this.loading = this.parse();
    this.loading.catch(() => {}); // callers that await the load get the error
  }

  /** Resolves with the warnings for the user. */
  load(): Promise<readonly string[]> {
    return this.loading;
  }

  get textureResolution(): number {
    return this.resolution;
  }

  set textureResolution(resolution: number) {
    if (resolution === this.resolution) return;
    this.resolution = resolution;
    this.updateTextures();
    this.sigChange.emit();
  }

  updateTextures(): void {
    const textures = getTextures(this.shapes ?? []);
    const affordable = Math.floor(Math.sqrt(MAX_TEXTURE_PIXELS / textures.length));
    for (const texture of textures) texture.resolution = Math.min(this.resolution, affordable);
  }

  /** Returns a copy of the root, once the file is loaded. It isn't sanitised, and must stay out of the page. */
  getElement(deep = true): SVGSVGElement | null {
    return (this.svgElement?.cloneNode(deep) ?? null) as SVGSVGElement | null;
  }

  /** Empty until the file is loaded, and null when it can't be parsed. */
  getShapes(): readonly ShapeNode[] | null {
    return this.shapes;
  }

  getBlob(): Blob {
    return this.svgBlob;
  }

  private async parse(): Promise<string[]> {
    const { loadSVGShapes, PARSE_FAILURE } = await import("./svgParsing");
    try {
      this.svgElement = await readSvgFileAsSVGElement(this.svgBlob);
    } catch {
      this.shapes = null;
      return [PARSE_FAILURE];
    }
    if (!this.svgElement) throw new Error(`The file of "${this.name}" holds no SVG drawing`);
    const warnings: string[] = [];
    this.shapes = await loadSVGShapes(this.svgBlob, this.svgElement, this.name, (text) =>
      warnings.push(text),
    );
    this.updateTextures();
    return warnings;
  }
}

function getTextures(nodes: readonly ShapeNode[]): SVGTexture[] {
  return nodes.flatMap(({ children = [], geometryObject }) => [
    ...getTextures(children),
    ...[geometryObject?.shapeObject, geometryObject?.strokeObject].flatMap(
      (part) => part?.materialData.texture ?? [],
    ),
  ]);
}
