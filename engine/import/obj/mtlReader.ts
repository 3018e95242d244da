import { decodeText } from "../../core/files/binary";
import { getExtensionFromFileName, getFileNameFromPath } from "../../core/files/fileNames";
import type { NamedBlob } from "../../core/files/files";
import { getImageBlobMimeType } from "../../core/files/fileTypes";
import { Vector3 } from "../../core/math";
import { clamp01 } from "../../core/math/scalars";
import { getOrAdd } from "../../core/values/getOrAdd";
import { MaterialPBR } from "../../materials/materialPbr";
import type { TextureConfig } from "../../textures/settings/textureConfig";
import type { ImageTexture } from "../../textures/still/imageTexture";
import type { ImportContext } from "../model/importerBase";
import { readImportFile } from "../model/importFiles";
import { setMappingFromBottom } from "../model/setMappingFromBottom";
import { normalizeFileReference } from "../model/sideFiles";
import { LINE_FEED } from "../model/textScanner";

const DEFAULT_ROUGHNESS = 0.7;
const IMAGE_TYPES = ["image/png", "image/jpeg"];
const IMAGE_KEYWORDS = ["map_Kd", "norm", "map_Pm", "map_Pr"];
/** One statement may name several files, and their names may have blanks. */
const SEVERAL_LIBRARIES = /(?<=\.mtl)\s+/i;
/** An option in front of an image's path, such as "-s 2 2 1" or "-clamp on". */
const MAP_OPTION = /^-([a-z]+)((?:\s+(?:[+-]?[\d.]+|on|off|[rgbmlz])(?=\s))+)\s+/;

const getFolder = (path: string) => normalizeFileReference(`${path}/..`);
const toNumbers = (text: string) => text.trim().split(/\s+/).map(Number.parseFloat);

/** One by one, because some programs write paths in another encoding than names. */
function decodeLines(buffer: ArrayBuffer): string[] {
  const bytes = new Uint8Array(buffer);
  const lines: string[] = [];
  for (let start = 0; start < bytes.length; ) {
    const end = bytes.indexOf(LINE_FEED, start);
    const line = bytes.subarray(start, end < 0 ? bytes.length : end);
    lines.push(decodeText(line).trim());
    start += line.length + 1;
  }
  return lines;
}

interface MtlStatement {
  readonly keyword: string;
  readonly rest: string;
  /** The image that it refers to, if there is one. */
  readonly image: NamedBlob | null;
}

interface MtlFile {
  /** By the name of the material. */
  readonly materials: ReadonlyMap<string, readonly MtlStatement[]>;
  readonly missingImages: ReadonlySet<string>;
}

/** The models of an archive share its MTL files. */
const mtlFiles = new WeakMap<readonly NamedBlob[], Map<NamedBlob, Promise<MtlFile>>>();

/** Reads every MTL file of an import, whether the model names it or not. */
export class MtlReader {
  private readonly fileNameToTexture = new Map<string, ImageTexture>();

  constructor(private readonly context: ImportContext) {}

  /**
   * Resolves with the materials of the given names. A later definition replaces an earlier one. The files beside the model
   * and then those that it names come last, so that no others do.
   */
  async parseMtlsToMaterials(
    libraries: readonly string[],
    names: Iterable<string>,
  ): Promise<Map<string, MaterialPBR>> {
    const { allFiles, missingFiles, path } = this.context;
    const folder = getFolder(path);
    const all = allFiles.filter(({ name }) => getExtensionFromFileName(name) === "mtl");
    const beside = new Set(all.filter(({ name }) => getFolder(name) === folder));
    const files = new Set([...all.filter((file) => !beside.has(file)), ...beside]);
    for (const library of libraries.flatMap((line) => line.split(SEVERAL_LIBRARIES))) {
      const file = this.context.findFile(library);
      if (!file) missingFiles.add(library);
      else if (files.delete(file)) files.add(file);
    }

    const parsed = getOrAdd(mtlFiles, allFiles, () => new Map());
    const definitions = new Map<string, readonly MtlStatement[]>();
    for (const file of files) {
      const mtl = await getOrAdd(parsed, file, () => this.parseMtlToMaterials(file));
      for (const [name, statements] of mtl.materials) definitions.set(name, statements);
      for (const image of mtl.missingImages) missingFiles.add(image);
    }
    const materials = new Map<string, MaterialPBR>();
    for (const name of names) {
      const statements = definitions.get(name);
      if (statements) materials.set(name, await this.createMaterial(name, statements));
    }
    return materials;
  }

