import { parseJson } from "../../shared/parseJson";
import { isRecord, type Json } from "../../shared/qelt3/ids";
import { nodeIdFromArchivePath } from "../../shared/qelt3/unboundCustomizers";
import { type ByteSource, readZipEntries, readZipEntry } from "../../shared/qelt3/zipReader";
import { isHttpUrl } from "../../shared/url/external";
import { withFileSource } from "../lib/fileSource";
import type { DownloadedRegistry } from "./database";
import type { ProjectFiles } from "./files";

/** Parsing blocks the process, and the project's own node is small. */
const MAX_NODE_SIZE = 16 * 1024 * 1024;

/** Lists the stored archives that the registry lacks, as after its loss. Only at the start: later ones are about to be listed. */
export async function recoverDownloads(registry: DownloadedRegistry, files: ProjectFiles): Promise<void> {
  const listed = registry.read();
  files.removeUnlistedArchives(listed);
  const uuids = new Set(listed?.map(({ uuid }) => uuid));
  for (const { uuid, localFilePath, storedAt } of files.storedArchives()) {
    if (uuids.has(uuid)) continue;
    const project = await withFileSource(localFilePath, findProjectNode).catch(() => null);
    if (project === null) continue;
    const { name, thumbnails } = project;
    const [thumbnailUrl] = Array.isArray(thumbnails) ? thumbnails : [];
    registry.upsert({
      uuid,
      name: typeof name === "string" ? name : "Project",
      thumbnailUrl: isHttpUrl(thumbnailUrl) ? thumbnailUrl : undefined,
      localFilePath,
      downloadedAt: storedAt.toISOString(),
    });
  }
}

/** The node that describes the project itself; null if the archive has none. */
async function findProjectNode(archive: ByteSource): Promise<Json | null> {
  for (const entry of (await readZipEntries(archive)).values()) {
    if (nodeIdFromArchivePath(entry.name) === null || entry.size > MAX_NODE_SIZE) continue;
    const json = new TextDecoder().decode(await readZipEntry(archive, entry));
    const node = json.includes('"project"') ? parseJson(json) : null;
    if (isRecord(node) && node.category === "project") return node;
  }
  return null;
}
