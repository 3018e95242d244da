import { type Zippable, zipSync } from "fflate";
import { errorMessage } from "../../../shared/errorMessage";
import { NamedBlob } from "../../core/files/files";
import { DestinationAR, defaultUSDZOptions } from "../exportSettings";
import type { ExportData, Exporter } from "../model/exportData";
import { makeNameSafe } from "./usdText";
import { FRAMES_PER_SECOND, timeToFrame } from "./usdzAnimation";
import { buildMaterials, nameTextures } from "./usdzMaterials";
import { createLayer, STAGE_UNITS, UsdzScene } from "./usdzScene";

const ALIGNMENT = 64;
const LOCAL_HEADER_SIZE = 30;
/** An extra field of a ZIP entry begins with its id and its length. */
const EXTRA_HEADER_SIZE = 4;
const PADDING_FIELD = 12345;

const AR_LIMIT_MB = 95;
const AR_ADVICE_MB = 55;

/** Writes a USDZ package: the main layer, a layer for each geometry, and the images. */
export class ExporterUSDZ implements Exporter {
  private readonly isAR: boolean;

  constructor(options = defaultUSDZOptions) {
    this.isAR = options.destinationAR === DestinationAR.IOS;
  }

  async export(data: ExportData): Promise<NamedBlob[]> {
    try {
      return [await this.createPackage(data)];
    } catch (cause) {
      console.error("Error during USDZ export:", cause);
      throw new Error(`Failed to export USDZ: ${errorMessage(cause)}`, { cause });
    }
  }

  private async createPackage(data: ExportData): Promise<NamedBlob> {
    const { header } = data;
    const safeName = makeNameSafe(header.project);
    // A prim needs a name, and "Mat" is that of the materials.
    const mainPrimName = safeName === "" || safeName === "Mat" ? `${safeName}Model` : safeName;
    const baseName = this.isAR ? header.baseName : mainPrimName;
    const duration = data.animations[0]?.channels[0].time.at(-1);

    const main = createLayer([
      `defaultPrim = "${mainPrimName}"`,
      ...STAGE_UNITS,
      "startTimeCode = 0",
      `endTimeCode = ${duration === undefined ? 1 : timeToFrame(duration)}`,
      `timeCodesPerSecond = ${FRAMES_PER_SECOND}`,
      `framesPerSecond = ${FRAMES_PER_SECOND}`,
      "preferredIblVersion = 1",
    ]);
    const scene = new UsdzScene(data, this.isAR);
    const textures = nameTextures(data.textures);
    scene.write(main, mainPrimName);
    buildMaterials(main, data.materials, textures);

    const zip = await createZip([
      { path: `${baseName}.usda`, file: main.text.toBlob() },
      ...scene.geometryLayers.values(),
      ...textures.values(),
    ]);
    if (this.isAR) sizeCheck(zip.size);
    return new NamedBlob(zip, `${baseName}.usdz`);
  }
}

/** Readers map the entries into memory, so they are stored uncompressed and aligned. */
async function createZip(files: readonly { path: string; file: Blob }[]): Promise<Blob> {
  // Read as one: the browser fails to read tens of thousands of blobs at once.
  const contents = new Uint8Array(await new Blob(files.map(({ file }) => file)).arrayBuffer());
  let offset = 0;
  const entries: Zippable = {};
  // How far the last entry reaches past an aligned offset.
  let overhang = 0;
  for (const { path, file } of files) {
    const headerEnd = overhang + LOCAL_HEADER_SIZE + new TextEncoder().encode(path).length;
    const padding = new Uint8Array(ALIGNMENT - ((headerEnd + EXTRA_HEADER_SIZE) % ALIGNMENT));
    entries[path] = [
      contents.subarray(offset, offset + file.size),
      headerEnd % ALIGNMENT === 0 ? {} : { extra: { [PADDING_FIELD]: padding } },
    ];
    overhang = file.size;
    offset += file.size;
  }
  return new Blob([zipSync(entries, { level: 0 }) as Uint8Array<ArrayBuffer>], {
    type: "model/vnd.usdz+zip",
  });
}

export function sizeCheck(byteCount: number): void {
  if (byteCount === 0) throw new Error("The model could not be prepared for upload.");
  const megabytes = byteCount / 1e6;
  const tooLarge = `The model size is too large ${megabytes}MB`;
  if (megabytes > AR_LIMIT_MB) throw new Error(`${tooLarge} (the limit is ${AR_LIMIT_MB}MB).`);
  if (megabytes > AR_ADVICE_MB) console.warn(`${tooLarge} (recomended size is ${AR_ADVICE_MB}MB).`);
}
