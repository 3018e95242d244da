/**
 * The part of the platform's schema that lies on the paths of our operations. Types are named bare, without list and
 * non-null marks. A name that is missing here is not an error: its value is written and read as plain JSON.
 */

export const Ops = { query: "Query", mutation: "Mutation", subscription: "Subscription" } as const;
/**
 * The same word serves twice: it is the keyword at the head of a document, and it picks the root
 * type in Ops where all look-ups of that operation begin. For "mutation" that is "Mutation", which
 * must therefore be a key of both tables below.
 */
export type OperationKind = keyof typeof Ops;

/**
 * A type whose entry equals this text has its string values written without quotes, so "equal_to"
 * becomes equal_to. Entries of input types are objects instead of strings, which is how the writer
 * tells them apart from enumerations and scalars.
 */
export const ENUM_MARKER = "enum";
/**
 * The text after this prefix is the key into the codecs: "scalar.JSONObject" leads to the encoder
 * of JSONObject, while "scalar.UUID" finds no codec and the value is written as its JSON text. The
 * enumeration marker must not start with this prefix, because the prefix is tested first.
 */
export const SCALAR_MARKER = "scalar.";

/** Member name to type name. */
export type Members = Readonly<Record<string, string>>;

/**
 * Trimming matters because a blank at either end would add an empty name. Splitting at any run of
 * white space lets a list stretch over several lines, as the enumerations do. An empty list still
 * yields one empty name, so callers pass at least one word.
 */
const words = (list: string): string[] => list.trim().split(/\s+/);

/** Expands `{ UUID: "id folderId" }` to `{ id: "UUID", folderId: "UUID" }`. */
function typed(namesByType: Readonly<Record<string, string>>): Members {
  // Names are unique within one table: a name listed under two types would silently keep the later
  // type. The inverted layout exists only in the source, and look-ups see plain name-to-type
  // pairs.
  return Object.fromEntries(
    Object.entries(namesByType).flatMap(([type, names]) => words(names).map((name) => [name, type])),
  );
}

/**
 * The callback runs once for each name. It can derive the entry from the name, as when
 * "ProjectNodePaginated" gets items of type "ProjectNode", or ignore the name and return one
 * shared object, as the fields that take byId do. Shared entries must not be changed in place,
 * since that would alter the other fields too.
 */
function each<T>(names: string, entry: (name: string) => T): Record<string, T> {
  return Object.fromEntries(words(names).map((name) => [name, entry(name)]));
}

/**
 * Maps "UUID" to "scalar.UUID" and so on. In the argument table the marker makes the writer treat
 * a value as one unit, even when it is a list. Decoding goes by the type name itself, so a
 * DateTime field is converted because its type is called DateTime. Adding a name here changes no
 * format by itself; that takes a codec in scalars.
 */
const SCALARS = each(
  "BigInt Currency DateTime Duration JSON JSONObject NonNegativeFloat NonNegativeInt SemVer SHA1HashOrUpload URL UUID",
  (name) => SCALAR_MARKER + name,
);

/**
 * Only the names of the enumerations are kept, not their values. The writer can thus check that a
 * value is a well-formed name, but a misspelt one goes out and is left to the platform. An
 * enumeration missing from this list would have its values sent in quotes, which GraphQL does not
 * accept for an enumeration.
 */
const ENUMS = each(
  `UserRoleEnum TextFilterEnum BooleanFilterEnum SortableFilterEnum NodeCategoryEnum TokenTypeColumnEnum
   MemberPermissionEnum EmailInvitationStatusEnum PermissionEnum QueryScopeEnum PresetCategory PresetSort ReferralTier
   CanvasWaitlistSort CanvasInvitationStatus OperationResultType`,
  () => ENUM_MARKER,
);

/**
 * One object, { id: "UUID" }, stands for the arguments of fields in all three root types. A change
 * meant for one of these fields needs a table of its own.
 */
const byId = typed({ UUID: "id" });
/**
 * Used alone for fields that take a project's id, and spread into the arguments of
 * createSharedProject, where it adds projectId to the shared project input.
 */
const byProject = typed({ UUID: "projectId" });
/**
 * The arguments that list and count queries have in common; only the filter type differs. For
 * allNodes, filters leads to NodeFiltersArgsWithLists, its category to NodeCategoryListFilter, and
 * the values in that to NodeCategoryEnum. That chain is why { category: { values: ["environment"]
 * } } is written as {category: {values: [environment]}}. A break anywhere along it would bring the
 * quotes back.
 */
const searchIn = (filters: string) => ({ filters, scope: "QueryScopeEnum", limit: "NonNegativeInt" });
/**
 * Here the filters are arguments themselves instead of members of a filters object, and the types
 * are the single-value ones. An id argument leads to StringFilter, whose filter is an enumeration,
 * while its value has no entry and is written as quoted text. Both folder types share this table
 * for their projects field.
 */
