/*
 * Saves a project in two stages: prepare puts files and binaries into storage and builds the node
 * records, and then one mutation writes the project. The category of the root node picks that
 * mutation, createSharedProject for a published copy and createOrUpdateProject otherwise. Both
 * paths describe their arguments as plain values and pairs of type and value, which sendMutation
 * sorts into literals and variables for executeSaveMutationDirect. The order within prepare
 * matters, because the hashes from the upload feed the check of references as well as the node
 * records.
 */
import type { Cloud } from "../../core/platform/cloud";
import type { ProjectFile } from "../../core/settings/projectInfo";
import type { RepoNode } from "../../loading/archive/repoNode";
import type { ProjectPayload } from "../../loading/projectPayload";
import { FilePurpose, type VIEW_SAVE_STRATEGY } from "../enums";
import { ErrorWithExtras, runOperation } from "../errors";
import { mutateField } from "../graphql/rootFields";
import { type FileUpload, isFileUpload } from "../records/fileUploads";
import { isProjectNodeType, NodeType } from "../records/nodeType";
import { uploadProjectFiles } from "../requests/projectMutations";
import { verifyReferencedBinaryDependencies } from "./binaryReferences";
import { createView, generateCredits, prepareNodesForProjectSave, type SavedNode } from "./savedRecords";
import { executeSaveMutationDirect, type SaveArgument, type SaveVariable } from "./saveMutation";
import { uploadBinariesIfNeeded } from "./uploadBinaries";
import type { BinaryUploadDiagnostics } from "./uploadDiagnostics";

/**
 * Extends the diagnostics so that the arguments can themselves be passed as diagnostics to the
 * upload and the check of references.
 */
export interface SaveProjectArguments extends BinaryUploadDiagnostics {
  readonly cloud?: Cloud;
  readonly nodesToSave: Omit<ProjectPayload, "files"> & {
    readonly files: readonly (ProjectFile | FileUpload)[];
  };
  /** Empty for none. */
  readonly folderId?: string;
  readonly forkedFromId?: string | null;
  readonly isNewProject?: boolean;
  /** The project that a published copy belongs to. */
  readonly originalProjectId?: string;
  readonly qeltVersion?: string;
  readonly viewSaveStrategy?: VIEW_SAVE_STRATEGY;
}

/**
 * The payload taken apart: the root node is separate from the other nodes, and the thumbnail has
 * been taken out of the binaries.
 */
interface PreparedSave {
  readonly projectNode: RepoNode & { readonly imports?: readonly string[] };
  readonly thumbnail: Blob;
  readonly files: readonly ProjectFile[];
  readonly nodes: readonly SavedNode[];
}

type Literals = Readonly<Record<string, string | null | undefined>>;
/** By argument name. */
type TypedValues = Readonly<Record<string, readonly [type: string, value: unknown]>>;

/**
 * prepare writes this name into a thumbnail url and sendMutation gives it to the picture variable.
 * If the two differed, the url would name a variable that the mutation doesn't have.
 */
const THUMBNAIL_VARIABLE = "varObject0";

/**
 * Stores a project, or a published copy of it, and resolves with its id. The project changes only with the last
 * request, once all its binaries are in storage. The payload is left as it is, so a failed save can be repeated.
 */
export async function saveProject(args: SaveProjectArguments): Promise<string> {
  const { projectId, folderId, qeltVersion, originalProjectId } = args;
  const info = { projectId, folderId, qeltVersion, originalProjectId };
  // Only the preparation runs under this message. Errors of the final mutation reach the caller as
  // they are.
  const prepared = await runOperation(
    "Error while preparing save to Resources API",
    () => prepare(args),
    info,
  );
  const isPublishing = prepared.projectNode.category === NodeType.PROJECT_PUBLISHED;
  return (isPublishing ? processAndSaveSharedProject : processAndSaveProject)(prepared, args);
}

async function prepare(args: SaveProjectArguments): Promise<PreparedSave> {
  const { nodesToSave: payload, cloud } = args;
  // The first root is the project; further roots are not looked at here.
  const projectNode = payload.nodes.find(({ id }) => id === payload.rootNodes[0]);
  if (!projectNode) throw new Error("Failed to save project! The project node is missing!");
  // The thumbnail is found by the first name in the root's thumbnails. It travels inside the
  // mutation as the picture, so it is taken out of the binaries that are uploaded below.
  const thumbnail = payload.binaries.find(({ name }) => name === projectNode.thumbnails?.[0]);
  if (!thumbnail) {
    const message =
      "Missing thumbnail pictureBuffer in Zip file that is defined as a dependency. Can't upload.";
    throw new ErrorWithExtras(message, { projectType: "NORMAL" });
  }
  // Compared by identity, and filter makes new arrays, so the payload keeps its root node and its
  // thumbnail for another try.
  const nodes = payload.nodes.filter((node) => node !== projectNode);
  const binaries = payload.binaries.filter((binary) => binary !== thumbnail);

  const files = await storeFiles(projectNode.name, args);
  const hashes = await uploadBinariesIfNeeded(binaries, cloud, args);
  // Has to wait for the upload, because names in this payload are resolved through the hashes it
  // returns.
  await verifyReferencedBinaryDependencies(nodes, hashes, args);
  // A custom thumbnail among the stored files wins. Otherwise the url is "$varObject0", which
  // refers to the picture sent along in the same mutation.
  const libItemThumbnail = files.find(({ purpose }) => purpose === FilePurpose.THUMB_CUSTOM) ?? {
    purpose: FilePurpose.THUMB_CUSTOM,
    urls: [`$${THUMBNAIL_VARIABLE}`],
  };
  const savedNodes = prepareNodesForProjectSave(projectNode.id, nodes, libItemThumbnail, hashes);
  if (!isProjectNodeType(projectNode.category)) throw new Error("Invalid root node!");
  return { projectNode, thumbnail: thumbnail.blob, files, nodes: savedNodes };
}

