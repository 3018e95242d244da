/*
 * Checks that a configuration chosen in an imported copy of a project also fits the published
 * project. One archive is imported into one project and opened as another. A link made in the
 * first sends its configuration to a stubbed platform call, and what that call received is then
 * applied to the second.
 */
import { expect, it, vi } from "vitest";
import { importProjectFile } from "../../../engine/import/importProjectFile";
import type { LinkData } from "../../../engine/interactions/model/additionalData";
import { TestViewer } from "../../../engine/interactions/testing/testViewer";
import type { SceneConfiguration } from "../../../engine/library/configuration/stateRecords";
import { material, mesh } from "../../../engine/library/testing/testScene";
import { QeltImportType } from "../../../engine/loading/load/importType";
import { TestProject } from "../../../engine/loading/testing/testProject";
import { uuidToShortId } from "../../../shared/shortId";
import type { GraphqlRequest } from "../../platform/platformBridge";
import { orbidenShareUrl } from "../../screens/data/projectLinks";
import { linkToProjectPage } from "./projectPage";

const PROJECT_ID = "6f1f2f3c-8a55-4c0e-9d0c-1c2d3e4f5a6b";
/**
 * The page address carries only the short id, which must turn back into the full one for the check
 * on `projectId` below.
 */
const PAGE = orbidenShareUrl(uuidToShortId(PROJECT_ID));

it("links to a configuration that the project's page can show", async () => {
  const authored = new TestProject();
  const [red, blue] = [material("Red"), material("Blue")];
  // Both seats have the same name and materials, so only an id can tell which one was changed.
  for (let i = 0; i < 2; i++) authored.add(mesh("Seat", red, blue));
  const archive = await authored.pack();
  const [opened, published] = [new TestProject(), await TestProject.open(archive)];
  await importProjectFile({
    file: { file: new File([archive], "chair.qelt3"), name: "chair", extension: "qelt3" },
    allFiles: [],
    mode: QeltImportType.WITH_ADDING_TO_LIBRARY,
    library: opened.library,
    qeltLoader: opened.loader,
  });
  const { scene: library } = new TestViewer(opened.library);
  // The stub's "c1" is the stored configuration's id and comes back in the link as "?config=c1".
  const graphql = vi.fn<GraphqlRequest>(async () => ({ data: { createProjectState: { id: "c1" } } }));
  linkToProjectPage({ library }, PAGE, graphql);

  // This is the second seat's id in the imported copy, which must be translated before the
  // configuration is stored.
  const { databaseId } = library.getAll()[1];
  library.setCurrentConfigurationState({ msChanges: [{ object: { databaseId }, active: { name: "Blue" } }] });
  const link: LinkData = {
    ...{ link: "", appendParams: false, newTab: true },
    ...{ currentProject: true, currentSceneConfiguration: true },
  };
  const url = await library.interactions.linkActions.constructLink(link);
  expect(url?.href).toBe(`${PAGE}?config=c1`);
  // The second argument of the call holds the variables of the mutation.
  const { projectId, state } = graphql.mock.calls[0][1] as { projectId: string; state: SceneConfiguration };
  expect(projectId).toBe(PROJECT_ID);
  published.library.loadSceneConfiguration(state);
  const shown = published.library.getAll().map((seat) => seat.getActiveMaterial()?.getName());
  // The untouched first seat keeps Red. An untranslated id would not select the second seat here.
  expect(shown).toEqual(["Red", "Blue"]);
});
