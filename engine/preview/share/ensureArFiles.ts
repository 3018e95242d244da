import { getArFileRef } from "../../export/arFormats";
import type { App } from "../../viewer/app";
import {
  awaitUsdzResponse,
  generateGlbFromScene,
  generateUsdzFromScene,
  isArFileServed,
} from "../../viewer/ar/arFiles";

const USDZ_CHECKS = 100;

const GENERATORS = [
  ["glb", (id: string, app: App) => generateGlbFromScene(id, app)],
  [
    "usdz",
    async (id: string, app: App) => awaitUsdzResponse(app, await generateUsdzFromScene(id, app), USDZ_CHECKS),
  ],
] as const;

/** Generates the project's AR files that the platform lacks. Resolves with the message of the last failure, or null. */
export async function ensureArFiles(
  app: App,
  projectId: string,
  onGenerate: (format: "glb" | "usdz") => void,
): Promise<string | null> {
  let message: string | null = null;
  for (const [format, generate] of GENERATORS) {
    if (await isArFileServed(app, getArFileRef(format, projectId).path)) continue;
    onGenerate(format);
    try {
      await generate(projectId, app);
    } catch (error) {
      const failure = `Error generating ${format.toUpperCase()}`;
      console.error(failure, error);
      message = `${failure}, please try again later or contact support`;
    }
  }
  return message;
}
