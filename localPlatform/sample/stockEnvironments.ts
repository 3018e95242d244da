import { createHash } from "node:crypto";
import forest from "@pmndrs/assets/hdri/forest.exr.js";
import sunset from "@pmndrs/assets/hdri/sunset.exr.js";
import warehouse from "@pmndrs/assets/hdri/warehouse.exr.js";
import { zipSync } from "fflate";
import type { Binary } from "./binaries";
import { namedId } from "./namedId";
import { SHARED_LIBRARY } from "./storedSamples";

export interface StockEnvironment {
  /** The first is the one under which it is listed. */
  readonly ids: readonly string[];
  readonly name: string;
  readonly folderId: string;
  readonly binary: Binary;
  readonly look: Look;
}

interface Look {
  /** In percent. */
  readonly intensity: string;
  /** In degrees. */
  readonly rotation: string;
  readonly postprocessing: { readonly saturation: number };
}

/** The engine asks for its default environment under these, in production and elsewhere. */
const DEFAULT_IDS = ["ee5ed341-c612-45ef-b912-375c6a185b1b", "501c3b30-8d1d-451f-a847-348f793623ee"];

/** Even enough for any product, but each side of a white cube is of another brightness. */
const STUDIO: Look = { intensity: "70", rotation: "60", postprocessing: { saturation: 0.4 } };
/** Light that falls through trees, without their green on white things. */
const PARK: Look = { intensity: "80", rotation: "60", postprocessing: { saturation: 0.35 } };
/** The low sun shines from the front left. */
const SUNSET: Look = { intensity: "75", rotation: "70", postprocessing: { saturation: 0.8 } };

function pack(
  name: string,
  dataUrl: string,
  folderId: string,
  look: Look,
  ids = [namedId(name)],
): StockEnvironment {
  const image = Buffer.from(dataUrl.slice(dataUrl.indexOf(",") + 1), "base64");
  const bytes = zipSync({ [`${name.toLowerCase()}.exr`]: image }, { level: 0, mtime: "2026-01-01" });
  const hash = createHash("sha1").update(bytes).digest("hex");
  return { ids, name, folderId, look, binary: { hash, type: "application/zip", bytes } };
}

const [stock, outdoors] = SHARED_LIBRARY.folders;

/** The environments that every viewer may load. */
export const STOCK_ENVIRONMENTS = [
  pack("Studio", warehouse, stock.id, STUDIO, DEFAULT_IDS),
  pack("Park", forest, outdoors.id, PARK),
  pack("Sunset", sunset, outdoors.id, SUNSET),
];

export const environmentNode = ({ name, look }: StockEnvironment, id: string, binaryUrl: string) => ({
  id,
  name,
  description: "",
  category: "environment",
  data: {
    version: 3,
    name,
    hdrZipDependencyIdx: 0,
    baseIntensity: 1,
    baseRotation: 0,
    ...look,
    background: { type: "color", color: "#ffffff" },
  },
  binaries: [binaryUrl],
  files: [],
  libraryItem: true,
  createdAt: "2026-01-01T00:00:00.000Z",
});
