/*
 * Answers GraphQL requests from the platform's state. The schema is built once when the module
 * loads, while each request gets a Resolver of its own, which remembers the platform and the
 * request. Root methods first find the item and check access, then turn it into a plain node whose
 * costlier fields are functions that run when the query asks for them. Refusals are thrown as
 * GraphQL errors and end up in the result's errors.
 */
import {
  buildSchema,
  type ExecutionResult,
  GraphQLError,
  type GraphQLScalarType,
  graphql,
  valueFromASTUntyped,
} from "graphql";
import { isRecord } from "../../shared/qelt3/ids";
import { json, type PlatformRequest, type PlatformResponse } from "../http";
import type { Platform } from "../platform";
import { binaryPath } from "../sample/binaries";
import type { Folder, Project, Workspace } from "../sample/workspaces";
import type { Account } from "../state/account";
import { POLICIES } from "../state/policies";
import { findDefaultEnvironment } from "./defaultEnvironment";
import source from "./schema.graphql?raw";
import { buildPayload } from "./sharedProjects";

const schema = buildSchema(source);
/**
 * A scalar built from schema text accepts any value. This is the object that the schema itself
 * uses, so replacing its two parse functions makes all UUID arguments checked.
 */
const uuid = schema.getType("UUID") as GraphQLScalarType;
// Called for values that arrive as variables; parseLiteral below covers those written into the
// query.
uuid.parseValue = (value) => {
  // Either case passes, and the version digit isn't checked. The value is returned as it came, not
  // in lower case.
  if (typeof value === "string" && /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(value)) return value;
  throw new GraphQLError("This is no UUID");
};
// The literal becomes a plain value first, so both ways share one check: an unquoted 5 turns into
// the number 5 and is refused.
uuid.parseLiteral = (node, variables) => uuid.parseValue(valueFromASTUntyped(node, variables));

interface BooleanFilter {
  readonly filter?: "equal_to" | "not_equal_to";
  readonly value?: boolean;
}

interface Id {
  readonly id: string;
}

/**
 * The code goes into the error's extensions, where a client can tell the cases apart without
 * reading the message.
 */
const refusal = (code: "UNAUTHENTICATED" | "FORBIDDEN", message: string) =>
  new GraphQLError(message, { extensions: { code } });

/** The root resolver of one request. Each method resolves the field of its name. */
class Resolver {
  /**
   * The library's default resolver calls a method of the root value with the field's arguments as
   * the first parameter, which is why the methods below take one object.
   */
  constructor(
    private readonly platform: Platform,
    private readonly request: PlatformRequest,
  ) {}

  /**
   * Reading this is the sign-in check: it throws without a session, so the field that needed it
   * fails with UNAUTHENTICATED. Methods that must work for strangers have to avoid it.
   */
  private get account(): Account {
    const account = this.platform.accountOf(this.request);
    if (account === null) throw refusal("UNAUTHENTICATED", "Nobody is signed in");
    return account;
  }

  user() {
    return this.userNode(this.account);
  }

  policies() {
    return POLICIES;
  }

  workspace({ id }: Id) {
    const found = this.visible(this.platform.library.workspace(id));
    return (
      found && {
        id,
        name: found.name,
        picture: this.picture(found.picture),
        folders: { items: found.folders.map((folder) => this.folderNode(folder)) },
      }
    );
  }

  folder({ id }: Id) {
    const found = this.visible(this.platform.library.folder(id));
    return found && this.folderNode(found);
  }

  project({ id }: Id) {
    const found = this.readableProject(id);
    return found && this.projectNode(found);
  }

  /**
   * Doesn't read the account, so it also answers without a session.
   */
  node({ id }: Id) {
    return findDefaultEnvironment(id, this.request);
  }

  /**
   * The right to read the project decides about its states. If the project is unknown, the result
   * is null and no state is looked up.
   */
  projectState({ id, projectId }: Id & { projectId: string }) {
    return this.readableProject(projectId) && this.platform.projectStates.find(projectId, id);
  }

  /**
   * Being able to read the project is enough to store a state for it, which includes strangers if
   * the project is public.
   */
  createProjectState({ projectId, state }: { projectId: string; state: unknown }) {
    return this.readableProject(projectId) && this.platform.projectStates.create(projectId, state);
  }

  acceptGdprAndTou({ id, gdpr, tou }: Id & { gdpr?: boolean; tou?: boolean }) {
    // Spreading false or undefined adds nothing, so a consent can be given here but not withdrawn.
    // With only tou set to true, the change is just the current touVersion, and gdpr keeps its
    // stored value.
    return this.updateOwn(id, {
      ...(gdpr && { gdpr: POLICIES.gdprVersion }),
      ...(tou && { tou: POLICIES.touVersion }),
    });
  }

  updateUser(changes: Id & Partial<Account> & { questionnaire?: { occupation?: { value?: string } } }) {
    // The account stores the occupation flat, while the API nests it in a questionnaire; userNode
    // does the reverse. The id is taken out so that it selects the account and is never among the
    // changes.
    const { id, questionnaire, ...names } = changes;
    const occupation = questionnaire?.occupation?.value;
    return this.updateOwn(id, { ...names, ...(occupation !== undefined && { occupation }) });
  }

  updateUserEmailDetails({ userId, newsletter }: { userId: string; newsletter?: boolean }) {
    // Without a newsletter value, the change is empty, but the ownership check still runs and the
    // user is still returned.
    return this.updateOwn(userId, newsletter === undefined ? {} : { newsletter });
  }

