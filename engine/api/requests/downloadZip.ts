/*
 * Builds a project's archive in memory. One GraphQL query brings the project with its nodes, each
 * of which becomes a JSON entry under "nodes/"; then the binaries that the nodes list are
 * downloaded in groups into "binaries/", and the whole is zipped. Node entries name their binaries
 * by the last segment of the URL, and the same function names the binary entries, so both uses
 * have to stay in step.
 */
import { strToU8, zipSync } from "fflate";
import type { NamedBlob } from "../../core/files/files";
import type { Cloud } from "../../core/platform/cloud";
import { runOperation } from "../errors";
import { queryField } from "../graphql/rootFields";
import { fields, graphQLProjectFullQuery } from "../graphql/selections";
import { chunkArrayInGroups } from "../qeltFetch";
import type { ApiNode, ApiProject } from "../records/apiRecords";
import { resourcesCreditToCredits, settingsOf } from "../records/conversions";
import { binaryIdFromUrl, fetchBinary } from "./binaries";

const PARALLEL_DOWNLOADS = 200;
const SELECTION = {
  ...graphQLProjectFullQuery,
  nodes: {
    items: fields("id name description category data binaries files forkedFromId libraryItem createdAt"),
  },
};

const toProjectEntry = (project: ApiProject) => ({
  id: project.id,
  category: "project",
  name: project.name,
  description: project.description,
  data: project.scene ?? {},
  keywords: project.keywords,
  thumbnails: [project.picture ?? null],
  published: project.published,
  files: project.files ?? [],
  screenshots: [],
  credits: project.credits?.map(resourcesCreditToCredits) ?? [],
  nodeDependencies: project.scene?.nodeDependencies ?? [],
  binaryDependencies: [],
  referenceDependencies: [],
  zintaraSettings: settingsOf(project),
});

function toNodeEntry({
  id,
  category,
  name,
  description,
  files,
  libraryItem,
  forkedFromId,
  ...node
}: ApiNode) {
  // Both dependency lists move out of `data` to the top level of the entry, so they aren't written
  // twice. For a node without data they are undefined, and `JSON.stringify` leaves them out.
  const { nodeDependencies, referenceDependencies, ...data } = node.data ?? {};
  const binaryDependencies = node.binaries?.map(binaryIdFromUrl) ?? [];
  const envelope = { id, category, name, description, data, files, libraryItem, forkedFromId };
  return { ...envelope, nodeDependencies, binaryDependencies, referenceDependencies };
}

async function buildArchive(id: string, cloud: Cloud): Promise<Uint8Array<ArrayBuffer>> {
  const project = await queryField<ApiProject & { nodes: { items: ApiNode[] } }>(
    "project",
    [{ id }, SELECTION],
    cloud,
  );
  const nodes = project.nodes.items;
  // Names that end in a slash make folder entries, so both folders exist even when the project has
  // no binaries.
  const entries: Record<string, Uint8Array> = { "binaries/": new Uint8Array(), "nodes/": new Uint8Array() };
  for (const entry of [toProjectEntry(project), ...nodes.map(toNodeEntry)]) {
    entries[`nodes/${entry.id}`] = strToU8(JSON.stringify(entry));
  }

  const urls = new Map<string, string>();
  for (const url of nodes.flatMap((node) => node.binaries ?? [])) {
    if (!urls.has(binaryIdFromUrl(url))) urls.set(binaryIdFromUrl(url), url);
  }
  // A group has to finish before the next one starts, which bounds the parallel requests. One
  // failed download rejects the whole archive.
  for (const group of chunkArrayInGroups([...urls], PARALLEL_DOWNLOADS)) {
    const binaries: NamedBlob[] = [];
    await Promise.all(group.map(([binaryId, url]) => fetchBinary(url, binaryId, binaries)));
    for (const { name, blob } of binaries)
      entries[`binaries/${name}`] = new Uint8Array(await blob.arrayBuffer());
  }
  // Level 0 stores the entries without compressing them.
  return zipSync(entries, { level: 0 }) as Uint8Array<ArrayBuffer>;
}

/** A project of the platform as the bytes of a ".qelt3" file. Rejects unless every binary has arrived. */
export function downloadZip(projectId: string, cloud?: Cloud): Promise<Uint8Array<ArrayBuffer>> {
  return runOperation("Error while trying to download zip", () => buildArchive(projectId, cloud), {
    projectId,
  });
}