  private async parseMtlToMaterials({ blob, name: path }: NamedBlob): Promise<MtlFile> {
    const lines = decodeLines(await readImportFile(blob, "", this.context.progress));
    const materials = new Map<string, MtlStatement[]>();
    const missingImages = new Set<string>();
    let statements: MtlStatement[] | undefined;
    for (const line of lines.join("\n").replaceAll("\\\n", " ").split("\n")) {
      const [, keyword, rest] = /^(\S+)\s+(.*)/s.exec(line) ?? [];
      if (keyword === "newmtl") {
        statements = [];
        materials.set(rest, statements);
      } else if (statements && IMAGE_KEYWORDS.includes(keyword)) {
        const reference = parseMap(rest).path;
        const image =
          this.context.findFile(reference, path) ??
          this.context.findFile(reference.replaceAll(" ", "_"), path);
        if (!image) missingImages.add(getFileNameFromPath(reference));
        statements.push({ keyword, rest, image });
      } else if (keyword) statements?.push({ keyword, rest, image: null });
    }
    return { materials, missingImages };
  }

  private async createMaterial(name: string, statements: readonly MtlStatement[]): Promise<MaterialPBR> {
    const material = new MaterialPBR();
    material.setName(name);
    material.roughnessValueExp.cachedValue = DEFAULT_ROUGHNESS;
    for (const statement of statements) await this.applyStatement(material, statement);
    return material;
  }

  private async applyStatement(material: MaterialPBR, statement: MtlStatement): Promise<void> {
    const { keyword, rest } = statement;
    switch (keyword) {
      case "d": {
        const [opacity] = toNumbers(rest);
        if (!Number.isNaN(opacity)) material.opacityExp.cachedValue = clamp01(opacity);
        break;
      }
      case "Kd": {
        const [red, green = red, blue = green] = toNumbers(rest);
        if (Number.isFinite(red + green + blue)) material.baseColor = new Vector3(red, green, blue);
        break;
      }
      case "map_Kd": {
        const texture = await this.fillSlot(material.colorConfig, statement);
        if (texture)
          this.context.ifTransparent(texture, () => material.opacityConfig.copy(material.colorConfig));
        break;
      }
      // A map is multiplied by its factor, and these two would be 0.
      case "norm":
        if (await this.fillSlot(material.normalConfig, statement)) material.normalScaleExp.cachedValue = 1;
        break;
      case "map_Pm":
        if (await this.fillSlot(material.metalnessConfig, statement))
          material.metalnessValueExp.cachedValue = 1;
        break;
      case "map_Pr":
        await this.fillSlot(material.roughnessConfig, statement);
    }
  }

  /** Of a map's options, the offset and the scale are applied. */
  private async fillSlot(slot: TextureConfig, { rest, image }: MtlStatement): Promise<ImageTexture | null> {
    const { options } = parseMap(rest);
    if (options.size > 0) setMappingFromBottom(slot, options.get("s"), options.get("o"));
    if (!image || !IMAGE_TYPES.includes(await getImageBlobMimeType(image.blob))) return null;
    const texture = getOrAdd(this.fileNameToTexture, image.name, () =>
      this.context.createTexture(image.blob, image.name),
    );
    slot.texture = texture;
    return texture;
  }
}

/** The options of a map's statement, and the path of its image. */
function parseMap(statement: string): { options: ReadonlyMap<string, number[]>; path: string } {
  const options = new Map<string, number[]>();
  let path = statement;
  for (let option = MAP_OPTION.exec(path); option; option = MAP_OPTION.exec(path)) {
    options.set(option[1], toNumbers(option[2]).filter(Number.isFinite));
    path = path.slice(option[0].length);
  }
  return { options, path };
}
