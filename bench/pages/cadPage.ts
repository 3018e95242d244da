/*
 * Measures in a browser page how long a STEP assembly takes to import and mesh, and how long the
 * page stands still meanwhile. The import runs alongside a loop that waits for one display frame
 * after another and keeps the longest gap.
 */
import stepUrl from "occt-import-js/test/testfiles/cax-if/as1-oc-214.stp?url";
import { AppContext } from "../../engine/core/settings/appContext";
import { file, TestImport } from "../../engine/import/testing/testImport";
import { NurbsObject } from "../../engine/objects/cad/nurbsObject";
import { waitForMeshes } from "../../engine/objects/waitForMeshes";

new AppContext({ origin: "", assetsPath: "/zintara/assets" });

/** Imports an assembly of 18 parts. Returns the milliseconds that it took, and the most between two display frames. */
export async function measureMeshing(): Promise<{ total: number; longestGap: number }> {
  const assembly = file("assembly.stp", await (await fetch(stepUrl)).blob());
  const start = performance.now();
  let isMeshed = false;
  // Not awaited yet, so that the loop below can watch the frames during the import.
  const importing = TestImport.of(assembly)
    .then(async ({ library }) => {
      const parts = library.getAllRecursive().filter((object) => object instanceof NurbsObject);
      await waitForMeshes(parts);
      if (!parts.every((part) => part.getGeometryForSerializer())) throw new Error("A part has no mesh");
    })
    .finally(() => {
      // Also set after a failure, or the loop would never end. The await after the loop then
      // throws the error.
      isMeshed = true;
    });

  let [lastFrame, longestGap] = [start, 0];
  while (!isMeshed) {
    await new Promise(requestAnimationFrame);
    longestGap = Math.max(longestGap, performance.now() - lastFrame);
    lastFrame = performance.now();
  }
  await importing;
  // The total runs to the first frame seen after the work was done.
  return { total: lastFrame - start, longestGap };
}
