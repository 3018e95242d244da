/*
 * Changes projects and their comments through GraphQL mutations. Each function builds the
 * arguments, sends them with `mutateField` and runs that inside `runOperation`, which is given a
 * message and the ids concerned. Property edits, renames and file lists share the `updateProject`
 * mutation and differ in their arguments and in the fields they select; deletion, copying and
 * comments have mutations of their own. What comes back is converted to the client's records,
 * returned as it is, or dropped.
 */
import type { Cloud } from "../../core/platform/cloud";
import type { ProjectFile } from "../../core/settings/projectInfo";
import { runOperation } from "../errors";
import { mutateField } from "../graphql/rootFields";
import { fields, graphQLOperationResultQuery, graphQLProjectFullQuery } from "../graphql/selections";
import type { ApiNode, ApiProject, Instant, JsonObject } from "../records/apiRecords";
import {
  type ModelBase,
  resourcesNodeToModelBase,
  resourcesProjectToModelBase,
} from "../records/conversions";
import { Entities, EntityActionStatus, EntityActions, type EntityLogRecord } from "../records/entityLog";
import { type FileUpload, processFileOrRefs } from "../records/fileUploads";

export interface ProjectProps {
  readonly name?: string;
  readonly description?: string;
  readonly keywords?: readonly string[];
  /** The ids of the copies that were published from the project. */
  readonly published?: readonly string[];
  readonly zintaraSettings?: JsonObject;
  readonly folder?: string;
  readonly readonly?: boolean;
  readonly deleted?: boolean;
}

export interface ProjectCopyRequest {
  /** Clones into the workspace instead of copying into the folder. */
  readonly clone: boolean;
  readonly id: string;
  readonly newId: string;
  readonly workspaceId: string;
  /**
   * Used for a copy; a clone leaves it out of the request.
   */
  readonly folderId?: string;
}

/**
 * A falsy instant is returned unchanged, because `new Date(undefined).toISOString()` would throw a
 * RangeError.
 */
const toIsoString = (instant?: Instant) => instant && new Date(instant).toISOString();

/**
 * Presents an updated project as a log entry for a successful update. `createdAt` is the local
 * time of this conversion, while the project's own times go into `timeCreated` and `timeUpdated`.
 * The old data stays empty, so the record can't be used to work out what changed.
 */
function toLogRecord(project: ApiProject): EntityLogRecord {
  // Takes `view` out of the model, so that it doesn't end up in `entityDataNew`.
  const { view, ...model } = resourcesProjectToModelBase(project);
  return {
    logId: "",
    createdAt: new Date().toISOString(),
    sourceType: "",
    sourceUserId: "",
    teamId: "",
    entityType: Entities.model,
    entityId: project.id,
    entityAction: EntityActions.update,
    entityActionStatus: EntityActionStatus.success,
    entityDataOld: {},
    entityDataNew: {
      ...model,
      category: "PROJECT",
      timeCreated: toIsoString(project.createdAt),
      timeUpdated: toIsoString(project.updatedAt),
      files: project.files ?? [],
      forkedFromId: undefined,
    },
    isNew: false,
  };
}

/**
 * Resolves with an array of one record, built from the project that the mutation returns and not
 * from `props`.
 */
export function putProps(id: string, props: ProjectProps, cloud?: Cloud): Promise<EntityLogRecord[]> {
  const {
    name,
    description,
    keywords,
    published,
    zintaraSettings: settings,
    folder: folderId,
    readonly,
    deleted,
  } = props;
  // Two properties change their names on the way: `zintaraSettings` is sent as `settings`, and
  // `folder` as `folderId`.
  const args = { id, name, description, keywords, published, settings, folderId, readonly, deleted };
  return runOperation(
    "Resources API: Error while trying to PUT /props",
    async () => [toLogRecord(await mutateField("updateProject", [args, graphQLProjectFullQuery], cloud))],
    { projectId: id, props },
  );
}

/**
 * Selects just the two fields, and resolves with the answer unconverted.
 */
export function renameProject(
  id: string,
  name: string,
  cloud?: Cloud,
): Promise<{ id: string; name: string }> {
  return runOperation(
    "Resources API: Error while trying to rename project",
    () => mutateField("updateProject", [{ id, name }, fields("id name")], cloud),
    { projectId: id, name },
  );
}

/** Replaces the project's list of files, and resolves with the new one. */
export function uploadProjectFiles(
  id: string,
  allFiles: readonly (ProjectFile | FileUpload)[],
  cloud?: Cloud,
): Promise<ProjectFile[]> {
  const upload = async () => {
    // The same object goes to `processFileOrRefs` and then along with the mutation, so whatever
    // that step puts into it travels with the request. The files therefore have to be processed
    // before the mutation is sent.
    const variables = {};
    const files = await processFileOrRefs(allFiles, variables);
    const field = [
      { id, files },
      { id: true, files: fields("sizes urls purpose status") },
    ] as const;
    return (await mutateField<{ files: ProjectFile[] }>("updateProject", field, cloud, { variables })).files;
  };
  return runOperation("Error updating the file", upload, { projectId: id });
}

export async function deleteModelForever(id: string, cloud?: Cloud): Promise<void> {
  // `true` in place of a selection asks for a field that has no subfields.
  const remove = () => mutateField("deleteProject", [{ id }, true], cloud);
  await runOperation("Error while trying to delete model forever", remove, { id });
}

/** The platform reports only success, so the result has none of the new project's fields. */
export function postCopy(request: ProjectCopyRequest, cloud?: Cloud): Promise<ModelBase> {
  const { clone, id, newId, workspaceId, folderId } = request;
  const name = clone ? "cloneProject" : "copyProject";
  // With `clone` set and a `folderId` of "f", the request is `cloneProject` with the two project
  // ids and the workspace, and the folder is dropped. Without `clone` it is `copyProject` with all
  // four.
  const args = clone ? { id, newId, workspaceId } : { folderId, id, workspaceId, newId };
  return runOperation(
    "Error while trying to copy project",
    async () =>
      resourcesNodeToModelBase(await mutateField<ApiNode>(name, [args, graphQLOperationResultQuery], cloud)),
    { ...request },
  );
}

/**
 * Makes one function for each kind of comment change. The comment's properties are spread after
 * `projectId`, so a `projectId` inside the comment would win. The answer is awaited for its
 * failure and then dropped, and `verb` appears just in the message, as in "Error while trying to
 * post a comment".
 */
const commentOperation =
  (verb: string, mutation: string, selection: string) =>
  async (projectId: string, comment: JsonObject, cloud?: Cloud): Promise<void> => {
    const send = () => mutateField(mutation, [{ projectId, ...comment }, fields(selection)], cloud);
    await runOperation(`Error while trying to ${verb} a comment`, send, { projectId, comment });
  };

export const postComment = commentOperation("post", "createCommentMessage", "id createdAt");
export const putComment = commentOperation("put", "updateCommentMessage", "id createdAt");
export const deleteComment = commentOperation("delete", "deleteCommentMessage", "id");
