/** A payload's contents in the form that the save mutations take. */
import type { Credits } from "../../core/settings/credits";
import type { ProjectFile } from "../../core/settings/projectInfo";
import type { RepoNode } from "../../loading/archive/repoNode";
import { Access, VIEW_SAVE_STRATEGY } from "../enums";
import { type BinaryHashes, resolveBinaryDependencyToHash, unresolvedDependency } from "./binaryReferences";

/**
 * The type follows the mapper below, so a field added to or removed from its returned object
 * changes this type too.
 */
export type SavedNode = ReturnType<typeof prepareNodesForProjectSave>[number];

/** Library items without a thumbnail of their own get `libItemThumbnail`. */
export function prepareNodesForProjectSave(
  projectId: string,
  nodes: readonly RepoNode[],
  libItemThumbnail: ProjectFile,
  hashes: BinaryHashes,
) {
  // Records keep the order of the nodes. An unresolved dependency in one node throws out of the
  // whole mapping, so callers get either a complete list or none.
  return nodes.map((node) => {
    const { id, name, description, category, nodeDependencies, referenceDependencies, instanceId } = node;
    // A missing list and an empty list of thumbnails both count as none. A node that is not a
    // library item keeps its files as they are, even without a thumbnail.
    const needsThumbnail = node.libraryItem && !node.thumbnails?.length;
    return {
      id,
      name,
      description,
      category,
      data: { ...node.data, nodeDependencies, referenceDependencies, instanceId },
      binaries: node.binaryDependencies.map((dependency) => {
        const hash = resolveBinaryDependencyToHash(dependency, hashes);
        if (hash === null) throw unresolvedDependency(id, dependency);
        return hash;
      }),
      files: [...(node.files ?? []), ...(needsThumbnail ? [libItemThumbnail] : [])],
      libraryItem: node.libraryItem ?? false,
      forkedFromId: node.forkedFromId || undefined,
      projectId,
    };
  });
}

/**
 * An internal credit is tried first and wins if an external one is present as well. Its ids double
 * as names, because the code takes nothing but ids from it.
 */
function toApiCredit(credit: Credits) {
  const { timestamp } = credit;
  if ("orbidenCredit" in credit && credit.orbidenCredit) {
    const { authorId, projectId } = credit.orbidenCredit;
    return {
      system: "Orbiden",
      author: { id: authorId, name: authorId },
      project: { id: projectId, name: projectId },
      timestamp,
    };
  }
  // This is false when the key is absent, and the check below treats an empty value the same way,
  // giving a credit of blank strings instead of dropping the entry. The result of generateCredits
  // therefore has as many entries as its input.
  const externalCredit = "externalCredit" in credit && credit.externalCredit;
  if (!externalCredit)
    return { system: "", author: { name: "" }, project: { name: "" }, licenseLabel: "", timestamp: "" };
  const { system, authorName, authorUrl, projectId, projectName, projectUrl, licenseLabel } = externalCredit;
  const project = { id: projectId, name: projectName, url: projectUrl };
  return { system, author: { name: authorName, url: authorUrl }, project, licenseLabel, timestamp };
}

export const generateCredits = (projectNode: Pick<RepoNode, "credits">) =>
  (projectNode.credits ?? []).map(toApiCredit);

/** Undefined when the stored view stays. */
export function createView(strategy?: VIEW_SAVE_STRATEGY) {
  // Omitting the strategy does not keep the stored view: it creates a new one with restricted set
  // to false. Access is PRIVATE either way.
  if (strategy === VIEW_SAVE_STRATEGY.KEEP_EXISTING) return undefined;
  return {
    access: Access.PRIVATE,
    ar: {
      enabled: false,
      enabledVisible: false,
      button: { alignment: "top_right", padding: 20, image: "null" },
    },
    restricted: strategy === VIEW_SAVE_STRATEGY.CREATE_PRIVATE,
  };
}
