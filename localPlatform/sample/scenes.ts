/*
 * Turns a sample archive into the published form of a project. It unpacks the node files, moves
 * each node's dependency lists into its data and its binary hashes into URLs made by the caller's
 * function, and then separates the project node, which becomes the scene, from the rest.
 */
import { strFromU8, unzipSync } from "fflate";
import type { RepoNode } from "../../engine/loading/archive/repoNode";
import { getBinary } from "./binaries";

/** The nodes of a sample archive and the project's own record of its scene, as the platform publishes both. */
export function readScene(archiveName: string, binaryUrl: (hash: string) => string) {
  const { bytes } = getBinary(`${archiveName}.qelt3`);
  const entries = unzipSync(bytes, { filter: ({ name }) => name.startsWith("nodes/") });
  const all = Object.values(entries).map((entry) => {
    const stored: RepoNode = JSON.parse(strFromU8(entry));
    const { data, nodeDependencies, referenceDependencies, instanceId, binaryDependencies, ...node } = stored;
    return {
      ...node,
      data: { ...data, nodeDependencies, referenceDependencies, instanceId },
      binaries: binaryDependencies.map(binaryUrl),
    };
  });
  const project = all.find(({ category }) => category === "project");
  // Reached when an archive was packed without its project; the name in the message tells which.
  if (project === undefined) throw new Error(`The sample archive ${archiveName} has no project node`);
  return { scene: { id: project.id, ...project.data }, nodes: all.filter((node) => node !== project) };
}
