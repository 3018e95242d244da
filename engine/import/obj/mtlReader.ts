import { getExtensionFromFileName } from "../../core/files/fileNames";
import type { NamedBlob } from "../../core/files/files";
import { getImageBlobMimeType } from "../../core/files/fileTypes";
import { Vector3 } from "../../core/math";
import { clamp01 } from "../../core/math/scalars";
import { getOrAdd } from "../../core/values/getOrAdd";
import { MaterialPBR } from "../../materials/materialPbr";
import type { TextureConfig } from "../../textures/settings/textureConfig";
import type { ImageTexture } from "../../textures/still/imageTexture";
import type { ImportContext } from "../model/importerBase";
import { findFileCandidate, normalizeFileReference, readImportFile } from "../model/importFiles";
import { setMappingFromBottom } from "../model/setMappingFromBottom";

const DEFAULT_ROUGHNESS = 0.7;
const IMAGE_TYPES = ["image/png", "image/jpeg"];
/** An option in front of an image's path, such as "-s 2 2 1" or "-clamp on". */
const MAP_OPTION = /^-([a-z]+)((?:\s+(?:[+-]?[\d.]+|on|off|[rgbmlz])(?=\s))+)\s+/;

const toNumbers = (text: string) => text.trim().split(/\s+/).map(Number.parseFloat);

/** Reads every MTL file of an import, whether the model names it or not. */
export class MtlReader {
  /** By name; a later definition replaces an earlier one. */
  readonly materials = new Map<string, MaterialPBR>();
  readonly fileNames: string[] = [];
  readonly missingImages = new Set<string>();
  private readonly fileNameToTexture = new Map<string, ImageTexture>();

  constructor(private readonly context: ImportContext) {}

  async parseMtlsToMaterials(): Promise<void> {
    const { allFiles, progress } = this.context;
    for (const { blob, name } of allFiles) {
      if (getExtensionFromFileName(name) !== "mtl") continue;
      this.fileNames.push(name);
      await this.parseMtlToMaterials(new TextDecoder().decode(await readImportFile(blob, "", progress)));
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
    const texture = getOrAdd(this.fileNameToTexture, file.name, () =>
      this.context.createTexture(file.blob, file.name),
    );
    slot.texture = texture;
    return texture;
  }

  private findImage(path: string): NamedBlob | null {
    const { allFiles } = this.context;
    const reference = normalizeFileReference(path);
    const name = reference.slice(reference.lastIndexOf("/") + 1);
    const file =
      allFiles.find((candidate) => candidate.name === reference) ??
      findFileCandidate(allFiles, name) ??
      findFileCandidate(allFiles, name.replaceAll(" ", "_"));
    if (!file) this.missingImages.add(name);
    return file;
  }
}
