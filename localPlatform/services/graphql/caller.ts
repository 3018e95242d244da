import { GraphQLError } from "graphql";
import type { PermissionType } from "../../../shared/permissions";
import type { PlatformRequest } from "../../http";
import type { Platform } from "../../platform";
import type { Workspace } from "../../sample/workspaces";
import type { Account } from "../../state/account";
import type { Placed } from "../../state/library";
import { isPublic, type StoredProject, type Version } from "../../state/storedProject";
import { buildPayload } from "../sharedProjects";

type ProjectPayload = ReturnType<typeof buildPayload>;

export const refusal = (code: "UNAUTHENTICATED" | "FORBIDDEN" | "BAD_USER_INPUT", message: string) =>
  new GraphQLError(message, { extensions: { code } });

const MAX_VALUES = 500_000;

/** It has a path already, so that it isn't copied for each of the fields that it fails. */
export const TOO_MUCH = new GraphQLError("This request asks for too much", { path: [] });

/** Who has sent a GraphQL request. Its checks throw the error that the client gets. */
export class Caller {
  private valuesLeft = MAX_VALUES;
  private readonly payloads = new Map<Version, ProjectPayload>();

  constructor(
    readonly platform: Platform,
    readonly request: PlatformRequest,
  ) {}

  /** Counts the values of the response: aliases and nested lists could multiply them without end. */
  spend(values: number): void {
    this.valuesLeft -= values;
    if (this.isSpent) throw TOO_MUCH;
  }

  get isSpent(): boolean {
    return this.valuesLeft < 0;
  }

  /** A project's scene and nodes. Strangers get what was last published, never the working state. */
  payloadOf({ item: project, workspace }: Placed<StoredProject>): ProjectPayload {
    const { platform, request } = this;
    const isMember = this.may("project_read", workspace);
    const version = isMember ? project : (platform.library.snapshot(project.published[0]) ?? project);
    const payload = this.payloads.get(version) ?? buildPayload(platform, version, request);
    this.payloads.set(version, payload);
    this.spend(payload.nodes.length);
    return payload;
  }

  get account(): Account {
    const account = this.platform.accountOf(this.request);
    if (account === null) throw refusal("UNAUTHENTICATED", "Nobody is signed in");
    return account;
  }

  /** Checks that the user is a member of the item's workspace; null for an unknown id. */
  visible<T>(found: Placed<T> | undefined): Placed<T> | null {
    const { workspaceIds } = this.account;
    if (found === undefined) return null;
    if (!workspaceIds.includes(found.workspace.id))
      throw refusal("FORBIDDEN", "You are no member of this workspace");
    return found;
  }

  /** Anyone may read a project that is shared publicly, as its share page does. */
  readableProject(id: string): Placed<StoredProject> | null {
    const found = this.platform.library.project(id);
    return found && isPublic(found.item) ? found : this.visible(found);
  }

  may(permission: PermissionType, workspace: Workspace): boolean {
    return this.platform.may(this.request, workspace, permission);
  }

  /** Checks that the item exists, and that the user's role in its workspace has the permission. */
  require<T>(permission: PermissionType, found: Placed<T> | undefined): Placed<T> {
    const placed = this.visible(found);
    if (placed === null) throw refusal("BAD_USER_INPUT", "There is nothing with this id");
    if (!this.may(permission, placed.workspace))
      throw refusal("FORBIDDEN", `Your role lacks the permission ${permission}`);
    return placed;
  }
}