const projectsOfFolder = typed({
  StringFilter: "id name description picture kavrelVersion folderId",
  BooleanFilter: "readonly deleted",
  DateTimeFilter: "updatedAt createdAt",
  NonNegativeInt: "limit",
});
/**
 * Shared by the mutations that save a project, two of which add a type for nodes. Members left out
 * here, such as name, are written as plain JSON. Those typed JSONObject become literals with
 * unquoted keys, so their keys must be valid GraphQL names. Upload placeholders in files or
 * picture leave as quoted text like "$varObject3", and the transport removes the quotes when it
 * builds the form.
 */
const projectInput = typed({
  UUID: "id folderId activeNodes",
  JSONObject: "scene view settings credits files",
  SHA1HashOrUpload: "picture",
  SemVer: "kavrelVersion",
});

/** Enumerations and scalars, the arguments of fields, and the members of input types. Built-in types are left out. */
export const AllTypesProps: Readonly<Record<string, string | Members | Readonly<Record<string, Members>>>> = {
  ...SCALARS,
  ...ENUMS,
  Query: {
    ...each("user workspace folder node", () => byId),
    project: typed({ UUID: "id", DateTime: "version" }),
    ...each("allProjects allProjectsCount allProjectsPaginated", () =>
      searchIn("ProjectFiltersArgsWithLists"),
    ),
    ...each("allNodes allNodesCount", () => searchIn("NodeFiltersArgsWithLists")),
    projectState: byProject,
  },
  Mutation: {
    ...each("acceptGdprAndTou deleteProject", () => byId),
    ...each("createCommentMessage updateCommentMessage deleteCommentMessage", () =>
      typed({ UUID: "projectId nodeId commentId messageId", JSONObject: "user" }),
    ),
    createProjectState: typed({ UUID: "projectId", JSONObject: "state" }),
    updateUser: typed({ UUID: "id", QuestionnaireInputObjectType: "questionnaire" }),
    updateUserEmailDetails: typed({ UUID: "userId" }),
    updateProject: projectInput,
    createOrUpdateProject: { ...projectInput, nodes: "NodeTypeBaseInput" },
    createSharedProject: { ...projectInput, ...byProject, nodes: "SharedProjectNodeNode" },
    cloneProject: typed({ UUID: "id newId workspaceId" }),
    copyProject: typed({ UUID: "folderId id workspaceId newId" }),
    generateUploadLinks: { binaries: "BinaryHashInput" },
  },
  Subscription: {
    projectUpdated: byId,
    ...each("projectCreated projectDeleted", () => typed({ UUID: "folderId" })),
    commentCreated: byProject,
  },
  UserNode: {
    workspaces: typed({
      StringFilter: "id name picture ownerId",
      DateTimeFilter: "createdAt",
      NonNegativeInt: "limit",
    }),
  },
  ...each("FolderNode WorkspaceFolderNode", () => ({ projects: projectsOfFolder })),

  StringFilter: { filter: "TextFilterEnum" },
  BooleanFilter: { filter: "BooleanFilterEnum" },
  DateTimeFilter: { filter: "SortableFilterEnum", value: "DateTime" },
  NonNegativeIntFilter: { filter: "SortableFilterEnum", value: "NonNegativeInt" },
  NodeCategoryFilter: { filter: "TextFilterEnum", value: "NodeCategoryEnum" },
  MemberPermissionFilter: { filter: "TextFilterEnum", value: "MemberPermissionEnum" },
  EmailInvitationStatusFilter: { filter: "TextFilterEnum", value: "EmailInvitationStatusEnum" },
  UserRoleFilter: { filter: "TextFilterEnum", value: "UserRoleEnum" },
  StringListFilter: {},
  NodeCategoryListFilter: { values: "NodeCategoryEnum" },
  ProjectFiltersArgsWithLists: typed({
    StringListFilter: "id name description folderId workspaceId",
    BooleanFilter: "readonly archived",
    DateTimeFilter: "updatedAt createdAt",
  }),
  NodeFiltersArgsWithLists: typed({
    StringListFilter: "id name description projectId folderId workspaceId",
    NodeCategoryListFilter: "category",
    BooleanFilter: "libraryItem inArchivedProject",
    DateTimeFilter: "createdAt",
  }),
  NodeTypeBaseInput: typed({
    UUID: "id",
    NodeCategoryEnum: "category",
    JSONObject: "data files",
    DateTime: "createdAt",
  }),
  SharedProjectNodeNode: typed({
    UUID: "id",
    NodeCategoryEnum: "category",
    JSONObject: "data files",
    SHA1HashOrUpload: "binaries",
  }),
  BinaryHashInput: {},
  QuestionnaireInputObjectType: typed({
    QuestionnaireDataInputObjectType: "occupation reasonToLeave companyInfo",
  }),
  QuestionnaireDataInputObjectType: { subscribedForDays: "NonNegativeFloat" },
};