/**
 * Resolves with the file list that the mutation will send. Without new uploads that is the stored
 * entries, and no request is made.
 */
async function storeFiles(name: string, args: SaveProjectArguments): Promise<readonly ProjectFile[]> {
  const { projectId: id, nodesToSave, cloud } = args;
  const stored = nodesToSave.files.filter((file): file is ProjectFile => !isFileUpload(file));
  const uploads = nodesToSave.files.filter(isFileUpload);
  if (uploads.length === 0) return stored;
  // Files are attached to a project by its id, so a new project is first created with an empty
  // scene. The save's own mutation fills it in later.
  if (args.isNewProject) {
    // An empty folderId means no folder, so it is turned into undefined and not sent as an id.
    const project = { id, name, scene: {}, folderId: args.folderId || undefined };
    await mutateField("createOrUpdateProject", [project, { id: true }], cloud);
  }
  // This replaces the project's list: without the stored files, a save that fails later would lose them.
  return uploadProjectFiles(id, [...stored, ...uploads], cloud);
}

/**
 * The version kept in the node goes before the one the caller gives. Fields that are undefined are
 * left out of the mutation.
 */
const describeProject = ({ projectNode }: PreparedSave, args: SaveProjectArguments): Literals => ({
  name: projectNode.name,
  description: projectNode.description,
  kavrelVersion: projectNode.qeltVersion ?? args.qeltVersion,
});

/**
 * The type names are copied into the variable declarations, so they have to match the server's
 * schema. In scene, nodeDependencies is spread last and replaces an entry of that name in data.
 */
const contentOf = ({ projectNode, thumbnail }: PreparedSave): TypedValues => ({
  picture: ["SHA1HashOrUpload!", thumbnail],
  keywords: ["[String]", projectNode.keywords],
  scene: ["JSONObject!", { ...projectNode.data, nodeDependencies: projectNode.nodeDependencies }],
  credits: ["[JSONObject]", generateCredits(projectNode)],
});

function processAndSaveProject(prepared: PreparedSave, args: SaveProjectArguments): Promise<string> {
  const { projectNode } = prepared;
  const view = createView(args.viewSaveStrategy);
  // Values can be left out in two ways. An undefined literal never enters the document; a pair
  // with an undefined value is still declared, but JSON.stringify drops its value, which GraphQL
  // treats as an argument that wasn't given.
  return sendMutation("createOrUpdateProject", args.cloud, {
    id: projectNode.id,
    ...describeProject(prepared, args),
    forkedFromId: args.forkedFromId,
    ...contentOf(prepared),
    // A save that knows of no published copies doesn't withdraw those that others have made since.
    published: ["[String]", projectNode.published?.length ? projectNode.published : undefined],
    imports: ["[String]", projectNode.imports],
    settings: ["JSONObject", projectNode.zintaraSettings],
    files: ["[JSONObject]", prepared.files],
    activeNodes: ["[UUID]", args.nodesToSave.activeNodes],
    nodes: ["[NodeTypeBaseInput]", prepared.nodes],
    folderId: args.folderId || undefined,
    view: view && ["JSONObject", view],
  });
}

function processAndSaveSharedProject(prepared: PreparedSave, args: SaveProjectArguments): Promise<string> {
  const { projectNode } = prepared;
  // A copy sends no folder, file list, active nodes or view, but it does name the project it
  // belongs to. projectId is taken off each node, as it is already an argument of the mutation.
  return sendMutation("createSharedProject", args.cloud, {
    id: projectNode.id,
    projectId: args.originalProjectId ?? args.projectId,
    ...describeProject(prepared, args),
    ...contentOf(prepared),
    imports: ["[String]", projectNode.imports],
    settings: ["JSONObject", projectNode.zintaraSettings],
    nodes: ["[SharedProjectNodeNode]", prepared.nodes.map(({ projectId, ...node }) => node)],
  });
}

/** Values with a type become variables, and the others literals. */
async function sendMutation(
  mutationName: string,
  cloud: Cloud,
  values: Readonly<Record<string, Literals[string] | TypedValues[string]>>,
): Promise<string> {
  const args: Record<string, SaveArgument> = {};
  const variables: SaveVariable[] = [];
  for (const [key, value] of Object.entries(values)) {
    // Pairs are arrays, for which typeof gives "object". It gives the same for null, so null is
    // tested separately and stays a literal.
    if (typeof value !== "object" || value === null) {
      args[key] = { kind: "literal", value };
      continue;
    }
    // keywords becomes varKeywords and activeNodes becomes varActiveNodes. picture keeps the fixed
    // name, since prepare has already used it in a url.
    const name = key === "picture" ? THUMBNAIL_VARIABLE : `var${key[0].toUpperCase()}${key.slice(1)}`;
    args[key] = { kind: "var", name };
    variables.push({ name, type: value[0], value: value[1] });
  }
  const spec = { mutationName, args, selection: "{ id createdAt }", variables };
  const saved = (await executeSaveMutationDirect(spec, cloud)) as { id?: string } | null | undefined;
  // The cast above checks nothing, and the answer may be null or lack the field. Without an id the
  // save counts as failed, even though the request itself went through.
  if (!saved?.id) throw new Error("The platform did not confirm the save");
  return saved.id;
}