  private updateOwn(id: string, changes: Partial<Account>) {
    const { account } = this;
    if (account.id !== id) throw refusal("FORBIDDEN", "This is somebody else's account");
    this.platform.accounts.update(account, changes);
    // The node is built from the same object that was given to update, so the answer relies on
    // update writing its changes into that object.
    return this.userNode(account);
  }

  /** Checks that the user is a member of the item's workspace; null for an unknown id. */
  private visible<T>(found: { readonly item: T; readonly workspace: Workspace } | undefined): T | null {
    // The account is read before the item is looked at, so a signed-out client gets
    // UNAUTHENTICATED for unknown ids too.
    const { workspaceIds } = this.account;
    if (found === undefined) return null;
    if (!workspaceIds.includes(found.workspace.id))
      throw refusal("FORBIDDEN", "You are no member of this workspace");
    return found.item;
  }

  /** Anyone may read a project that is shared publicly, as its share page does. */
  private readableProject(id: string): Project | null {
    const { library } = this.platform;
    const found = library.project(id);
    const project = found?.item;
    // All three conditions must hold. Otherwise visible decides, which needs a session and
    // membership, so members can still read their private, deleted or unpublished projects.
    const isPublic =
      project && !project.isPrivate && !project.deleted && library.published(project).length > 0;
    return isPublic ? project : this.visible(found);
  }

  /**
   * A project doesn't name its folder, so the folders of its workspace are searched for the same
   * object; an equal copy wouldn't be found.
   */
  private placeOf(project: Project) {
    const workspace = this.platform.library.project(project.id)?.workspace;
    const folder = workspace?.folders.find(({ projects }) => projects.includes(project));
    if (!workspace || !folder) return null;
    const { id, name, picture } = workspace;
    return {
      id: folder.id,
      workspace: { id, name, picture: this.picture(picture), permissions: { name: "team" } },
    };
  }

  private picture(name: string): string {
    return this.request.urlOf("cloudfront", binaryPath(name));
  }

  private userNode(account: Account) {
    // The stored consents are version numbers. An account that accepted version 1 stops being
    // current once the policy is at 2, and a higher stored version still counts as current.
    const { id, username, tou, gdpr, firstName, lastName, occupation, email, newsletter, verificationToken } =
      account;
    return {
      id,
      username,
      picture: null,
      tou,
      gdpr,
      isTouCurrent: tou >= POLICIES.touVersion,
      isGdprCurrent: gdpr >= POLICIES.gdprVersion,
      firstName,
      lastName,
      questionnaire: occupation === null ? null : { occupation: { value: occupation } },
      isCiamUser: account.method === "sso",
      emailDetails: { email, newsletter, verificationToken },
      workspaces: {
        items: this.platform.library.workspacesOf(account).map((workspace) => ({
          ...workspace,
          picture: this.picture(workspace.picture),
        })),
      },
    };
  }

  private folderNode({ id, name, ordering, projects }: Folder) {
    return {
      id,
      name,
      ordering,
      // A function, because the field takes an argument: the default resolver calls it with the
      // query's filter.
      projects: ({ deleted }: { deleted?: BooleanFilter }) => ({
        items: projects
          .filter((project) => matches(deleted, project.deleted === true))
          .map((project) => this.projectNode(project)),
      }),
    };
  }

  private projectNode(project: Project) {
    const { id, name, description, keywords, kavrelVersion, updatedAt } = project;
    // Deferred so that listing projects by name doesn't build a scene for each of them.
    const payload = () => buildPayload(project, id, this.request);
    return {
      id,
      name,
      description,
      keywords,
      picture: project.picture === undefined ? null : this.picture(project.picture),
      published: this.platform.library.published(project),
      kavrelVersion,
      updatedAt,
      deleted: project.deleted === true,
      view: { ar: arSettings(project) },
      scene: () => payload().scene,
      files: () => payload().files,
      settings: {},
      // Without a folder this is undefined, which GraphQL sends as null.
      folderId: () => this.placeOf(project)?.id,
      folder: () => this.placeOf(project),
    };
  }
}

function matches(filter: BooleanFilter | undefined, value: boolean): boolean {
  // No filter, or one without a value, keeps everything, deleted projects included.
  if (filter?.value === undefined) return true;
  // A missing operator means equal_to. With not_equal_to and true, a project that isn't deleted
  // gives false === false, so it is kept; a deleted one gives true === false and is left out.
  return (filter.value === value) === (filter.filter !== "not_equal_to");
}

const arSettings = ({ hasAr }: Project) =>
  hasAr
    ? {
        enabled: true,
        scaling: true,
        sceneScale: 1,
        button: {
          image: "ar-button.svg",
          width: 160,
          alignment: "bottom-right",
          padding: 24,
          enableXr: true,
        },
      }
    : { enabled: false };

/** Invalid documents get status 200 with their errors, like any other. */
export async function executeGraphql(
  platform: Platform,
  request: PlatformRequest,
): Promise<PlatformResponse> {
  const { query, variables } = await request.json();
  // Syntax errors, validation errors and errors thrown by resolvers all arrive in the result, so
  // they don't reject this promise.
  const result: ExecutionResult = await graphql({
    schema,
    source: typeof query === "string" ? query : "",
    rootValue: new Resolver(platform, request),
    variableValues: isRecord(variables) ? variables : undefined,
  });
  return json(result);
}