/** Scalars, and the fields of the root and object types. */
export const ReturnTypes: Readonly<Record<string, string | Members>> = {
  ...SCALARS,
  Query: typed({
    UserNode: "user",
    Policies: "policies",
    WorkspaceNode: "workspace",
    FolderNode: "folder",
    ProjectNode: "project allProjects",
    ProjectNodePaginated: "allProjectsPaginated",
    NodeNode: "node",
    NodeNodeBase: "allNodes",
    Int: "allProjectsCount allNodesCount",
    ProjectStateNode: "projectState",
  }),
  Mutation: typed({
    ProjectStateNode: "createProjectState",
    UserNode: "acceptGdprAndTou updateUser",
    UserEmailDetailsNode: "updateUserEmailDetails",
    ProjectNode: "updateProject createOrUpdateProject",
    SharedProjectNode: "createSharedProject",
    Int: "deleteProject",
    OperationResult: "cloneProject copyProject",
    CommentNode: "createCommentMessage updateCommentMessage deleteCommentMessage",
    UploadLink: "generateUploadLinks",
  }),
  Subscription: typed({
    ProjectNode: "projectUpdated projectCreated projectDeleted",
    CommentNode: "commentCreated",
  }),
  ...each(
    "UserWorkspaceNodePaginated WorkspaceFolderNodePaginated ProjectNodePaginated NodeNodePaginated",
    (name) => ({ items: name.replace("Paginated", ""), cursor: "String", remaining: "BigInt" }),
  ),
  UserNode: typed({
    UUID: "id",
    String: "username firstName lastName biography picture internalNotes",
    JSONObject: "questionnaire",
    NonNegativeFloat: "tou gdpr",
    Boolean: "isTouCurrent isGdprCurrent isCiamUser",
    DateTime: "createdAt",
    UserEmailDetailsNode: "emailDetails",
    UserLocationDetailsNode: "locationDetails",
    TokenNode: "tokens",
    EmailInvitationNode: "emailInvitations",
    PermissionsUserNode: "permissions",
    UserWorkspaceNodePaginated: "workspaces",
  }),
  UserEmailDetailsNode: typed({
    String: "email notifyComments",
    Boolean: "newsletter undeliverable",
    UUID: "verificationToken",
  }),
  UserLocationDetailsNode: { location: "String", geo: "JSONObject" },
  PermissionsUserNode: { role: "UserRoleEnum" },
  TokenNode: { id: "UUID", name: "String", type: "TokenTypeColumnEnum" },
  EmailInvitationNode: {
    id: "UUID",
    email: "String",
    permission: "MemberPermissionEnum",
    status: "EmailInvitationStatusEnum",
    createdAt: "DateTime",
    workspace: "WorkspaceNode",
  },
  UserWorkspaceNode: typed({
    UUID: "id",
    String: "name picture",
    NonNegativeInt: "ordering",
    PermissionEnum: "permission",
  }),
  WorkspaceNode: typed({
    UUID: "id",
    String: "name picture customDomain workspaceRolePermissions",
    DateTime: "createdAt",
    UserNode: "owner",
    WorkspaceFolderNodePaginated: "folders",
  }),
  WorkspaceFolderNode: {
    id: "UUID",
    name: "String",
    isHomeFolder: "Boolean",
    ordering: "NonNegativeInt",
    projects: "ProjectNodePaginated",
  },
  FolderNode: { id: "UUID", name: "String", workspace: "WorkspaceNode", projects: "ProjectNodePaginated" },
  ProjectNode: typed({
    UUID: "id folderId",
    String: "name description picture forkedFromId keywords published imports",
    JSONObject: "scene view credits settings",
    File: "files",
    SemVer: "kavrelVersion",
    Boolean: "readonly deleted",
    DateTime: "createdAt updatedAt history",
    FolderNode: "folder",
    NodeNodePaginated: "nodes",
  }),
  SharedProjectNode: typed({
    UUID: "id",
    String: "name description picture keywords imports",
    JSONObject: "files scene credits settings",
    SemVer: "kavrelVersion",
    DateTime: "createdAt",
  }),
  File: typed({ String: "purpose status urls", NonNegativeInt: "sizes" }),
  ...each("NodeNode NodeNodeBase", () =>
    typed({
      UUID: "id",
      String: "name description forkedFromId projectId binaries",
      NodeCategoryEnum: "category",
      JSONObject: "data files",
      Boolean: "libraryItem",
      DateTime: "createdAt",
    }),
  ),
  ProjectStateNode: { id: "String", state: "JSONObject" },
  CommentNode: { id: "UUID", createdAt: "DateTime" },
  Policies: typed({ NonNegativeFloat: "gdprVersion touVersion", DateTime: "gdprEffectiveAt touEffectiveAt" }),
  OperationResult: { result: "OperationResultType" },
  UploadLink: typed({ String: "hash uploadUrl key" }),
};
