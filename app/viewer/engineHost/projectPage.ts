import type { App } from "../../../engine/viewer/index";
import { shortIdToUuid } from "../../../shared/shortId";
import type { GraphqlRequest } from "../../platform/platformBridge";
import { extractProjectShortId } from "../../screens/data/projectLinks";
import { type SceneConfiguration, sanitizeSceneConfiguration } from "./sceneConfiguration";

const STORE_CONFIGURATION =
  "mutation ($projectId: UUID!, $state: JSONObject!) { createProjectState(projectId: $projectId, state: $state) { id } }";

type StoreResponse =
  { readonly data?: { readonly createProjectState?: { readonly id: string } | null } | null } | undefined;

/**
 * Makes the links that a scene gives out lead to the project's page on the platform. An opened archive has ids of its
 * own, so a configuration is stored under the page's project, and refers to objects by name.
 */
export function linkToProjectPage(
  { library }: Pick<App, "library">,
  page: string | undefined,
  graphql: GraphqlRequest,
): void {
  library.publicPage = page;
  const projectId = shortIdToUuid(extractProjectShortId(page ?? "") ?? "");
  library.interactions.linkActions.createProjectStateId = async (_, configuration) => {
    const state = sanitizeSceneConfiguration(configuration as SceneConfiguration);
    const response = (await graphql(STORE_CONFIGURATION, { projectId, state })) as StoreResponse;
    const id = response?.data?.createProjectState?.id;
    if (!id) throw new Error("The platform has not stored the configuration");
    return id;
  };
}
