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

const DEFAULT_ROUGHNESS = 0.7;
const IMAGE_TYPES = ["image/png", "image/jpeg"];
/** An option in front of an image's path, such as "-s 2 2 1" or "-clamp on". */
const MAP_OPTION = /^-([a-z]+)((?:\s+(?:[+-]?[\d.]+|on|off|[rgbmlz])(?=\s))+)\s+/;

const getFolder = (path: string) => normalizeFileReference(`${path}/..`);
const toNumbers = (text: string) => text.trim().split(/\s+/).map(Number.parseFloat);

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
    const isBeside = ({ name }: NamedBlob) => getFolder(name) === getFolder(path);
    const all = allFiles.filter(({ name }) => getExtensionFromFileName(name) === "mtl");
    const files = new Set(all.toSorted((a, b) => Number(isBeside(a)) - Number(isBeside(b))));
    for (const library of libraries) {
      const file = this.context.findFile(library);
      if (!file) missingFiles.add(library);
      else if (files.delete(file)) files.add(file);
    }
    for (const { blob, name } of files) {
      this.path = name;
      await this.parseMtlToMaterials(decodeText(await readImportFile(blob, "", progress)));
    }
  }

  private async parseMtlToMaterials(text: string): Promise<void> {
    const lines = text
      .split("\n")
      .map((line) => line.trim())
      .join("\n")
      .replaceAll("\\\n", " ")
      .split("\n");
    let material: MaterialPBR | null = null;
    for (const line of lines) {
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
