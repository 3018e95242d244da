/*
 * Reads a packed test project of terrains and divides the time of a synchronous load of its graph
 * by the time of inflating its binaries natively. The archive is packed and read once, before the
 * clock runs, so both jobs start from the same graph. A result of 3 means that the load takes
 * three times as long as the bare inflating.
 */
import { inflateNatively } from "../../engine/core/files/inflate";
import { UUIDProcessing } from "../../engine/loading/archive/processProjectUUIDs";
import { readProjectArchive } from "../../engine/loading/archive/readProjectArchive";
import { QeltImportType } from "../../engine/loading/load/importType";
import { TestProject } from "../../engine/loading/testing/testProject";
import { compareTimes } from "../support/compareTimes";
import { buildTerrains } from "../support/terrains";

/** All that follows the reading of an archive, against inflating its meshes one after the other. */
export async function compareDecoding(): Promise<number> {
  const graph = await readProjectArchive(await buildTerrains().pack(), UUIDProcessing.RECREATE_IMPORT);
  const streams = (graph.binaries ?? []).flatMap((binary) =>
    "arrayBuffer" in binary ? [new Uint8Array(binary.arrayBuffer)] : [],
  );
  const load = () =>
    new TestProject().loader.synchronousLoad(
      QeltImportType.WITH_ADDING_TO_LIBRARY,
      graph.rootNodes[0],
      graph,
    );
  const inflate = async () => {
    // Each stream is awaited before the next begins, so the time is the sum over all streams.
    for (const stream of streams) await inflateNatively(stream, () => true);
  };
  const [loading, inflating] = await compareTimes([load, inflate], 7);
  return loading / inflating;
}
