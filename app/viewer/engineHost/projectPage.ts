import type { App } from "../../../engine/viewer/index";
import { shortIdToUuid } from "../../../shared/shortId";
import type { GraphqlRequest } from "../../platform/platformBridge";
import { extractProjectShortId } from "../../screens/data/projectLinks";

const STORE_CONFIGURATION =
  "mutation ($projectId: UUID!, $state: JSONObject!) { createProjectState(projectId: $projectId, state: $state) { id } }";

type StoreResponse =
  { readonly data?: { readonly createProjectState?: { readonly id: string } | null } | null } | undefined;

/**
 * Makes the links that a scene gives out lead to the project's page on the platform. An opened archive has ids of its
 * own, so a configuration is stored under those that the page knows.
 */
export function linkToProjectPage(
  { library }: Pick<App, "library">,
  page: string | undefined,
  graphql: GraphqlRequest,
): void {
  library.publicPage = page;
  const projectId = shortIdToUuid(extractProjectShortId(page ?? "") ?? "");
  library.interactions.linkActions.createProjectStateId = async (_, configuration) => {
    const toStored = (_key: string, value: unknown) =>
      library.storedInstanceIds.get(value as string) ?? value;
    const state: unknown = JSON.parse(JSON.stringify(configuration), toStored);
    const response = (await graphql(STORE_CONFIGURATION, { projectId, state })) as StoreResponse;
    const id = response?.data?.createProjectState?.id;
    if (!id) throw new Error("The platform has not stored the configuration");
    return id;
  };
}
