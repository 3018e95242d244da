import { createHash } from "node:crypto";
import studio from "@pmndrs/assets/hdri/studio.exr.js";
import { zipSync } from "fflate";
import type { PlatformRequest } from "../http";
import type { Binary } from "../sample/binaries";

/** The ids under which the engine asks for it, in production and elsewhere. */
const NODE_IDS = ["ee5ed341-c612-45ef-b912-375c6a185b1b", "501c3b30-8d1d-451f-a847-348f793623ee"];
export const [STOCK_ENVIRONMENT_ID] = NODE_IDS;

const image = Buffer.from(studio.slice(studio.indexOf(",") + 1), "base64");
const bytes = zipSync({ "studio.exr": image }, { level: 0, mtime: "2026-01-01" });

export const DEFAULT_ENVIRONMENT_BINARY: Binary = {
  hash: createHash("sha1").update(bytes).digest("hex"),
  type: "application/zip",
  bytes,
};

/** The node that lights projects without an environment of their own; null for other ids. */
export function findDefaultEnvironment(id: string, request: PlatformRequest) {
  if (!NODE_IDS.includes(id)) return null;
  const { hash } = DEFAULT_ENVIRONMENT_BINARY;
  const name = "Studio";
  return {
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
      intensity: "40",
      rotation: "0",
      background: { type: "color", color: "#ffffff" },
    },
    binaries: [request.urlOf("cloudfront", `/${hash.slice(0, 6).replace(/../g, "$&/")}${hash}`)],
    files: [],
    libraryItem: true,
    createdAt: "2026-01-01T00:00:00.000Z",
  };
}
