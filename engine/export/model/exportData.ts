import { NamedBlob } from "../../core/files/files";
import { getExtFromMimeType } from "../../core/files/fileTypes";
import type { GltfAnimation } from "../../interactions/animation/animationExport";
import type { ExportObjectData } from "../../scene/plugin/exportObjectData";
import type { ExportMaterialData } from "./exportMaterialData";
import { toFileName } from "./uniqueNames";

export const PLAIN_TEXT = "text/plain;charset=utf-8";

export class ExportHeaderData {
  readonly tool: string = "Orbiden";
  comment = "";
  copyright = "";
  unitName = "millimeter";
  unitNameShort = "mm";
  /** Metres per scene unit. */
  unitMeters = 0.001;

  constructor(
    readonly author: string,
    readonly project: string,
    readonly projectUuid: string,
  ) {}

  /** Of the files, without an extension. */
  get baseName(): string {
    return toFileName(this.project);
  }
}

/** An encoded image. */
export interface ProcessedTexture {
  readonly file: Blob;
  readonly mimeType: string;
  /** Unique in the export, and without an extension. */
  readonly name: string;
}

/** What a writer gets. It is made for one export, so the writer may change it. Its names are printable. */
export interface ExportData {
  readonly header: ExportHeaderData;
  /** In scene units with z up, parents before their children. */
  readonly objects: readonly ExportObjectData[];
  readonly materials: readonly ExportMaterialData[];
  /** By the ids in the materials' slots. */
  readonly textures: ReadonlyMap<string, ProcessedTexture>;
  readonly animations: readonly GltfAnimation[];
}

export interface Exporter {
  /** The main file comes first. */
  export(data: ExportData): NamedBlob[] | Promise<NamedBlob[]>;
}

export function toTextureFile(texture: ProcessedTexture, name = texture.name): NamedBlob {
  return new NamedBlob(texture.file, name + getExtFromMimeType(texture.mimeType));
}

export function getTexture(textures: ExportData["textures"], id: string): ProcessedTexture {
  const texture = textures.get(id);
  if (!texture) throw new Error(`The texture ${id} wasn't prepared for the export`);
  return texture;
}
