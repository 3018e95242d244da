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

/** Reads every MTL file of an import, whether the model names it or not. */
export class MtlReader {
  /** By name; a later definition replaces an earlier one. */
  readonly materials = new Map<string, MaterialPBR>();
  private readonly textures = new Map<Blob, ImageTexture>();
  /** The path of the file being read. */
  private path = "";

  constructor(private readonly context: ImportContext) {}

  /** Those beside the model and then those that it names come last, so that no others replace their materials. */
  async parseMtlsToMaterials(libraries: readonly string[]): Promise<void> {
    const { allFiles, missingFiles, path, progress } = this.context;
    const folder = getFolder(path);
    const all = allFiles.filter(({ name }) => getExtensionFromFileName(name) === "mtl");
    const beside = new Set(all.filter(({ name }) => getFolder(name) === folder));
    const files = new Set([...all.filter((file) => !beside.has(file)), ...beside]);
    for (const library of libraries) {
      const file = this.context.findFile(library);
      if (!file) missingFiles.add(library);
      else if (files.delete(file)) files.add(file);
    }
    for (const { blob, name } of files) {
      this.path = name;
      await this.parseMtlToMaterials(decodeLines(await readImportFile(blob, "", progress)));
    }
  }

  private async parseMtlToMaterials(lines: readonly string[]): Promise<void> {
    let material: MaterialPBR | null = null;
    for (const line of lines.join("\n").replaceAll("\\\n", " ").split("\n")) {
      const [, keyword, rest] = /^(\S+)\s+(.*)/s.exec(line) ?? [];
      if (keyword === "newmtl") {
        material = new MaterialPBR();
        material.setName(rest);
        material.roughnessValueExp.cachedValue = DEFAULT_ROUGHNESS;
        this.materials.set(rest, material);
      } else if (material) await this.readStatement(material, keyword, rest);
    }
  }

  private async readStatement(material: MaterialPBR, keyword: string, rest: string): Promise<void> {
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
        const texture = await this.fillSlot(material.colorConfig, rest);
        if (texture)
          this.context.ifTransparent(texture, () => material.opacityConfig.copy(material.colorConfig));
        break;
      }
      // A map is multiplied by its factor, and these two would be 0.
      case "norm":
        if (await this.fillSlot(material.normalConfig, rest)) material.normalScaleExp.cachedValue = 1;
        break;
      case "map_Pm":
        if (await this.fillSlot(material.metalnessConfig, rest)) material.metalnessValueExp.cachedValue = 1;
        break;
      case "map_Pr":
        await this.fillSlot(material.roughnessConfig, rest);
    }
  }

  /** Of a map's options, the offset and the scale are applied. */
  private async fillSlot(slot: TextureConfig, statement: string): Promise<ImageTexture | null> {
    const options = new Map<string, number[]>();
    let path = statement;
    for (let option = MAP_OPTION.exec(path); option; option = MAP_OPTION.exec(path)) {
      options.set(option[1], toNumbers(option[2]).filter(Number.isFinite));
      path = path.slice(option[0].length);
    }
    if (options.size > 0) setMappingFromBottom(slot, options.get("s"), options.get("o"));
    const file = this.findImage(path);
    if (!file || !IMAGE_TYPES.includes(await getImageBlobMimeType(file.blob))) return null;
    const texture = getOrAdd(this.textures, file.blob, () =>
      this.context.createTexture(file.blob, file.name),
    );
    slot.texture = texture;
    return texture;
  }

  private findImage(path: string): NamedBlob | null {
    const file =
      this.context.findFile(path, this.path) ?? this.context.findFile(path.replaceAll(" ", "_"), this.path);
    if (!file) this.context.missingFiles.add(getFileNameFromPath(path));
    return file;
  }
}
