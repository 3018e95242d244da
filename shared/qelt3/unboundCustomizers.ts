import { sleep } from "../sleep";
import { type SharedProjectPayload, sharedProjectNodes } from "./fromSharedProject";
import { isNonEmptyString, isRecord, type Json, nodeGraphIds } from "./ids";
import { type ByteSource, readZipEntries, readZipEntry, type ZipEntry } from "./zipReader";

/** The user-interface elements that drive a variable; stored input fields carry the misspelt name. */
export const VARIABLE_CUSTOMIZER_TYPES: ReadonlySet<unknown> = new Set([
  "COLOR_PANEL",
  "SLIDER",
  "INPUT_FILED",
  "INPUT_FIELD",
]);

export const INCOMPLETE_CUSTOMIZER_ARCHIVE_ERROR = "Download failed: incomplete customizer archive";

/** Larger nodes hold geometry or images, and parsing one would block the process for seconds. */
const MAX_CUSTOMIZER_NODE_SIZE = 2 * 2 ** 20;
/** Enough for thousands of customizers; a crafted archive could otherwise keep the parser busy for a minute. */
const MAX_PARSED_LENGTH = 16 * 2 ** 20;
/** How many bytes of nodes are inspected before yielding to other tasks. */
const BYTES_PER_TASK = 2 ** 20;

const dataOf = (node: Json): Json => (isRecord(node.data) ? node.data : {});

export function nodeSettings(node: Json): Json | undefined {
  const { settings } = dataOf(node);
  if (isRecord(settings)) return settings;
  return isRecord(node.settings) ? node.settings : undefined;
}

/** The position of the bound variable among the node's references. */
export function variableIdx(node: Json): number | undefined {
  const index = nodeSettings(node)?.variableIdx;
  return typeof index === "number" ? index : undefined;
}

export function customizerType(node: Json): string | undefined {
  const types = [dataOf(node).type, nodeSettings(node)?.type].filter((type) => typeof type === "string");
  const own = typeof node.type === "string" ? node.type : undefined;
  return types.find((type) => VARIABLE_CUSTOMIZER_TYPES.has(type)) ?? types[0] ?? own;
}

const hasVariable = (node: Json): boolean => (variableIdx(node) ?? -1) >= 0;

const isVariableCustomizer = (node: Json): boolean =>
  VARIABLE_CUSTOMIZER_TYPES.has(customizerType(node)) ||
  (node.category === "user_interface" && hasVariable(node));

export function isVariableNode(node: Json): boolean {
  const { type } = dataOf(node);
  return node.category === "variable" || (isNonEmptyString(type) ? type : node.type) === "variable";
}

export function isVariableCustomizerNode(node: Json): boolean {
  const settings = nodeSettings(node);
  const inputKind = [settings?.inputType, settings?.type].find(isNonEmptyString);
  return inputKind === "color" || isVariableCustomizer(node);
}

/** Whether the node drives a variable that the archive lacks. */
export function nodeHasUnboundVariableCustomizer(node: Json, archivedIds: ReadonlySet<string>): boolean {
  const index = variableIdx(node);
  if (index === undefined || index < 0 || !isVariableCustomizer(node)) return false;
  return !archivedIds.has(nodeGraphIds(node, "referenceDependencies")[index]);
}

/** The node's id when the path is that of a node entry: directly under `nodes/`, with or without ".json". */
export function nodeIdFromArchivePath(path: string): string | null {
  const [, name] = /^nodes\/([^/]+)$/.exec(path.replaceAll("\\", "/")) ?? [];
  return name?.replace(/\.json$/i, "") ?? null;
}

type Archive = Uint8Array | ByteSource;

async function nodeEntries(archive: Archive): Promise<{ id: string; entry: ZipEntry }[]> {
  const entries = await readZipEntries(archive);
  return [...entries.values()].flatMap((entry) => {
    const id = nodeIdFromArchivePath(entry.name);
    return id === null ? [] : [{ id, entry }];
  });
}

function parseNode(json: string): Json | null {
  try {
    const node: unknown = JSON.parse(json);
    return isRecord(node) ? node : null;
  } catch {
    return null;
  }
}

export async function qelt3ArchiveNodeIds(archive: Archive): Promise<Set<string>> {
  return new Set((await nodeEntries(archive)).map(({ id }) => id));
}

export async function qelt3ArchiveHasUnboundVariableCustomizers(archive: Archive): Promise<boolean> {
  const entries = await nodeEntries(archive);
  const archivedIds = new Set(entries.map(({ id }) => id));
  let bytesInTask = 0;
  let parsedLength = 0;
  for (const { entry } of entries) {
    if (entry.size > MAX_CUSTOMIZER_NODE_SIZE) continue;
    bytesInTask += entry.size;
    if (bytesInTask > BYTES_PER_TASK) {
      bytesInTask = 0;
      await sleep(0);
    }
    const json = new TextDecoder().decode(await readZipEntry(archive, entry));
    if (!json.includes('"variableIdx"')) continue;
    parsedLength += json.length;
    if (parsedLength > MAX_PARSED_LENGTH) break;
    const node = parseNode(json);
    if (node !== null && nodeHasUnboundVariableCustomizer(node, archivedIds)) return true;
  }
  return false;
}

export async function rejectUnboundCustomizerZip(archive: Archive): Promise<void> {
  if (await qelt3ArchiveHasUnboundVariableCustomizers(archive)) {
    throw new Error(INCOMPLETE_CUSTOMIZER_ARCHIVE_ERROR);
  }
}

/** The nodes that the project's customizers need: variables and what drives them. */
export function snapshotCustomizerNodeIds(sharedProject: SharedProjectPayload): string[] {
  const nodes = sharedProjectNodes(sharedProject).filter(
    (node) => isVariableNode(node) || isVariableCustomizerNode(node),
  );
  return [...new Set(nodes.map(({ id }) => id))];
}

export function archiveMissingSnapshotCustomizers(
  archivedIds: ReadonlySet<string>,
  sharedProject: SharedProjectPayload,
): boolean {
  return snapshotCustomizerNodeIds(sharedProject).some((id) => !archivedIds.has(id));
}

export async function qelt3ArchiveMissingSnapshotCustomizers(
  archive: Archive,
  sharedProject: SharedProjectPayload,
): Promise<boolean> {
  return archiveMissingSnapshotCustomizers(await qelt3ArchiveNodeIds(archive), sharedProject);
}
