/*
 * Sends one GraphQL query for a project's sharing data through the SDK it is given, and unwraps
 * the `project` field of the answer. The selection and the interface list the same fields and have
 * to change together.
 */
import type { ResourcesSDK } from "../graphql/resourcesSdk";
import { fields } from "../graphql/selections";
import type { ApiView } from "../records/apiRecords";

interface AllowList {
  readonly domains?: readonly string[];
}

/** What decides whether, and where, a project may be shown. */
export interface ProjectSharingInfo {
  readonly name: string;
  readonly published: readonly string[] | null;
  readonly view: ApiView | null;
  readonly settings: { readonly whitelistingSettings?: AllowList | null } | null;
  readonly folder: {
    readonly workspace: {
      readonly id: string;
      readonly name: string;
      readonly picture: string | null;
    };
  };
}

const SELECTION = {
  ...fields("published view name settings"),
  folder: { workspace: fields("id picture name") },
};

export async function fetchProjectSharingInfo(api: ResourcesSDK, id: string): Promise<ProjectSharingInfo> {
  const query = await api.query();
  // The type is asserted and not checked at run time. A failure reaches the caller as it is,
  // without a message about the operation.
  return (await query<{ project: ProjectSharingInfo }>({ project: [{ id }, SELECTION] })).project;
}
